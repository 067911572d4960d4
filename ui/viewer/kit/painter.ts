/** Paints in layout pixels, on a canvas already scaled for the display and cleared. */
export type Paint = (context: CanvasRenderingContext2D, width: number, height: number) => void

export interface Painter {
  /** Asks for the canvas to be painted. However often it is asked, that happens once, at the next display frame. */
  request(): void
  stop(): void
}

/** Beyond this nobody sees a difference, and every frame costs more. */
const MAX_PIXEL_RATIO = 2

/** Canvas pixels for each layout pixel. */
export function pixelRatio(): number {
  return Math.min(window.devicePixelRatio || 1, MAX_PIXEL_RATIO)
}

/** Keeps a canvas painted whose size its box gives. While it is hidden it costs nothing. */
export function createPainter(canvas: HTMLCanvasElement, paint: Paint): Painter {
  let frame = 0
  let width = 0
  let height = 0
  const draw = () => {
    cancelAnimationFrame(frame)
    frame = 0
    const context = canvas.getContext('2d')
    if (!context || width === 0 || height === 0) return
    const ratio = pixelRatio()
    resizeCanvas(canvas, Math.round(width * ratio), Math.round(height * ratio))
    context.setTransform(ratio, 0, 0, ratio, 0, 0)
    context.clearRect(0, 0, width, height)
    paint(context, width, height)
  }
  const observer = new ResizeObserver(([entry]) => {
    width = entry!.contentRect.width
    height = entry!.contentRect.height
    // This frame is about to be shown: waiting for the next would show the old picture stretched.
    draw()
  })
  // Of all boxes only this one also tells when the window moves to a display of other pixels.
  observer.observe(canvas, { box: 'device-pixel-content-box' })
  return {
    request() {
      frame ||= requestAnimationFrame(draw)
    },
    stop() {
      observer.disconnect()
      cancelAnimationFrame(frame)
    },
  }
}

/** A picture in its own pixels, kept off the screen for painters to draw from. */
export interface Layer {
  canvas: HTMLCanvasElement
  /** Colours the picture, unless it already shows what the key stands for. `colour` may fill the last image again. */
  show(key: string, colour: (last: ImageData | undefined) => ImageData): void
}

export function createLayer(): Layer {
  const canvas = document.createElement('canvas')
  let image: ImageData | undefined
  let shown: string | undefined
  return {
    canvas,
    show(key, colour) {
      if (key === shown) return
      image = colour(image)
      resizeCanvas(canvas, image.width, image.height)
      canvas.getContext('2d')?.putImageData(image, 0, 0)
      shown = key
    },
  }
}

/** Setting a canvas's size clears it and takes its memory anew, even when it stays the same. */
export function resizeCanvas(canvas: { width: number; height: number }, width: number, height: number) {
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
}
