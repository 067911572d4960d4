import { number } from '../../shell'
import type { Point } from '../kit'

/** A distance in a picture, between two points of it. */
export interface Ruler {
  id: string
  a: Point
  b: Point
}

const COMMITTED = 'rgba(34, 211, 238, 0.95)'
const IN_PROGRESS = 'rgba(244, 114, 182, 0.95)'
const GROUND = 'rgba(5, 8, 15, 0.72)'

/** In pixels: a picture has no other scale. */
export function distanciaPx({ a, b }: Ruler): number {
  return Math.hypot(b.x - a.x, b.y - a.y)
}

export function desenharRegua(
  context: CanvasRenderingContext2D,
  ruler: Ruler,
  toStage: (point: Point) => Point,
  sketch: boolean,
) {
  const a = toStage(ruler.a)
  const b = toStage(ruler.b)
  const colour = sketch ? IN_PROGRESS : COMMITTED
  context.strokeStyle = colour
  context.fillStyle = colour
  context.lineWidth = 1.4
  context.beginPath()
  context.moveTo(a.x, a.y)
  context.lineTo(b.x, b.y)
  context.stroke()
  for (const { x, y } of [a, b]) {
    context.beginPath()
    context.arc(x, y, 3, 0, 2 * Math.PI)
    context.fill()
  }
  const label = `${number(distanciaPx(ruler), 2)} px`
  const x = (a.x + b.x) / 2 + 6
  const y = (a.y + b.y) / 2 - 4
  context.font = '600 11px "Plex Sans", sans-serif'
  context.textBaseline = 'bottom'
  context.fillStyle = GROUND
  context.fillRect(x - 3, y - 12, context.measureText(label).width + 6, 14)
  context.fillStyle = colour
  context.fillText(label, x, y)
}
