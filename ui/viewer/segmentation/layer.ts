import { AXES, createLayer, extrairPlanoRotulos, rotulosParaImagem } from '../kit'
import type { SliceLayer } from '../planes/layer'
import { PALETA } from './segments'
import { activeSegment, type Editing, editorOf } from './state'

/** The segments in their colours, and over them what a tool proposes. */
export const labels: SliceLayer = ({ view, plane, repaint }) => {
  const store = editorOf(view)
  const { dims } = view.volume
  const { column, row, slice } = AXES[plane]
  const picture = createLayer()
  const cut = new Uint8Array(dims[column] * dims[row])
  const previewCut = new Uint8Array(cut.length)
  const unsubscribe = store.subscribe((state, before) => {
    if (PAINTED.some((key) => state[key] !== before[key])) repaint()
  })
  /** Other segments, or other colours for them. */
  let colours: Record<number, string> = {}
  let coloured: Editing['estado'] = null
  let changes = 0

  return {
    paint(context, { geom: { width, height, unitsW, unitsH } }) {
      const state = store.getState()
      const { estado, version, previewVersion, opacidade } = state
      if (!estado) return
      if (coloured !== estado) {
        colours = Object.fromEntries(
          estado.segmentos.filter((one) => one.visivel).map((one) => [one.id, one.cor]),
        )
        coloured = estado
        changes++
      }
      const index = view.getState().position[slice]
      const preview = previewOf(state)
      // In the colour that it would get.
      const previewColour = activeSegment(state)?.cor ?? PALETA[0][0]
      picture.show(`${index} ${version} ${previewVersion} ${changes} ${previewColour}`, (last) => {
        extrairPlanoRotulos(estado.rotulos, ...dims, plane, index, cut)
        if (preview) extrairPlanoRotulos(preview, ...dims, plane, index, previewCut)
        return rotulosParaImagem(cut, preview && previewCut, width, height, colours, previewColour, last)
      })
      context.globalAlpha = opacidade
      // A label is a voxel, with corners.
      context.imageSmoothingEnabled = false
      context.drawImage(picture.canvas, -unitsW / 2, -unitsH / 2, unitsW, unitsH)
    },
    end: unsubscribe,
  }
}

const PAINTED = [
  'estado',
  'version',
  'previewVersion',
  'opacidade',
  'segmentoAtivo',
] as const satisfies (keyof Editing)[]

function previewOf({ thresholdPreview, contorno, scribbled }: Editing): Uint8Array | null {
  return thresholdPreview?.mascara ?? contorno?.mascara ?? scribbled
}
