/*
 * Makes recodings from a map typed as text and lists those the cohort already has.
 * `interpretarMapa` turns the text into a map, which is saved as it stands and, a little later,
 * previewed through `previaRecodificacao`. The preview writes nothing; that happens on submit and
 * on a toggle, both by `onGravar` with a single recoding. Revoked recodings stay in the list and
 * can be turned on again.
 */
import { memo, useDeferredValue, useMemo, useState } from 'react'
import { previaRecodificacao } from '../../shared/cohort-recodings'
import type { Cohort, CohortRecoding } from '../../shared/cohorts'
import { Alert, Button, DataTable, Field, Select, useI18n, useOneAtATime } from '../shell'
import type { Save } from './cohorts'
import { RevocableCells } from './Revocable'
import { interpretarMapa } from './recodings'

const BLANK = { variavel: '', destino: '', mapaTexto: '' }
/**
 * Source and target share the room equally. The zero minimum lets them get narrower than a long
 * value, which would otherwise push the count out of its 11 characters.
 */
const PREVIEW_WIDTHS = 'minmax(0, 1fr) minmax(0, 1fr) 11ch'
const PREVIEW_HEIGHT = 216

interface PainelRecodificacaoProps {
  coorte: Cohort
  onGravar: Save
}

/** Makes a new column out of a variable, value by value. */
export function PainelRecodificacao({ coorte, onGravar }: PainelRecodificacaoProps) {
  const { t } = useI18n()
  const [form, setForm] = useState(BLANK)
  const [aviso, setAviso] = useState<'sem_variavel' | 'mapa_vazio' | null>(null)
  // Shared by the form and the list below it, so a toggle and a save go through the same `run`.
  const [ocupado, run] = useOneAtATime()
  const { variavel, destino, mapaTexto } = form
  // Parsed again when the text changes, not when another field does. Saving takes this map and not
  // the deferred one, which may still lag behind the typing.
  const mapa = useMemo(() => interpretarMapa(mapaTexto), [mapaTexto])
  // A variable may have a value for each person: what is typed shows before what comes of it.
  const shownMap = useDeferredValue(mapa)
  // Fields that aren't named keep their values, so the map already typed survives the choice of
  // another variable.
  const change = (part: Partial<typeof form>) => setForm((before) => ({ ...before, ...part }))

  const gravarRecodificacao = () =>
    run(async () => {
      // The variable is asked for first. A text from which no pair could be read gives a map
      // without keys and is refused like an empty one.
      const missing = !variavel ? 'sem_variavel' : Object.keys(mapa).length === 0 ? 'mapa_vazio' : null
      setAviso(missing)
      if (missing) return
      // A blank target gets the name that the placeholder shows: `idade` becomes `idade_rec`. The
      // two have to be changed together, or the form would announce another column than it saves.
      const variavelDestino = destino.trim() || `${variavel}_rec`
      // If the result is falsy the form stays filled, so that a long map isn't lost.
      if (await onGravar({ recodificacoes: [{ variavel, variavelDestino, mapa }] })) setForm(BLANK)
    })

  const alternar = (recodificacao: CohortRecoding) =>
    run(async () => {
      // The whole recoding goes back, `id` and map included, with just `ativa` turned round.
      await onGravar({ recodificacoes: [{ ...recodificacao, ativa: !recodificacao.ativa }] })
    })

  return (
    <aside>
      <form
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself, which would load the page anew.
          event.preventDefault()
          gravarRecodificacao()
        }}
      >
        <h3>{t('coorte.recodificacao.titulo')}</h3>
        <p className="small dim">{t('coorte.recodificacao.explicacao')}</p>
        <div className="pair">
          <Field label={t('coorte.recodificacao.variavel')}>
            <Select
              value={variavel}
              options={[['', '—'] as const, ...coorte.dicionario.map(({ nome }) => [nome, nome] as const)]}
              onChange={(variavel) => change({ variavel })}
            />
          </Field>
          <Field label={t('coorte.recodificacao.destino')} hint={t('coorte.recodificacao.destino_dica')}>
            <input
              className="input"
              value={destino}
              placeholder={variavel && `${variavel}_rec`}
              onChange={({ target }) => change({ destino: target.value })}
            />
          </Field>
        </div>
        <Field label={t('coorte.recodificacao.mapa')} hint={t('coorte.recodificacao.mapa_dica')}>
          <textarea
            className="input mono"
            rows={4}
            spellCheck={false}
            value={mapaTexto}
            onChange={({ target }) => change({ mapaTexto: target.value })}
          />
        </Field>
        {aviso && <Alert kind="warning">{t(`coorte.recodificacao.${aviso}`)}</Alert>}
        {variavel && (
          <Preview
            participantes={coorte.participantes}
            dicionario={coorte.dicionario}
            variavel={variavel}
            mapa={shownMap}
          />
        )}
        <Button type="submit" variant="primary" loading={ocupado}>
          {t('coorte.acao.gravar_recodificacao')}
        </Button>
      </form>
      <Recodings recodificacoes={coorte.recodificacoes} onToggle={alternar} />
    </aside>
  )
}

/** In the order that people read; the numbers in the values don't count as such. */
const alphabetical = new Intl.Collator().compare

/**
 * Just the parts of the cohort that the preview reads, so that `memo` needn't draw it again when,
 * say, the exclusions change.
 */
type PreviewProps = Pick<Cohort, 'participantes' | 'dicionario'> & Pick<CohortRecoding, 'variavel' | 'mapa'>

/**
 * The other half of `useDeferredValue`: at the first render after a keystroke the map is still the
 * old one, so `memo` finds equal props and skips this component. Without it the costly preview
 * would be drawn at once and typing would wait for it.
 */
const Preview = memo(function Preview({ participantes, dicionario, variavel, mapa }: PreviewProps) {
  const { t, tn } = useI18n()
  // Goes through the participants, so it is kept until one of its inputs changes. The order is
  // passed in as `alphabetical`, which compares character by character and thus puts '10' before
  // '2'.
  const { linhas, injetor, nAfetados } = useMemo(
    () =>
      previaRecodificacao(
        { participantes, dicionario },
        { variavel, variavelDestino: '', mapa },
        alphabetical,
      ),
    [participantes, dicionario, variavel, mapa],
  )
  return (
    <Field label={t('coorte.recodificacao.previa')}>
      <DataTable
        columns={[t('coorte.recodificacao.de'), t('coorte.recodificacao.para'), t('coorte.recodificacao.n')]}
        rows={linhas.map(({ de, para, n }) => [de, para, n])}
        widths={PREVIEW_WIDTHS}
        maxHeight={PREVIEW_HEIGHT}
      />
      <p className="small dim">
        {t(injetor ? 'coorte.recodificacao.injetor_sim' : 'coorte.recodificacao.injetor_nao')} ·{' '}
        {tn('coorte.recodificacao.afetados', nAfetados)}
      </p>
    </Field>
  )
})

interface RecodingsProps extends Pick<Cohort, 'recodificacoes'> {
  /**
   * Gets the whole recoding and not its id, because `alternar` builds what it saves from it.
   */
  onToggle: (recodificacao: CohortRecoding) => void
}

function Recodings({ recodificacoes, onToggle }: RecodingsProps) {
  const { t } = useI18n()
  if (recodificacoes.length === 0) return <p className="small faint">{t('coorte.recodificacao.vazia')}</p>
  return (
    <section>
      <div className="table tight revocable">
        <table>
          <thead>
            <tr>
              <th>{t('coorte.recodificacao.variavel')}</th>
              <th className="rest">{t('coorte.recodificacao.destino')}</th>
              <th>{t('coorte.col.estado')}</th>
              <th />
            </tr>
          </thead>
          <tbody>
            {recodificacoes.map((recodificacao) => {
              // `id` serves as the key, as two recodings may well start from the same variable.
              const { id, variavel, variavelDestino, ativa } = recodificacao
              return (
                <tr key={id} className={ativa ? undefined : 'out'}>
                  <td title={variavel}>{variavel}</td>
                  <td className="rest" title={variavelDestino}>
                    {variavelDestino}
                  </td>
                  <RevocableCells ativa={ativa} onToggle={() => onToggle(recodificacao)} />
                </tr>
              )
            })}
          </tbody>
        </table>
      </div>
    </section>
  )
}
