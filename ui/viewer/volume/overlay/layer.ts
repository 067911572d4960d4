import { getColormap } from '../../../shell'
import { createLayer, fatiaParaImagemComAlfa } from '../../kit'
import type { SliceLayer } from '../../planes/layer'
import { type OverlayLayer, overlayOf } from '../../planes/overlay'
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
      const slice = cut(plane, volume.data, '', slabOf(view, plane, state), state.projection)
      const high = upperThreshold > lowerThreshold ? upperThreshold : lowerThreshold + SMALLEST
      picture.show(`${slice.key} ${lowerThreshold} ${high} ${cmapNome}`, (last) =>
        fatiaParaImagemComAlfa(slice.data, width, height, lowerThreshold, high, getColormap(cmapNome), last),
      )
      context.globalAlpha = Math.max(0, Math.min(1, opacidade))
      context.drawImage(picture.canvas, -unitsW / 2, -unitsH / 2, unitsW, unitsH)
    },
    end: unsubscribe,
  }
}
