import { resizeCanvas } from '../kit'

/**
 * Lines over a slice that take long to draw: their picture is kept, and drawn again only when they, or the way in which
 * the slice lies in its pane, are others.
 */
export interface KeptStrokes {
  /** `key` stands for what is drawn. The context is that of the slice, as layers get it. */
  show(
    context: CanvasRenderingContext2D,
    key: string,
    draw: (context: CanvasRenderingContext2D) => void,
  ): void
}

export function keptStrokes(): KeptStrokes {
  const canvas = document.createElement('canvas')
  let shown = ''
  return {
    show(context, key, draw) {
      const { width, height } = context.canvas
      const lying = context.getTransform()
      const wanted = [key, width, height, lying.a, lying.b, lying.c, lying.d, lying.e, lying.f].join(' ')
      if (wanted !== shown) {
        resizeCanvas(canvas, width, height)
        const own = canvas.getContext('2d')!
        own.setTransform(1, 0, 0, 1, 0, 0)
        own.clearRect(0, 0, width, height)
        own.setTransform(lying)
        own.lineCap = own.lineJoin = 'round'
        draw(own)
        shown = wanted
      }
      context.setTransform(1, 0, 0, 1, 0, 0)
      context.drawImage(canvas, 0, 0)
    },
  }
}

/** The part of the slice that the canvas shows, in display units from its middle. */
export function inSight(context: CanvasRenderingContext2D) {
  const { width, height } = context.canvas
  const back = context.getTransform().inverse()
  const corners = [
    [0, 0],
    [width, 0],
    [0, height],
    [width, height],
  ].map(([x, y]) => back.transformPoint({ x, y }))
  const xs = corners.map(({ x }) => x)
  const ys = corners.map(({ y }) => y)
  return { left: Math.min(...xs), right: Math.max(...xs), top: Math.min(...ys), bottom: Math.max(...ys) }
}
