import type { Translate } from '../../shell'
import type { Point } from '../kit'
import { detalheMedida, frameText, type Measured, type RegionKind, rotuloMedida } from './measures'

const COMMITTED = 'rgb(34 211 238 / 0.95)'
const IN_PROGRESS = 'rgb(244 114 182 / 0.95)'
const BOX = 'rgb(5 8 15 / 0.72)'
const DOT_RADIUS = 3
const BOX_HEIGHT = 14
/** Above and below the picture stand the pane's own texts. */
const MARGIN_TOP = 24
const MARGIN_BOTTOM = 26

type Box = { x: number; y: number; width: number }

/** Draws over a pane, in its pixels. Labels stay inside it and off one another. */
export interface Pen {
  context: CanvasRenderingContext2D
  width: number
  height: number
  /** From the image to the pane. */
  place(point: Point): Point
  t: Translate
  /** Where labels stand already. */
  taken: Box[]
}

export function startDrawing(context: CanvasRenderingContext2D) {
  context.lineWidth = 1.4
  context.font = '600 11px "Plex Sans", sans-serif'
  context.textBaseline = 'bottom'
}

export function desenharMedida(pen: Pen, measure: Measured, inProgress = false) {
  const { context, place } = pen
  const colour = inProgress ? IN_PROGRESS : COMMITTED
  context.strokeStyle = context.fillStyle = colour
  const label = [rotuloMedida(measure), frameText(measure, pen.t)].filter(Boolean).join(' · ')
  switch (measure.tipo) {
    case 'regua': {
      const [a, b] = [place(measure.a), place(measure.b)]
      strokeThrough(context, [a, b])
      drawDots(context, [a, b])
      return write(pen, [label], (a.x + b.x) / 2 + 6, (a.y + b.y) / 2 - 4, colour)
    }
    case 'angulo': {
      const points = [measure.a, measure.v, measure.b].map(place)
      strokeThrough(context, points)
      drawDots(context, points)
      return write(pen, [label], points[1]!.x + 8, points[1]!.y - 6, colour)
    }
    case 'texto': {
      const a = place(measure.a)
      drawDots(context, [a])
      return write(pen, [label], a.x + 8, a.y - 4, colour)
    }
    default: {
      const corners = cornersOf(measure.a, measure.b).map(place)
      strokeRegion(context, measure.tipo, corners)
      const top = corners.reduce((highest, corner) => (corner.y < highest.y ? corner : highest))
      const detail = detalheMedida(measure, pen.t)
      return write(pen, detail ? [label, detail] : [label], top.x + 6, top.y - 4, colour)
    }
  }
}

/** An angle whose last point is still to come. */
export function drawPending({ context, place }: Pen, points: Point[]) {
  context.strokeStyle = context.fillStyle = IN_PROGRESS
  strokeThrough(context, points.map(place))
  drawDots(context, points.map(place))
}

function cornersOf(a: Point, b: Point): Point[] {
  return [a, { x: b.x, y: a.y }, b, { x: a.x, y: b.y }]
}

/** The corners as they lie in the pane, so that the region turns with the picture. */
function strokeRegion(context: CanvasRenderingContext2D, tipo: RegionKind, corners: Point[]) {
  const [first, second, third, fourth] = corners as [Point, Point, Point, Point]
  if (tipo === 'retangulo') return strokeThrough(context, [...corners, first])
  const radius = (to: Point) => Math.max(0.5, Math.hypot(to.x - first.x, to.y - first.y) / 2)
  const turn = Math.atan2(second.y - first.y, second.x - first.x)
  context.beginPath()
  context.ellipse(
    ...([(first.x + third.x) / 2, (first.y + third.y) / 2, radius(second), radius(fourth)] as const),
    ...([turn, 0, 2 * Math.PI] as const),
  )
  context.stroke()
}

function strokeThrough(context: CanvasRenderingContext2D, points: Point[]) {
  context.beginPath()
  for (const { x, y } of points) context.lineTo(x, y)
  context.stroke()
}

function drawDots(context: CanvasRenderingContext2D, points: Point[]) {
  for (const { x, y } of points) {
    context.beginPath()
    context.arc(x, y, DOT_RADIUS, 0, 2 * Math.PI)
    context.fill()
  }
}

/** Lines of text on a dark ground, the last with its foot at (x, y), moved to where there is room. */
function write(pen: Pen, texts: string[], x: number, y: number, colour: string) {
  const { context, taken } = pen
  const fits = (text: string) => context.measureText(text).width + 10 <= pen.width
  const lines = texts.flatMap((text) => (fits(text) ? text : text.split(' · ')))
  const width = Math.max(...lines.map((line) => context.measureText(line).width)) + 6
  const height = lines.length * BOX_HEIGHT
  const box = {
    x: Math.max(2, Math.min(x - 3, pen.width - width - 2)),
    y: Math.max(MARGIN_TOP, Math.min(y + 2 - height, pen.height - height - MARGIN_BOTTOM)),
    width,
  }
  const inTheWay = () =>
    taken.find(
      (other) =>
        other.x < box.x + width &&
        box.x < other.x + other.width &&
        other.y < box.y + height &&
        box.y < other.y + BOX_HEIGHT,
    )
  for (let other = inTheWay(); other && box.y < pen.height; other = inTheWay()) box.y = other.y + BOX_HEIGHT
  for (const [index, line] of lines.entries()) {
    const top = box.y + index * BOX_HEIGHT
    taken.push({ ...box, y: top })
    context.fillStyle = BOX
    context.fillRect(box.x, top, context.measureText(line).width + 6, BOX_HEIGHT)
    context.fillStyle = colour
    context.fillText(line, box.x + 3, top + 12)
  }
}
