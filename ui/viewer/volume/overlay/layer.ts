import { createLayer, fatiaParaImagemComAlfa, signedToImageData } from '../../kit'
import type { SliceLayer } from '../../planes/layer'
import { type OverlayLayer, overlayOf } from '../../planes/overlay'
import { coloursOf, SIGNED } from '../../planes/signed'
import { slabOf } from '../../planes/view'

/** Two limits at the same place would leave no room for a colour. */
const SMALLEST = 1e-6

export const overlay: SliceLayer = ({ view, plane, repaint }) => {
  const store = overlayOf(view)
  const unsubscribe = store.subscribe(({ layer }, before) => {
    if (layer !== before.layer) repaint()
  })
  let picture = createLayer()
  let shown: OverlayLayer['volume'] | undefined
  return {
    paint(context, { geom: { width, height, unitsW, unitsH } }) {
      const { layer } = store.getState()
      if (!layer?.visivel) return
      const { volume, cut, cmapNome, opacidade, lowerThreshold, upperThreshold } = layer
      if (shown !== volume) picture = createLayer()
      shown = volume
      const state = view.getState()
      const isSigned = cmapNome === SIGNED
      const mode = isSigned && state.projection !== 'fatia' ? 'extrema' : state.projection
      const slice = cut(plane, volume.data, '', slabOf(view, plane, state), mode)
      const high = upperThreshold > lowerThreshold ? upperThreshold : lowerThreshold + SMALLEST
      picture.show(`${slice.key} ${lowerThreshold} ${high} ${cmapNome}`, (last) =>
        (isSigned ? signedToImageData : fatiaParaImagemComAlfa)(
          ...([slice.data, width, height, lowerThreshold, high, coloursOf(cmapNome), last] as const),
        ),
      )
      context.globalAlpha = Math.max(0, Math.min(1, opacidade))
      context.drawImage(picture.canvas, -unitsW / 2, -unitsH / 2, unitsW, unitsH)
    },
    end: unsubscribe,
  }
}
