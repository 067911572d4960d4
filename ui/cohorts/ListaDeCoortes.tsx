/*
 * Draws the cohorts as a column of buttons and reports a click through `onAbrir`; it has no state
 * of its own, so the mark moves when its owner passes another `selecionada`.
 */
import type { CohortSummary } from '../../shared/cohorts'
import { classes, useI18n } from '../shell'

interface ListaDeCoortesProps {
  resumos: CohortSummary[]
  /**
   * Null, or an id that isn't among `resumos`, leaves all buttons unmarked. Unmarked ones get
   * undefined for `aria-current`, as React would write out false.
   */
  selecionada: string | null
  onAbrir: (id: string) => void
}

export function ListaDeCoortes({ resumos, selecionada, onAbrir }: ListaDeCoortesProps) {
  const { t, tn } = useI18n()
  return (
    <nav aria-label={t('coorte.lista.titulo')}>
      <div className="toolbar">
        <h2>{t('coorte.lista.titulo')}</h2>
      </div>
      {resumos.map(({ id, nome, nParticipantes, nSessoes }) => (
        <button
          key={id}
          type="button"
          className={classes('item', id === selecionada && 'active')}
          aria-current={id === selecionada || undefined}
          title={nome}
          onClick={() => onAbrir(id)}
        >
          <b className="cut">{nome}</b>
          <span className="small dim">
            {t('coorte.lista.contagem', {
              participantes: tn('coorte.resumo.participantes', nParticipantes),
              sessoes: tn('coorte.resumo.sessoes', nSessoes),
            })}
          </span>
        </button>
      ))}
    </nav>
  )
}
