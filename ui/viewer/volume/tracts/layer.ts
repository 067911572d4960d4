import { corParaRgb } from '../../kit'
import type { SliceLayer } from '../../planes/layer'
import { keptStrokes } from '../../planes/strokes'
import { type SliceSegments, segmentosNoCorte, TETO_SEGMENTOS_PADRAO } from '../../streamlines'
import { tractsOf } from './state'

/** While slices change, at most so long is spent on a picture; the rest follows once they stay. */
const SAMPLE_MS = 5
const ESPERA_REFINO = 170

/** The streamlines near the slice. */
export const tracts: SliceLayer = ({ view, plane, repaint }) => {
  const store = tractsOf(view)
  const strokes = keptStrokes()
  let changes = 0
  let rest = 0
  let lastKey = ''
  /** Of the last pictures: how long a piece takes. */
  let msPerPiece = 0.002
  const unsubscribe = store.subscribe(({ layer, selection }, before) => {
    if (layer === before.layer && selection === before.selection) return
    changes++
    repaint()
  })
  const tell = (count: number, step: number, ms = 0) => {
    const { drawn } = store.getState()
    if (drawn[plane]?.count === count && drawn[plane].step === step) return
    store.setState({ drawn: { ...drawn, [plane]: { count, step, ms } } })
  }
  return {
    paint(context, { geom, screenPixel }) {
      const { layer, selection } = store.getState()
      // A projection shows no slice near which they would run.
      if (!layer?.visivel || view.getState().projection !== 'fatia') return tell(0, 1)
      const { espessuraMm, lineWidth, opacidade, modoCor, cor, preparo } = layer
      const key = `${changes} ${geom.sliceIndex}`
      const isFigure = !context.canvas.isConnected
      if (key !== lastKey) {
        clearTimeout(rest)
        rest = window.setTimeout(() => {
          rest = 0
          repaint()
        }, ESPERA_REFINO)
      }
      lastKey = key
      const few = Math.floor(SAMPLE_MS / msPerPiece)
      const isSample = rest !== 0 && !isFigure && few < TETO_SEGMENTOS_PADRAO
      context.globalAlpha = Math.max(0, Math.min(1, opacidade))
      strokes.show(context, `${key} ${isSample}`, (own) => {
        const begun = performance.now()
        const found = segmentosNoCorte(preparo, {
          ...{ plano: plane, corte: geom.sliceIndex, espessuraMm, escala: geom },
          ...(modoCor === 'uniforme' && { cor: corParaRgb(cor) }),
          ...(selection && !selection.semRegioes && { marcados: selection.marcados }),
          teto: isSample ? few : TETO_SEGMENTOS_PADRAO,
        })
        const ms = performance.now() - begun
        stroke(own, found, Math.max(0.2, lineWidth) * screenPixel)
        // The browser draws on its own afterwards: reading a pixel waits for it.
        own.getImageData(0, 0, 1, 1)
        if (found.nSegmentos > 500) {
          msPerPiece += 0.3 * ((performance.now() - begun) / found.nSegmentos - msPerPiece)
        }
        if (!isFigure) tell(found.nSegmentos, found.passo, ms)
      })
    },
    end() {
      clearTimeout(rest)
      unsubscribe()
    },
  }
}

function stroke(context: CanvasRenderingContext2D, { coords, faixas }: SliceSegments, width: number) {
  context.lineWidth = width
  for (const { r, g, b, inicio, fim } of faixas) {
    context.beginPath()
    for (let i = 4 * inicio; i < 4 * fim; i += 4) {
      context.moveTo(coords[i]!, coords[i + 1]!)
      context.lineTo(coords[i + 2]!, coords[i + 3]!)
    }
    context.strokeStyle = `rgb(${r} ${g} ${b})`
    context.stroke()
  }
}
