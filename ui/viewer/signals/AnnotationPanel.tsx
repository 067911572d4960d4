import { memo, useState } from 'react'
import type { SignalAnnotation } from '../../../shared/signals'
import {
  classes,
  Empty,
  Icon,
  normalizeText,
  number,
  Scroll,
  SearchInput,
  sci,
  shortened,
  useI18n,
} from '../../shell'
import { MAX_LIST_ITEMS } from './ChannelPanel'
import { goToMarker } from './moves'
import { clock } from './scale'
import { ALL, shownWindow, useSignal, useSignalState } from './view'

/** The markers of the chosen type. Choosing one brings it into the middle of the plot. */
export function AnnotationPanel() {
  const view = useSignal()
  const { t } = useI18n()
  const [query, setQuery] = useState('')
  const type = useSignalState((state) => state.eventoTipo)
  const events = useSignalState(() => view.eventosFiltrados())
  const total = useSignalState(() => view.annotations().length)
  if (total === 0)
    return (
      <Empty icon="🚩" title={t('sinal.marcadores.vazio_titulo')}>
        {t('sinal.marcadores.vazio_mensagem')}
      </Empty>
    )
  const wanted = normalizeText(query.trim())
  const kept = wanted ? events.filter(({ label }) => normalizeText(label).includes(wanted)) : events
  const listed = kept.slice(0, MAX_LIST_ITEMS)
  return (
    <>
      <div className="find">
        <SearchInput
          value={query}
          onChange={setQuery}
          placeholder={t('sinal.marcadores.busca_placeholder')}
          label={t('sinal.marcadores.busca_aria')}
        />
        <div title={t('sinal.marcadores.filtro_titulo')}>
          <span className="cut">
            {type === ALL
              ? t('sinal.marcadores.todos_tipos')
              : t('sinal.marcadores.tipo', { tipo: shortened(type, 200) })}
          </span>
          <span className="spacer" />
          <span className="faint">
            {number(kept.length)}/{number(total)}
          </span>
        </div>
      </div>
      {listed.length === 0 ? (
        <Empty icon="🔎" title={t('sinal.marcadores.nenhum_titulo')}>
          {t('sinal.marcadores.nenhum_mensagem')}
        </Empty>
      ) : (
        <Scroll className="markers">
          {listed.map((marker, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: markers have no name of their own, and stay in their order
            <Row key={i} marker={marker} />
          ))}
          {kept.length > listed.length && (
            <p className="faint">
              {t('sinal.marcadores.parcial', { n: number(listed.length), total: number(kept.length) })}
            </p>
          )}
        </Scroll>
      )}
    </>
  )
}

const Row = memo(function Row({ marker }: { marker: SignalAnnotation }) {
  const { onset, duration, label } = marker
  const view = useSignal()
  const { t } = useI18n()
  const isShown = useSignalState((state) => {
    const { viewStart, viewDuration } = shownWindow(state)
    return onset >= viewStart && onset <= viewStart + viewDuration
  })
  const title = t('sinal.marcadores.centralizar', { tempo: clock(onset) })
  const long = duration > 0 && t('sinal.marcadores.duracao', { valor: sci(duration, 3) })
  return (
    <button
      type="button"
      className={classes(isShown && 'shown')}
      title={long ? `${title} · ${long}` : title}
      onClick={() => goToMarker(view, marker)}
    >
      <Icon>{isShown ? '📍' : '🚩'}</Icon>
      <span className="cut">{shortened(label, 200) || t('sinal.marcadores.sem_rotulo')}</span>
      <span className="spacer" />
      <span className="faint">{clock(onset)}</span>
    </button>
  )
})
