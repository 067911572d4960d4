import type { SliceLayer } from '../../planes/layer'
import { inSight, keptStrokes } from '../../planes/strokes'
import { coresDasDirecoes, direcoesNoPlano } from './sections'
import { type GlyphLayer, glyphsOf } from './state'

/** The orientations of fibres in each voxel, cut by the plane. */
export const glyphs: SliceLayer = ({ view, plane, repaint }) => {
  const store = glyphsOf(view)
  const strokes = keptStrokes()
  const { affine } = view.volume.header
  let shown: GlyphLayer | null = null
  let changes = 0
  const unsubscribe = store.subscribe(({ layer }, before) => {
    if (layer !== before.layer) repaint()
  })
  const tell = (count: number, step: number) => {
    const { drawn } = store.getState()
    if (drawn[plane]?.count === count && drawn[plane].step === step) return
    store.setState({ drawn: { ...drawn, [plane]: { count, step } } })
  }
  return {
    paint(context, { geom, screenPixel }) {
      const { layer } = store.getState()
      // A projection shows no slice in which they would lie.
      if (!layer?.visivel || view.getState().projection !== 'fatia') return tell(0, 1)
      if (layer !== shown) changes++
      shown = layer
      const { ax, ay, unitsW, unitsH, dRef, dCol, dRow, sliceIndex } = geom
      strokes.show(context, `${changes} ${sliceIndex}`, (own) => {
        const { left, right, top, bottom } = inSight(own)
        const { escala, soCruzamentos, nDirecoes, espessura, cutter } = layer
        const { glifos, passo } = cutter.cut(
          {
            ...{ plano: plane, corte: sliceIndex },
            ...{ col0: (left + unitsW / 2) / ax - 1, col1: (right + unitsW / 2) / ax + 1 },
            ...{ linha0: (top + unitsH / 2) / ay - 1, linha1: (bottom + unitsH / 2) / ay + 1 },
          },
          (Math.min(dCol, dRow) / 2 / dRef) * escala,
          soCruzamentos,
        )
        const directions = direcoesNoPlano(plane, nDirecoes)
        const colours = coresDasDirecoes(directions, affine)
        own.lineWidth = Math.max(0.2, espessura) * screenPixel
        for (let from = 0; from < nDirecoes; from++) {
          const to = (from + 1) % nDirecoes
          const [a, b] = [from, to].map((i) => (2 * Math.PI * i) / nDirecoes) as [number, number]
          own.beginPath()
          for (const { col, linha, raios } of glifos) {
            const x = (col + 0.5) * ax - unitsW / 2
            const y = (linha + 0.5) * ay - unitsH / 2
            own.moveTo(x + Math.cos(a) * raios[from]!, y - Math.sin(a) * raios[from]!)
            own.lineTo(x + Math.cos(b) * raios[to]!, y - Math.sin(b) * raios[to]!)
          }
          own.strokeStyle = `rgb(${colours.subarray(3 * from, 3 * from + 3).join(' ')})`
          own.stroke()
        }
        tell(glifos.length, passo)
      })
    },
    end: unsubscribe,
  }
}
