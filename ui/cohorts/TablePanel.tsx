/*
 * Shows the analytic table of a cohort beside the controls of the query that makes it. A change of
 * unit, required roles or excluded rows goes through useQuery, which saves it with the function
 * passed in; the cohort that is read again then brings the new table in as a prop. The layout is
 * local state and just picks one of the tables the cohort carries. Rows draws a limited part of
 * the table, while the export gets the whole of it.
 */
import { useMemo, useState } from 'react'
import type { AnalyticTable, Cohort, CohortQuery } from '../../shared/cohorts'
import {
  Alert,
  Button,
  DataTable,
  Field,
  Loading,
  number,
  Select,
  Switch,
  useI18n,
  useOneAtATime,
} from '../shell'
import type { Save } from './cohorts'
import { exportar } from './exportTable'
import { MAX_LINHAS_TELA } from './units'

interface TablePanelProps {
  coorte: Cohort
  onGravar: Save
}

/** The table that an analysis reads, the query that makes it, and the way to a file. */
export function TablePanel({ coorte, onGravar }: TablePanelProps) {
  const { t } = useI18n()
  // Not part of the query: switching it saves nothing, it only chooses another table that came
  // with the cohort.
  const [formato, setFormato] = useState<AnalyticTable['formato']>('largo')
  const [consulta, aplicar] = useQuery(coorte, onGravar)
  const [exporting, run] = useOneAtATime()
  // Undefined while the cohort has no table in this layout. Loading then stands in its place, and
  // the block with the export button isn't drawn.
  const tabela = coorte.analitica?.[formato]
  return (
    <div className="work">
      <div>{tabela ? <Rows tabela={tabela} /> : <Loading />}</div>
      <aside>
        <section>
          <h3>{t('coorte.tabela.titulo')}</h3>
          <Field label={t('coorte.tabela.unidade')} hint={t('coorte.tabela.unidade_dica')}>
            <Select
              value={consulta.unidadeObservacional}
              options={[
                ['sessao', t('coorte.tabela.unidade_sessao')],
                ['participante', t('coorte.tabela.unidade_participante')],
              ]}
              onChange={(unidadeObservacional) => aplicar({ unidadeObservacional })}
            />
          </Field>
          <Field label={t('coorte.tabela.papeis_exigidos')} hint={t('coorte.tabela.papeis_dica')}>
            <select
              className="options"
              multiple
              size={Math.min(5, Math.max(2, coorte.papeis.length))}
              value={consulta.papeisExigidos}
              onChange={({ target }) =>
                aplicar({ papeisExigidos: Array.from(target.selectedOptions, ({ value }) => value) })
              }
            >
              {coorte.papeis.map((papel) => (
                <option key={papel}>{papel}</option>
              ))}
            </select>
          </Field>
          <Field label={t('coorte.tabela.formato')}>
            <Select
              value={formato}
              options={[
                ['largo', t('coorte.tabela.formato_largo')],
                ['longo', t('coorte.tabela.formato_longo')],
              ]}
              onChange={setFormato}
            />
          </Field>
          <Field label={t('coorte.tabela.incluir_excluidos')}>
            <Switch
              checked={consulta.incluirExcluidos}
              label={t('coorte.tabela.incluir_dica')}
              onChange={(incluirExcluidos) => aplicar({ incluirExcluidos })}
            />
          </Field>
        </section>
        {tabela && (
          <div className="last">
            <Declaration tabela={tabela} />
            <Button variant="primary" loading={exporting} onClick={() => run(() => exportar(coorte, tabela))}>
              {t('coorte.acao.exportar')}
            </Button>
            <p className="small faint">{t('coorte.tabela.mesma_origem')}</p>
          </div>
        )}
      </aside>
    </div>
  )
}

/** The query in force. A change of it shows at once, while it is being saved and the table made anew. */
function useQuery(
  { consultaAtiva }: Cohort,
  onGravar: Save,
): [CohortQuery, (change: Partial<CohortQuery>) => void] {
  // Null unless a save is under way. Until the cohort has been read again consultaAtiva still
  // holds the old query, and without this the controls would jump back to it.
  const [coming, setComing] = useState<CohortQuery | null>(null)
  const consulta = coming ?? consultaAtiva
  return [
    consulta,
    async (change) => {
      // Built on the query that is shown, not on the saved one, so a second change made during a
      // save keeps the first: a new unit followed by new roles sends both.
      const next = { ...consulta, ...change }
      setComing(next)
      // gravar answers false on a refusal instead of throwing, so the next line runs either way
      // and the controls then show the saved query again.
      await onGravar({ consultaAtiva: next })
      // Another change may have replaced next by now. Comparing by identity leaves that one
      // standing until its own save ends.
      setComing((now) => (now === next ? null : now))
    },
  ]
}

function Declaration({ tabela }: { tabela: AnalyticTable }) {
  const { t, tn } = useI18n()
  // Unit, counts and version are taken from the table, not from the controls, so the text fits the
  // rows on display even while a changed query is being saved.
  const { unidadeObservacional, linhas, nParticipantes, nSessoes, consulta } = tabela
  return (
    <Alert quiet title={t('coorte.tabela.declaracao_titulo')}>
      {t('coorte.tabela.declaracao', {
        unidade: t(`coorte.tabela.unidade_${unidadeObservacional}`).toLowerCase(),
        linhas: tn('coorte.tabela.linhas', linhas.length),
        participantes: tn('coorte.resumo.participantes', nParticipantes),
        sessoes: tn('coorte.resumo.sessoes', nSessoes),
        versao: consulta.versao,
      })}
    </Alert>
  )
}

function Rows({ tabela }: { tabela: AnalyticTable }) {
  const { t } = useI18n()
  const { colunas, linhas, excluidos } = tabela
  // Only the drawing is cut: linhas stays whole for the count in Declaration and for the export.
  // The memo hands DataTable the same array until linhas changes.
  const shown = useMemo(() => linhas.slice(0, MAX_LINHAS_TELA), [linhas])
  // A null session means that all sessions of the participant are out. For the origin
  // 'papel-ausente' motivo holds the missing roles, so it is put into a sentence; otherwise it is
  // shown as it is.
  const leftOut = useMemo(
    () =>
      excluidos
        .slice(0, MAX_LINHAS_TELA)
        .map(({ participanteId, sessaoId, motivo, origem }) => [
          participanteId,
          sessaoId ?? t('coorte.exclusao.sessao_todas'),
          origem === 'papel-ausente' ? t('coorte.exclusao.papel_ausente', { papeis: motivo }) : motivo,
        ]),
    [excluidos, t],
  )
  const columns = [t('coorte.col.participante'), t('coorte.col.sessao'), t('coorte.col.motivo')]
  // The query may show those who are left out as well.
  const included = tabela.consulta.incluirExcluidos ? colunas.lastIndexOf('incluido') : -1
  const isCut = linhas.length > MAX_LINHAS_TELA
  // With included at -1 the lookup in a row gives undefined, which is never 0, so no row is marked
  // as out. Otherwise a 0 in that column marks the row; lastIndexOf takes the last column if an
  // earlier one has the same name.
  return (
    <>
      <DataTable flush columns={colunas} rows={shown} isOut={(index) => shown[index]![included] === 0} />
      {(isCut || leftOut.length > 0) && (
        <div className="caption">
          {leftOut.length > 0 && <h3>{t('coorte.tabela.excluidos_titulo')}</h3>}
          <span className="spacer" />
          {isCut && (
            <span className="small faint">{t('coorte.tabela.truncada', { n: number(MAX_LINHAS_TELA) })}</span>
          )}
        </div>
      )}
      {leftOut.length > 0 && (
        <div className="left-out">
          <DataTable flush columns={columns} rows={leftOut} />
        </div>
      )}
    </>
  )
}
