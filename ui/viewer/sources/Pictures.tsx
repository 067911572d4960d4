/*
 * Lays out three pictures of one result: sensor traces, the coloured map and the curves, all tied
 * to the instant held in the store. The two time panels lay a separate cursor over traces that do
 * not depend on the instant, and dragging in either one sets a new instant. That change moves both
 * cursors and makes the map, which subscribes for itself, paint again.
 */
import { type PointerEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { number, sci, useI18n } from '../../shell'
import { Sides, useCanvas } from '../kit'
import { showMap } from './drawing'
import { desenharCurvas, desenharSensores, paraTempo, TEMA_PALCO, timeAxis } from './panels'
import { goToTime, type SourcesProps, turn, useLimits } from './state'

/** What was measured, the map, and how strong it is over time. */
export function Pictures({ sources }: SourcesProps) {
  const { t, tn } = useI18n()
  const { data } = sources
  const eixo = useMemo(() => timeAxis(data), [data])
  const instante = useStore(sources, (state) => state.instante)
  const panel = { data, eixo, theme: TEMA_PALCO }
  // `panel` is a new object on every render, so only `data` is listed here. Listing `panel` would
  // redraw the traces at each instant.
  const sensors = useCanvas((...at) => desenharSensores(...at, panel), [data])
  const curves = useCanvas((...at) => desenharCurvas(...at, panel), [data])
  const { serie, resumo, sensores, posicoes } = data
  // It moves twenty times a second, while the traces stay.
  const along = (serie.tempos[instante]! - eixo.inicio) / (eixo.fim - eixo.inicio)
  // On an axis from 0 to 200, an instant at 50 gives 0.25, so the cursor stands at 25% of the
  // panel.
  const cursor = <i className="cursor" style={{ left: `${100 * along}%` }} />
  const [most] = posicoes
  // Values lie instant after instant, `nPos` at a time: with 4 positions, position 1 at instant 2
  // is entry 2 * 4 + 1 = 9.
  const value = serie.valores[instante * serie.nPos + resumo.pico.posicao]!
  const place =
    most && most.x !== null
      ? t('bancada.curva.posicao', { x: number(most.x), y: number(most.y), z: number(most.z) })
      : t('bancada.curva.sem_coordenada')
  const drag = (event: PointerEvent<HTMLElement>) => {
    // Capture keeps the moves coming after the pointer leaves the panel, and also tells a drag
    // from mere hovering. The browser releases it when the pointer goes up, so no handler is
    // needed for that.
    if (event.type === 'pointerdown') event.currentTarget.setPointerCapture(event.pointerId)
    else if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
    const { left, width } = event.currentTarget.getBoundingClientRect()
    // During a captured drag this offset can be below 0 or beyond `width`.
    goToTime(sources, paraTempo(event.clientX - left, eixo, width))
  }
  const dragged = { onPointerDown: drag, onPointerMove: drag }
  return (
    <div
      className="panels"
      ref={(element) => {
        // The figure export takes the canvases from this element in document order, so sensors,
        // map and curves must keep their places. React hands over null when the element goes.
        sources.stage = element
      }}
    >
      <div className="scene time" {...dragged}>
        <canvas ref={sensors} />
        {cursor}
        <span className="name">{t('bancada.painel.sensores')}</span>
        <span className="read">
          {sensores.length ? (
            <>
              <span>{tn('bancada.sensores.canais', sensores.length)}</span>
              <span className="cut" title={t('bancada.sensores.legenda')}>
                {t('bancada.sensores.legenda')}
              </span>
            </>
          ) : (
            <span>{t('bancada.sensores.ausentes')}</span>
          )}
        </span>
      </div>
      <MapScene sources={sources} />
      <div className="scene time" {...dragged}>
        <canvas ref={curves} />
        {cursor}
        <span className="name">{t('bancada.painel.curvas')}</span>
        <span className="read">
          <span className="cut" title={place}>
            {place}
          </span>
          <span>{t('bancada.curva.valor', { valor: sci(value) })}</span>
        </span>
      </div>
    </div>
  )
}

function MapScene({ sources }: SourcesProps) {
  const { t } = useI18n()
  const { instante, modoEscala, limiar, mapaCor, zoom, yaw, inclinacao } = useStore(sources)
  // The drawing reads the state for itself, so these values serve only as dependencies. A new
  // setting that changes the map must be added, or the old picture stays.
  const map = useCanvas(
    (context) => showMap(sources, context),
    [sources, instante, modoEscala, limiar, mapaCor, zoom, yaw, inclinacao],
  )
  const [min, max] = useLimits(sources)
  const drag = (event: PointerEvent<HTMLElement>) => {
    if (event.type === 'pointerdown') event.currentTarget.setPointerCapture(event.pointerId)
    else if (event.currentTarget.hasPointerCapture(event.pointerId)) {
      // Movement is counted from the previous event, so no starting point has to be kept.
      turn(sources, event.movementX, event.movementY)
    }
  }
  return (
    <div className="scene" onPointerDown={drag} onPointerMove={drag}>
      <canvas ref={map} />
      <span className="name">{t('bancada.painel.mapa')}</span>
      <Sides camera={sources.camera} />
      <span className="read">
        <span>{t('bancada.mapa.dica')}</span>
        <span>{t('bancada.mapa.escala_atual', { min: sci(min), max: sci(max) })}</span>
      </span>
    </div>
  )
}
