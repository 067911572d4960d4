import type { Triple } from '../../../../shared/imaging'
import { rotularComponentes } from './components'
import { tabelaBloqueio } from './labels'
import type { Slices } from './slices'

/** What hangs together of a segment on one slice. */
export interface Drawing {
  slice: number
  /** Of a lesion, its own. */
  label: number
  /** Positions on the slice, in ascending order. */
  pixels: Int32Array
}

/** A drawing with what it encloses, also through a narrow mouth. These are pixels of its own here: so a rim covers the hole in it. */
export interface Outline extends Drawing {
  enclosed: Int32Array
}

/** Of the columns and of the rows of a slice. */
export type Pair = readonly [number, number]

/** Of what is drawn of some labels, from the lowest slice to the highest. */
export function outlinesOf(labels: Uint8Array, ids: readonly number[], slices: Slices): Outline[] {
  return Array.from({ length: slices.count }, (_, slice) => drawingsOn(labels, ids, slices, slice))
    .flat()
    .map((drawing) => withEnclosed(drawing, slices.size))
}

export function drawingsOn(
  labels: Uint8Array,
  ids: readonly number[],
  { size, voxels, step }: Slices,
  slice: number,
): Drawing[] {
  const cut = new Uint8Array(voxels.length)
  for (let at = 0; at < cut.length; at++) cut[at] = labels[voxels[at]! + slice * step]!
  const isDrawn = tabelaBloqueio(ids)
  if (!cut.some((label) => isDrawn[label])) return []
  const { marca, tamanhos } = rotularComponentes(cut, size, ids, 26)
  const drawings = tamanhos.map((area): Drawing => ({ slice, label: 0, pixels: new Int32Array(area) }))
  const written = tamanhos.map(() => 0)
  for (let at = 0; at < marca.length; at++) {
    const piece = marca[at]! - 1
    if (piece < 0) continue
    drawings[piece]!.label = cut[at]!
    drawings[piece]!.pixels[written[piece]!++] = at
  }
  return drawings
}

/** The widest mouth of a hollow drawing that still counts as closed, as a part of how wide the drawing is. */
const WIDEST_MOUTH = 1 / 3

function withEnclosed(drawing: Drawing, size: Triple): Outline {
  const part = partAround([drawing], [0, 0], size)
  // Half as wide as what it is not to pass.
  const brush = [part.width, part.height].map((pixels) => Math.floor((pixels * WIDEST_MOUTH) / 2)) as [
    number,
    number,
  ]
  const [left, top] = [part.left - brush[0] - 1, part.top - brush[1] - 1]
  const grid: Triple = [part.width + 2 * brush[0] + 2, part.height + 2 * brush[1] + 2, 1]
  const drawn = maskIn({ left, top, width: grid[0], height: grid[1] }, [drawing], size[0])
  const covered = drawn.slice()
  addCutOff(covered, grid, brush)
  addCutOff(covered, grid, [0, 0])
  const count = covered.reduce((sum, isCovered) => sum + isCovered, 0)
  const pixels = new Int32Array(count)
  const enclosed = new Int32Array(count - drawing.pixels.length)
  let [next, nextEnclosed] = [0, 0]
  for (let row = 0; row < grid[1]; row++) {
    const first = grid[0] * row
    const shift = left + size[0] * (top + row)
    for (let column = 0; column < grid[0]; column++) {
      if (!covered[first + column]) continue
      pixels[next++] = shift + column
      if (!drawn[first + column]) enclosed[nextEnclosed++] = shift + column
    }
  }
  return { ...drawing, pixels, enclosed }
}

/** Adds the rooms that a brush, so many columns and rows wide to each side, fits into but can't reach from the grid's first corner. */
function addCutOff(walls: Uint8Array, grid: Triple, brush: Pair) {
  const near = widened(walls, grid, brush)
  const { marca, tamanhos } = rotularComponentes(near, grid, 0, 6)
  if (tamanhos.length === 1) return
  for (let i = 0; i < near.length; i++) near[i] = near[i] || marca[i] === marca[0] ? 0 : 1
  const rooms = widened(near, grid, brush)
  for (let i = 0; i < rooms.length; i++) if (rooms[i]) walls[i] = 1
}

/** Marks all that lies in a rectangle around what is marked, so many columns and rows to each side. */
function widened(mask: Uint8Array, [columns, rows]: Triple, [across, along]: Pair): Uint8Array {
  if (!across && !along) return mask.slice()
  const inRows = new Uint8Array(mask.length)
  const result = new Uint8Array(mask.length)
  for (let row = 0; row < rows; row++) widenLine(mask, inRows, row * columns, 1, columns, across)
  for (let column = 0; column < columns; column++) widenLine(inRows, result, column, columns, rows, along)
  return result
}

function widenLine(from: Uint8Array, to: Uint8Array, first: number, step: number, count: number, by: number) {
  let last = -Infinity
  for (let i = 0; i < count + by; i++) {
    if (i < count && from[first + i * step]) last = i
    if (i >= by && i - last <= 2 * by) to[first + (i - by) * step] = 1
  }
}

export function centreOf(drawings: readonly Drawing[], columns: number): Pair {
  let [count, sumA, sumB] = [0, 0, 0]
  for (const { pixels } of drawings) {
    count += pixels.length
    for (const at of pixels) {
      sumA += at % columns
      sumB += Math.floor(at / columns)
    }
  }
  return [sumA / count, sumB / count]
}

/** Marks what outlines enclose and no other one among them, as an island in a ring, draws again. */
export function enclosedIn(part: Part, outlines: readonly Outline[], columns: number): Uint8Array {
  const mask = new Uint8Array(part.width * part.height)
  for (const { pixels, enclosed } of outlines.toSorted((a, b) => b.pixels.length - a.pixels.length)) {
    for (const at of pixels) mask[placeIn(part, at, columns)] = 0
    for (const at of enclosed) mask[placeIn(part, at, columns)] = 1
  }
  return mask
}

/** A part of a slice, as a grid of its own. */
export interface Part {
  left: number
  top: number
  width: number
  height: number
}

/** The part that holds some drawings and so many columns and rows around them. */
export function partAround(drawings: readonly Drawing[], around: Pair, [columns, rows]: Triple): Part {
  let [left, right, top, bottom] = [columns, 0, rows, 0]
  for (const { pixels } of drawings) {
    for (const at of pixels) {
      left = Math.min(left, at % columns)
      right = Math.max(right, at % columns)
    }
    top = Math.min(top, Math.floor(pixels[0]! / columns))
    bottom = Math.max(bottom, Math.floor(pixels.at(-1)! / columns))
  }
  left = Math.max(0, left - around[0])
  top = Math.max(0, top - around[1])
  return {
    left,
    top,
    width: Math.min(columns, right + around[0] + 1) - left,
    height: Math.min(rows, bottom + around[1] + 1) - top,
  }
}

export function maskIn(part: Part, drawings: readonly Drawing[], columns: number): Uint8Array {
  const mask = new Uint8Array(part.width * part.height)
  for (const { pixels } of drawings) for (const at of pixels) mask[placeIn(part, at, columns)] = 1
  return mask
}

function placeIn({ left, top, width }: Part, at: number, columns: number): number {
  return (at % columns) - left + width * (Math.floor(at / columns) - top)
}
