import type { Triple } from '../../../../shared/imaging'
import { rotularComponentes } from './components'
import { FLOODED, flood, OPEN } from './flood'
import { montarVizinhanca } from './neighbours'
import type { Slices } from './slices'

/** What hangs together of a segment on one slice. */
export interface Drawing {
  slice: number
  /** Of a lesion, its own. */
  label: number
  /** Positions on the slice, in ascending order. */
  pixels: Int32Array
}

/** A drawing with what it encloses, which are pixels of its own here: so a rim covers the hole in it. */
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
  if (!ids.some((id) => cut.includes(id))) return []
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

function withEnclosed(drawing: Drawing, size: Triple): Outline {
  const part = partAround([drawing], [0, 0], size)
  const { left, top, width, height } = part
  // From an empty border around the part all is reached that isn't enclosed.
  const grid: Triple = [width + 2, height + 2, 1]
  const inGrid = (i: number) => 1 + (i % width) + grid[0] * (1 + Math.floor(i / width))
  const field = new Uint8Array(grid[0] * grid[1]).fill(OPEN)
  maskIn(part, [drawing], size[0]).forEach((isDrawn, i) => {
    if (isDrawn) field[inGrid(i)] = 0
  })
  flood(field, grid, montarVizinhanca(6, grid), [0])
  const pixels: number[] = []
  const enclosed: number[] = []
  for (let i = 0; i < width * height; i++) {
    const found = field[inGrid(i)]
    if (found === FLOODED) continue
    const at = left + (i % width) + size[0] * (top + Math.floor(i / width))
    pixels.push(at)
    if (found === OPEN) enclosed.push(at)
  }
  return { ...drawing, pixels: Int32Array.from(pixels), enclosed: Int32Array.from(enclosed) }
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
