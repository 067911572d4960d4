import type { NiftiVolume, SmallSamples, StoredVolume } from './imaging'

/** Numbers as a file stores them, in our byte order. */
export type Samples = SmallSamples | Int32Array | Uint32Array | Float32Array | Float64Array

export interface Scaling {
  slope: number
  intercept: number
}

/** Samples a step: less than a millisecond's work. */
export const STEP = 1 << 16

const doubles = new Float64Array(STEP)

/** Of a NIfTI header. A slope of 0 switches scaling off, whatever the intercept. */
export function scalingOf(sclSlope: number, sclInter: number): Scaling | null {
  const slope = Number.isFinite(sclSlope) ? sclSlope : 0
  const intercept = Number.isFinite(sclInter) ? sclInter : 0
  return slope !== 0 && (slope !== 1 || intercept !== 0) ? { slope, intercept } : null
}

/** Samples between two breaths: a long CT has hundreds of millions. */
const PORTION = 1 << 18

/** The volume with its values as they are, once `breathe` has let everything else have its turn now and then. */
export async function withFloats(
  volume: StoredVolume,
  breathe: () => Promise<unknown>,
): Promise<NiftiVolume> {
  const { data, header } = volume
  if (data instanceof Float32Array) return { ...volume, data }
  const scaling = scalingOf(header.scl_slope, header.scl_inter)
  const floats = new Float32Array(data.length)
  for (let from = 0; from < data.length; from += PORTION) {
    if (from > 0) await breathe()
    writeFloats(data.subarray(from, from + PORTION), scaling, floats.subarray(from))
  }
  return { ...volume, data: floats }
}

/** Writes what the samples stand for into `out`, as many as there are. */
export function writeFloats(samples: Samples, scaling: Scaling | null, out: Float32Array): void {
  if (!scaling) {
    out.set(samples)
    return
  }
  for (let from = 0; from < samples.length; from += STEP) {
    // `set` converts between kinds of arrays five times faster than a loop that has met them all.
    const step = samples.subarray(from, from + STEP)
    doubles.set(step)
    scale(doubles, scaling, out.subarray(from, from + step.length))
  }
}

function scale(samples: Float64Array, { slope, intercept }: Scaling, out: Float32Array): void {
  for (let i = 0; i < out.length; i++) out[i] = samples[i]! * slope + intercept
}
