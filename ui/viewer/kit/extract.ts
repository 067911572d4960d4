import type { TextKey } from '../../../shared/i18n'
import { AXES, type Plane } from './plane'

/** One slice, or what several of them come to: their greatest, their smallest or their mean value. */
export type Projection = 'fatia' | 'maxima' | 'minima' | 'media'

export const PROJ_LABEL = {
  fatia: 'nifti.projecao.fatia',
  maxima: 'nifti.projecao.maxima',
  minima: 'nifti.projecao.minima',
  media: 'nifti.projecao.media',
} as const satisfies Record<Projection, TextKey>

/** How a slab becomes a picture. Of a map around zero, the value furthest from it counts. */
export type SlabMode = Projection | 'extrema'

/** The first and the last slice that a plane's picture is made of. */
export interface SlabRange {
  from: number
  to: number
}

/** A plane's picture. The array is filled again for the next one: only another key tells that it changed. */
export interface PlaneSlice {
  data: Float32Array
  key: string
}

/** The slices of a slab around `index`, moved rather than cut at the volume's end. No thickness means all of them. */
export function faixaSlab(
  mode: Projection,
  index: number,
  count: number,
  thicknessMm: number | null,
  sliceMm: number,
): SlabRange {
  const last = Math.max(0, count - 1)
  const centre = between(index, 0, last)
  if (mode === 'fatia') return { from: centre, to: centre }
  if (thicknessMm === null) return { from: 0, to: last }
  const slices = between(Math.round(thicknessMm / (sliceMm > 0 ? sliceMm : 1)), 1, Math.max(1, count))
  const from = between(centre - Math.floor((slices - 1) / 2), 0, last - slices + 1)
  return { from, to: between(from + slices - 1, 0, last) }
}

/** Cuts a plane out of a volume into `out`, row by row from the top, which is the end of the upright axis. */
export function extrairPlano(
  samples: Float32Array,
  nx: number,
  ny: number,
  nz: number,
  plane: Plane,
  from: number,
  to: number,
  mode: SlabMode,
  out: Float32Array,
) {
  const cut = cutOf(plane, nx, ny, nz)
  if (mode === 'fatia' || to <= from) copySlice(samples, cut, from, out)
  // Volumes lie in memory row by row of x: each is read as it lies, or a whole one would take ten times as long.
  else if (plane === 'sagittal') projectAlongRows(samples, cut, from, to, mode, out)
  else projectAcrossRows(samples, cut, from, to, mode, out)
}

/** The same for one slice of labels. */
export function extrairPlanoRotulos(
  labels: Uint8Array,
  nx: number,
  ny: number,
  nz: number,
  plane: Plane,
  index: number,
  out: Uint8Array,
) {
  const cut = cutOf(plane, nx, ny, nz)
  copySlice(labels, cut, between(index, 0, cut.slices - 1), out)
}

/** Where a plane's pixels lie in the volume. */
interface Cut {
  columns: number
  rows: number
  slices: number
  columnStep: number
  rowStep: number
  sliceStep: number
}

function cutOf(plane: Plane, nx: number, ny: number, nz: number): Cut {
  const { column, row, slice } = AXES[plane]
  const counts = [nx, ny, nz]
  const steps = [1, nx, nx * ny]
  return {
    columns: counts[column]!,
    rows: counts[row]!,
    slices: counts[slice]!,
    columnStep: steps[column]!,
    rowStep: steps[row]!,
    sliceStep: steps[slice]!,
  }
}

function copySlice<A extends Float32Array | Uint8Array>(samples: A, cut: Cut, slice: number, out: A) {
  const { columns, rows, columnStep, rowStep, sliceStep } = cut
  let pixel = 0
  for (let row = rows - 1; row >= 0; row--) {
    let at = row * rowStep + slice * sliceStep
    for (let column = 0; column < columns; column++, at += columnStep) out[pixel++] = samples[at]!
  }
}

type Merging = Exclude<SlabMode, 'fatia'>

const START = { maxima: -Infinity, minima: Infinity, media: 0, extrema: 0 }
const MERGE = { maxima: keepGreater, minima: keepSmaller, media: addFinite, extrema: keepFurther }
const REDUCE = { maxima: greatestOf, minima: smallestOf, media: sumOf, extrema: furthestOf }

/** For planes whose rows are rows of x. */
function projectAcrossRows(
  samples: Float32Array,
  { columns, rows, rowStep, sliceStep }: Cut,
  from: number,
  to: number,
  mode: Merging,
  out: Float32Array,
) {
  const merge = MERGE[mode]
  const result = new Float64Array(columns)
  for (let row = 0; row < rows; row++) {
    result.fill(START[mode])
    for (let slice = from; slice <= to; slice++) merge(samples, row * rowStep + slice * sliceStep, result)
    const pixel = (rows - 1 - row) * columns
    for (let column = 0; column < columns; column++) {
      out[pixel + column] = finish(result[column]!, mode, to - from + 1)
    }
  }
}

/** For the plane across x, where each pixel is a stretch of one row. */
function projectAlongRows(
  samples: Float32Array,
  { columns, rows, columnStep, rowStep }: Cut,
  from: number,
  to: number,
  mode: Merging,
  out: Float32Array,
) {
  const reduce = REDUCE[mode]
  for (let row = 0; row < rows; row++) {
    const pixel = (rows - 1 - row) * columns
    for (let column = 0; column < columns; column++) {
      const at = row * rowStep + column * columnStep
      out[pixel + column] = finish(reduce(samples, at + from, at + to), mode, to - from + 1)
    }
  }
}

function finish(result: number, mode: Merging, slices: number): number {
  if (!Number.isFinite(result)) return 0
  return mode === 'media' ? result / slices : result
}

function keepGreater(samples: Float32Array, at: number, result: Float64Array) {
  for (let i = 0; i < result.length; i++) {
    const sample = samples[at + i]!
    if (sample > result[i]!) result[i] = sample
  }
}

function keepSmaller(samples: Float32Array, at: number, result: Float64Array) {
  for (let i = 0; i < result.length; i++) {
    const sample = samples[at + i]!
    if (sample < result[i]!) result[i] = sample
  }
}

function keepFurther(samples: Float32Array, at: number, result: Float64Array) {
  for (let i = 0; i < result.length; i++) {
    const sample = samples[at + i]!
    if (Math.abs(sample) > Math.abs(result[i]!) && Number.isFinite(sample)) result[i] = sample
  }
}

function addFinite(samples: Float32Array, at: number, result: Float64Array) {
  for (let i = 0; i < result.length; i++) {
    const sample = samples[at + i]!
    if (Number.isFinite(sample)) result[i]! += sample
  }
}

function greatestOf(samples: Float32Array, first: number, last: number): number {
  let result = -Infinity
  for (let i = first; i <= last; i++) if (samples[i]! > result) result = samples[i]!
  return result
}

function smallestOf(samples: Float32Array, first: number, last: number): number {
  let result = Infinity
  for (let i = first; i <= last; i++) if (samples[i]! < result) result = samples[i]!
  return result
}

function furthestOf(samples: Float32Array, first: number, last: number): number {
  let result = 0
  for (let i = first; i <= last; i++) {
    if (Math.abs(samples[i]!) > Math.abs(result) && Number.isFinite(samples[i]!)) result = samples[i]!
  }
  return result
}

function sumOf(samples: Float32Array, first: number, last: number): number {
  let result = 0
  for (let i = first; i <= last; i++) if (Number.isFinite(samples[i]!)) result += samples[i]!
  return result
}

function between(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(most, value))
}
