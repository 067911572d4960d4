import { Icon, useI18n } from '../../shell'
import { algumFiltroAtivo, descreverFiltros } from './filters'
import { decimado, useSignalState } from './view'

/** The plot's keys, and how far its traces can be trusted. */
export function Hints() {
  const { t } = useI18n()
  const filtros = useSignalState((state) => state.filtros)
  const isThinned = useSignalState((_, view) => decimado(view))
  return (
    <div className="signal-hints">
      <span>
        <kbd>←</kbd> <kbd>→</kbd> {t('sinal.atalho.percorrer')}
      </span>
      <span>
        <kbd>Shift</kbd> <kbd>←</kbd> <kbd>→</kbd> {t('sinal.atalho.eventos')}
      </span>
      <span>
        <kbd>Home</kbd> <kbd>End</kbd> {t('sinal.atalho.extremos')}
      </span>
      <span>
        <kbd>+</kbd> <kbd>−</kbd> {t('sinal.atalho.ganho')}
      </span>
      <span className="spacer" />
      {algumFiltroAtivo(filtros) && (
        <span className="cut" title={t('sinal.rodape.filtros_titulo')}>
          {t('sinal.rodape.filtros_ativos', { filtros: descreverFiltros(t, filtros) })}
        </span>
      )}
      {isThinned ? (
        <span className="thinned" title={t('sinal.rodape.decimado_titulo')}>
          <Icon>⚠️</Icon>
          {t('sinal.rodape.decimado')}
        </span>
      ) : (
        <span>{t('sinal.rodape.sem_decimacao')}</span>
      )}
      <span>
        <span className="clipped">▲</span> {t('sinal.rodape.recorte')}
      </span>
    </div>
  )
}
