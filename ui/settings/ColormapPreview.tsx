/*
 * Draws a colour map as a strip on a canvas, one table entry per column, again whenever the name
 * changes.
 */
import { useLayoutEffect, useRef } from 'react'
import { getColormap, useI18n } from '../shell'

/** A colour map from its lowest entry to its highest. */
export function ColormapPreview({ name }: { name: string }) {
  const { t } = useI18n()
  const canvas = useRef<HTMLCanvasElement>(null)
  // A layout effect paints before the browser shows the frame, so no blank strip is seen first.
  useLayoutEffect(() => {
    if (canvas.current) paint(canvas.current, name)
  }, [name])
  return (
    <canvas
      className="colormap"
      width={256}
      height={14}
      ref={canvas}
      title={t('config.aparencia.visualizador.previa_colormap')}
    />
  )
}

function paint(canvas: HTMLCanvasElement, name: string) {
  const context = canvas.getContext('2d')
  if (!context) return
  const { width, height } = canvas
  const table = getColormap(name)
  const picture = context.createImageData(width, height)
  for (let x = 0; x < width; x++) {
    // Spreads 256 entries of three bytes over the width: at 256 pixels, column 255 reads from byte
    // 765. One pixel would divide by zero, so it takes entry 0.
    const entry = width > 1 ? Math.round((x / (width - 1)) * 255) * 3 : 0
    for (let y = 0; y < height; y++)
      picture.data.set([table[entry]!, table[entry + 1]!, table[entry + 2]!, 255], (y * width + x) * 4)
  }
  context.putImageData(picture, 0, 0)
}
