/*
 * Draws an opacity curve as SVG over a histogram and turns pointer events into edits of that
 * curve. The points and the selection belong to the parent: an edit goes out as a whole new list
 * through aoMudar and comes back as pontos, while the editor keeps just its width and the id of
 * the point being dragged. A press sets that id, moves change the point that has it, and a release
 * or a lost capture clears it. Positions and opacities run from 0 to 1 and become pixels for
 * drawing alone.
 */
import { type PointerEvent, useLayoutEffect, useRef, useState } from 'react'
import type { Translate } from '../../shell'
import { withChange, withoutPoint, withPoint } from './curve'
import { byPosition } from './transfer'
import type { TransferPoint } from './types'

const ALTURA_EDITOR = 132
const MARGEM_EDITOR = 10
const SMALLEST_WIDTH = 120
const PLOT_HEIGHT = ALTURA_EDITOR - 2 * MARGEM_EDITOR

interface EditorProps {
  pontos: readonly TransferPoint[]
  /** Gets the whole new curve. */
  aoMudar(pontos: TransferPoint[]): void
  selecionado: number | null
  aoSelecionar(id: number | null): void
  /** From 0 to 1, along the window. */
  histograma: Float32Array
  /** For the gradient: another one in each editor on the page. */
  idRampa: string
  t: Translate
}

/** The curve of opacity over the window's values. A press adds a point and drags it, a double click removes one. */
export function EditorTransferencia({
  pontos,
  aoMudar,
  selecionado,
  aoSelecionar,
  histograma,
  idRampa,
  t,
}: EditorProps) {
  const area = useRef<SVGSVGElement>(null)
  const width = useWidth(area)
  const [dragged, setDragged] = useState<number | null>(null)
  // A width of 260 leaves 240 for the plot, so position 0.5 lands at x = 130.
  const plotWidth = Math.max(1, width - 2 * MARGEM_EDITOR)
  const x = (posicao: number) => MARGEM_EDITOR + posicao * plotWidth
  // SVG's y grows downwards, hence the 1 - opacidade: full opacity lies at y = 10 and none at y =
  // 122, just above the colour strip.
  const y = (opacidade: number) => MARGEM_EDITOR + (1 - opacidade) * PLOT_HEIGHT

  // The inverse of x and y. The clamp holds a point on the edge of the plot when the pointer is
  // dragged beyond it.
  const at = ({ clientX, clientY }: PointerEvent) => {
    const { left, top } = area.current!.getBoundingClientRect()
    return {
      posicao: unit((clientX - left - MARGEM_EDITOR) / plotWidth),
      opacidade: unit(1 - (clientY - top - MARGEM_EDITOR) / PLOT_HEIGHT),
    }
  }
  // The capture sends later moves and the release to the svg even when the pointer has left it, so
  // a drag neither stops at the border nor stays stuck.
  const grab = (event: PointerEvent, id: number) => {
    area.current!.setPointerCapture(event.pointerId)
    aoSelecionar(id)
    setDragged(id)
  }
  const add = (event: PointerEvent) => {
    if (event.button !== 0) return
    const { posicao, opacidade } = at(event)
    const more = withPoint(pontos, posicao, opacidade)
    aoMudar(more)
    // Takes the new id from the end of the list, so withPoint has to append its point and not sort
    // it into place.
    grab(event, more.at(-1)!.id)
  }
  const move = (event: PointerEvent) => {
    // Moves without a press before them arrive here too, and must change nothing.
    if (dragged !== null) aoMudar(withChange(pontos, dragged, at(event)))
  }
  // Ends the drag first, even if nothing is removed, so that a later move can't address a point
  // that is gone. Two points are the least that stay.
  const remove = (id: number) => {
    setDragged(null)
    if (pontos.length <= 2) return
    aoMudar(withoutPoint(pontos, id))
    if (id === selecionado) aoSelecionar(null)
  }

  // Sorts a copy, since sort works in place and pontos belongs to the parent. The line and the
  // gradient's stops both need ascending positions.
  const sorted = [...pontos].sort(byPosition)
  const line = sorted.map(({ posicao, opacidade }) => `${x(posicao)},${y(opacidade)}`)
  const first = sorted[0]
  const last = sorted.at(-1)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing is no fieldset
    <svg
      ref={area}
      className="curve"
      role="group"
      aria-label={t('volume3d.transferencia.editor_aria')}
      onPointerDown={add}
      onPointerMove={move}
      onPointerUp={() => setDragged(null)}
      onLostPointerCapture={() => setDragged(null)}
      // The captured pointer gives its clicks to the whole area, whatever point they fall on.
      onDoubleClick={({ clientX, clientY }) => {
        // Circles carry data-point, so beside them this gives null or undefined and nothing is
        // removed. Id 0 still counts, because the string '0' is truthy.
        const id = document.elementFromPoint(clientX, clientY)?.getAttribute('data-point')
        if (id) remove(Number(id))
      }}
    >
      <defs>
        <linearGradient id={idRampa}>
          {sorted.map(({ id, posicao, cor }) => (
            <stop key={id} offset={posicao} stopColor={cor} />
          ))}
        </linearGradient>
      </defs>
      <path className="bars" d={barsOf(histograma, plotWidth)} />
      <rect x={MARGEM_EDITOR} y={123} width={plotWidth} height={7} fill={`url(#${idRampa})`} />
      {first && last && (
        <polyline
          points={[`${x(0)},${y(first.opacidade)}`, ...line, `${x(1)},${y(last.opacidade)}`].join(' ')}
        />
      )}
      {sorted.map(({ id, posicao, opacidade, cor }) => (
        <circle
          key={id}
          data-point={id}
          className={id === selecionado ? 'selected' : undefined}
          cx={x(posicao)}
          cy={y(opacidade)}
          r={id === selecionado ? 6 : 4.5}
          fill={cor}
          onPointerDown={(event) => {
            // Without this the press would also reach the svg's own handler, which would add
            // another point on top of this one.
            event.stopPropagation()
            if (event.button === 0) grab(event, id)
          }}
        />
      ))}
    </svg>
  )
}

/**
 * 260 stands in until the first measurement. The observer reports once when it starts and again on
 * each change of size.
 */
function useWidth(area: { current: Element | null }): number {
  const [width, setWidth] = useState(260)
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) =>
      setWidth(Math.max(SMALLEST_WIDTH, entry!.contentRect.width)),
    )
    observer.observe(area.current!)
    return () => observer.disconnect()
  }, [area])
  return width
}

/**
 * One closed bar for each bin, drawn up from the bottom line, across and down again. 100 bins on
 * 240 pixels give a step of 2.4 and bars 2 wide; with very narrow steps the bars stay 0.6 wide and
 * may overlap.
 */
function barsOf(histogram: Float32Array, plotWidth: number): string {
  const step = plotWidth / histogram.length
  const width = Math.max(0.6, step - 0.4)
  const bottom = MARGEM_EDITOR + PLOT_HEIGHT
  return Array.from(
    histogram,
    (height, i) =>
      `M${(MARGEM_EDITOR + i * step).toFixed(2)},${bottom}v${(-height * PLOT_HEIGHT).toFixed(1)}h${width.toFixed(2)}V${bottom}z`,
  ).join('')
}

function unit(value: number): number {
  return Math.max(0, Math.min(1, value))
}
