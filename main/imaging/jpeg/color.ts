import { pause } from '../../app'
import type { Frame, Samples } from './frame'
import type { JpegProcess } from './scan'

export interface ColorHints {
  /** What an Adobe segment says: 1 for YCbCr. */
  adobeTransform: number | null
  hasJfif: boolean
  /** What the data set says. */
  photometric: string
}

/** Whether three components are YCbCr. */
export function shouldTransformColor(
  { components }: Frame,
  process: JpegProcess,
  { adobeTransform, hasJfif, photometric }: ColorHints,
): boolean {
  if (components.length !== 3) return false
  if (adobeTransform !== null) return adobeTransform === 1
  if (process === 'lossless' || String.fromCharCode(...components.map(({ id }) => id)) === 'RGB') return false
  // Some data sets say RGB of YCbCr, and only that is ever subsampled.
  const subsampled = components.some(({ h, v }) => h !== components[0]!.h || v !== components[0]!.v)
  return photometric !== 'RGB' || hasJfif || subsampled
}

export async function ycbcrToRgb(samples: Samples, precision: number): Promise<void> {
  const chunk = 3 << 18
  for (let from = 0; from < samples.length; from += chunk) {
    await pause.ifDue()
    convert(samples, from, Math.min(samples.length, from + chunk), precision)
  }
}

function convert(samples: Samples, from: number, to: number, precision: number): void {
  const middle = 2 ** (precision - 1)
  const last = 2 ** precision - 1
  for (let i = from; i < to; i += 3) {
    const y = samples[i]!
    const cb = samples[i + 1]! - middle
    const cr = samples[i + 2]! - middle
    samples[i] = toSample(y + 1.402 * cr, last)
    samples[i + 1] = toSample(y - 0.344136 * cb - 0.714136 * cr, last)
    samples[i + 2] = toSample(y + 1.772 * cb, last)
  }
}

function toSample(value: number, last: number): number {
  return value <= 0 ? 0 : Math.min(Math.floor(value + 0.5), last)
}
