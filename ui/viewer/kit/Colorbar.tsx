import type { Colormap } from '../../shell'
import { sliceToImageData } from './colour'
import { useCanvas } from './useCanvas'

const ENTRIES = Float32Array.from({ length: 256 }, (_, i) => i)

/** A colour map from its low end to its high one. */
export function Colorbar({ colormap, invert = false }: { colormap: Colormap; invert?: boolean }) {
  const canvas = useCanvas(
    (context, width, height) => {
      const strip = new OffscreenCanvas(256, 1)
      strip.getContext('2d')!.putImageData(sliceToImageData(ENTRIES, 256, 1, 0, 255, colormap, invert), 0, 0)
      context.imageSmoothingEnabled = false
      context.drawImage(strip, 0, 0, width, height)
    },
    [colormap, invert],
  )
  return <canvas className="colorbar" ref={canvas} />
}
