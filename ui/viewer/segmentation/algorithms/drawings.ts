import type { Triple } from '../../../../shared/imaging'
import { rotularComponentes } from './components'
import type { Slices } from './slices'

/** What hangs together of a segment on one slice. */
export interface Drawing {
  slice: number
  /** Of a lesion, its own. */
  label: number
  /** Positions on the slice, in ascending order. */
  pixels: Int32Array
}

/** Of the columns and of the rows of a slice. */
export type Pair = readonly [number, number]

/** What is drawn of some labels, from the lowest slice to the highest. */
export function drawingsOf(labels: Uint8Array, ids: readonly number[], slices: Slices): Drawing[] {
  return Array.from({ length: slices.count }, (_, slice) => drawingsOn(labels, ids, slices, slice)).flat()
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

export function maskIn({ left, top, width, height }: Part, drawings: readonly Drawing[], columns: number) {
  const mask = new Uint8Array(width * height)
  for (const { pixels } of drawings) {
    for (const at of pixels) mask[(at % columns) - left + width * (Math.floor(at / columns) - top)] = 1
  }
  return mask
}
