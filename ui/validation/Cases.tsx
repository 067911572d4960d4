/*
 * Lets the person choose the cases of a validation and shows what is wrong or doubtful about them.
 * The choice is held by the parent: each change goes up through onChange as a whole new
 * ChosenCases, and the pairing and the count come back down as props. Depending on entrada, the
 * choice is one table with two columns or two lists of files that are shown as pairs. Both ways
 * share one file dialog and one warning about too few cases.
 */
import { N_MINIMO_CONFIRMATORIO } from '../../shared/rigor'
import {
  Alert,
  api,
  Button,
  DataTable,
  dirName,
  Field,
  number,
  Select,
  shortPath,
  tellFailure,
  useI18n,
} from '../shell'
import type { ValidationHarness } from './harness'
import { countByOrder, namesApart, type PairingResult } from './pairs'

/**
 * Below this number the warning gets a second sentence. It stands inside the warning for
 * N_MINIMO_CONFIRMATORIO, so it cannot appear without that one.
 */
const N_MINIMO_IC = 5

/** What the person has chosen: files of both kinds, or one table with a column of each. */
export interface ChosenCases {
  predictions: string[]
  references: string[]
  /**
   * Of the table only its path, its column names and its number of rows are kept, no cells.
   */
  tabela: { path: string; columns: string[]; rows: number } | null
  /**
   * An empty string means that no column is chosen yet; it is also the value of the first option
   * in both lists.
   */
  colunas: { referencia: string; predicao: string }
}

const NO_COLUMNS = { referencia: '', predicao: '' }
/**
 * One object serves as the start and as the cleared state, so it must not be changed in place; the
 * handlers spread it into new ones.
 */
export const NO_CASES: ChosenCases = { predictions: [], references: [], tabela: null, colunas: NO_COLUMNS }

interface CasesProps {
  entrada: ValidationHarness['entrada']
  cases: ChosenCases
  /**
   * Worked out from the cases outside of this component, which only shows it.
   */
  pairing: PairingResult
  /** How many are or will be measured, as far as anybody knows. */
  n: number | undefined
  disabled: boolean
  onChange: (cases: ChosenCases) => void
}

/**
 * An n of undefined differs from 0: undefined shows the sentence about the card, while 0 shows
 * neither that nor the warning.
 */
export function Cases(props: CasesProps) {
  const { t } = useI18n()
  const { entrada, n } = props
  return (
    <section>
      {entrada === 'uma-tabela' ? <OneTable {...props} /> : <Pairs {...props} />}
      {n !== undefined && n > 0 && n < N_MINIMO_CONFIRMATORIO && (
        <Alert kind="warning" title={t('validar.resultado.exploratorio.titulo')}>
          {t('validar.resultado.exploratorio', { minimo: N_MINIMO_CONFIRMATORIO })}{' '}
          {n < N_MINIMO_IC && t('validar.resultado.sem_ic', { minimo: N_MINIMO_IC })}
        </Alert>
      )}
      {n === undefined && <p className="faint small">{t('validar.exames.n_do_cartao')}</p>}
    </section>
  )
}

function OneTable({ cases, disabled, onChange }: CasesProps) {
  const { t } = useI18n()
  const { tabela, colunas } = cases

  async function choose() {
    const [path] = await pick()
    // A closed dialog and a failed one both give an empty list, and the table chosen before stays.
    if (!path) return
    const answer = await api.fs.readTable(path, 1)
    if (!answer.ok) return tellFailure('validar.toast.erro', answer.error)
    const { columns, totalRows } = answer.data
    // Starts from NO_CASES rather than from the present cases: column names chosen in the previous
    // table may not exist in this one.
    onChange({ ...NO_CASES, tabela: { path, columns, rows: totalRows } })
  }

  // Draws one of the two column lists. The name is both the field of colunas that is changed and
  // the end of the label's key; the other column keeps its choice.
  const column = (name: 'predicao' | 'referencia') => (
    <Field label={t(`validar.coluna.${name}`)}>
      <Select
        disabled={disabled}
        value={colunas[name]}
        options={[
          ['', t('validar.coluna.escolha')],
          ...(tabela?.columns ?? []).map((column) => [column, column] as const),
        ]}
        onChange={(chosen) => onChange({ ...cases, colunas: { ...colunas, [name]: chosen } })}
      />
    </Field>
  )
  return (
    <>
      <div className="section-head">
        <h3>{t('validar.secao.exames')}</h3>
        {tabela && (
          <span className="dim small">{t('validar.exames.linhas', { n: number(tabela.rows) })}</span>
        )}
        <span className="spacer" />
        <Button size="sm" disabled={disabled} onClick={choose}>
          {t('validar.exames.escolher_tabela')}
        </Button>
      </div>
      <p className="dim small">{t('validar.exames.ajuda_tabela')}</p>
      <p className={tabela ? 'mono small' : 'faint small'} title={tabela?.path}>
        {tabela ? shortPath(tabela.path, 60) : t('validar.exames.sem_tabela')}
      </p>
      {tabela && (
        <div className="fields">
          {column('predicao')}
          {column('referencia')}
        </div>
      )}
    </>
  )
}

/**
 * Shows the pairs found so far, with the doubtful ones marked and the files left without a partner
 * named below. With "duas-tabelas" the two files hold events: the texts differ, pairing by order
 * raises no doubt, and more than one pair brings a warning.
 */
function Pairs({ entrada, cases, pairing, disabled, onChange }: CasesProps) {
  const { t, tn } = useI18n()
  const { pares, predicoesSozinhas, referenciasSozinhas } = pairing
  const events = entrada === 'duas-tabelas'
  const alone = new Set([...predicoesSozinhas, ...referenciasSozinhas])
  const chosen = [...cases.predictions, ...cases.references]
  // namesApart gets all chosen files, and its names are matched to them by position. With three
  // files of which the second is alone, index 1 passes the filter and the second name is shown.
  // Filtering the files first would break this match.
  const aloneNames = namesApart(chosen).filter((_, i) => alone.has(chosen[i]!))
  // What must be looked at comes first.
  const shown = pares.toSorted((a, b) => Number(a.porNome) - Number(b.porNome))
  // Of 4 pairs, 0 by order reads as "by name" and 4 as "by order"; with 1 the heading says
  // neither, and the warning gives the number.
  const byOrder = countByOrder(pares)
  // Also decides on the extra table column, once for the headings and once for the rows; both must
  // agree or the cells shift.
  const doubtful = !events && byOrder > 0

  async function choose(kind: 'predictions' | 'references') {
    const paths = await pick()
    // Replaces the files of this kind and leaves the other kind alone; an empty answer changes
    // nothing.
    if (paths.length > 0) onChange({ ...cases, [kind]: paths })
  }

  // The rows come from the sorted copy, but the folder named at the end is that of the first pair
  // in the original order.
  return (
    <>
      <div className="section-head">
        <h3>{t('validar.secao.exames')}</h3>
        {pares.length > 0 && (
          <span className="dim small">
            {tn('validar.exames.contagem', pares.length)}
            {byOrder === 0 && `, ${t('validar.exames.por_nome')}`}
            {byOrder === pares.length && `, ${t('validar.exames.por_ordem')}`}
          </span>
        )}
        <span className="spacer" />
        <Button size="sm" disabled={disabled} onClick={() => choose('predictions')}>
          {t(events ? 'validar.exames.escolher_predicao_eventos' : 'validar.exames.escolher_predicoes')}
        </Button>
        <Button size="sm" disabled={disabled} onClick={() => choose('references')}>
          {t(events ? 'validar.exames.escolher_referencia_eventos' : 'validar.exames.escolher_referencias')}
        </Button>
        <Button
          size="sm"
          variant="ghost"
          disabled={disabled || cases.predictions.length + cases.references.length === 0}
          onClick={() => onChange(NO_CASES)}
        >
          {t('validar.exames.limpar')}
        </Button>
      </div>
      <p className="dim small">{t(events ? 'validar.exames.ajuda_eventos' : 'validar.exames.ajuda')}</p>
      {doubtful && (
        <Alert kind="warning" title={tn('validar.exames.ordem', byOrder)}>
          {t('validar.exames.ordem_texto')}
        </Alert>
      )}
      {pares.length === 0 ? (
        <p className="faint small">{t('validar.exames.nenhum')}</p>
      ) : (
        <DataTable
          maxHeight={220}
          columns={[
            t('validar.tabela.par'),
            ...(doubtful ? [t('validar.tabela.como')] : []),
            t('validar.tabela.predicao'),
            t('validar.tabela.referencia'),
          ]}
          rows={shown.map(({ predicao, referencia, porNome }, i) => [
            i + 1,
            ...(doubtful
              ? [porNome ? t('validar.exames.por_nome') : `⚠ ${t('validar.exames.por_ordem')}`]
              : []),
            shortPath(predicao, 46),
            shortPath(referencia, 46),
          ])}
        />
      )}
      {alone.size > 0 && (
        <p className="small notable">
          {t('validar.exames.desemparelhados', { n: number(alone.size), arquivos: aloneNames.join(', ') })}
        </p>
      )}
      {events && pares.length > 1 && <Alert kind="warning">{t('validar.bloqueio.um_par_so')}</Alert>}
      {!events && pares.length > 0 && (
        <p className="faint small">
          {t('validar.exames.tabela_gravada', { pasta: shortPath(dirName(pares[0]!.referencia), 44) })}
        </p>
      )}
    </>
  )
}

/**
 * Turns a failure into an empty list once the person has been told, so that callers treat it like
 * a dialog closed without a choice.
 */
async function pick(): Promise<string[]> {
  try {
    // The await matters: without it a rejected promise would leave the function past the catch.
    return await api.fs.pickFiles()
  } catch (error) {
    tellFailure('validar.toast.erro', error)
    return []
  }
}
