import { t } from '../../app'

/** What an image says of its own coding; 0 stands for the usual value. */
export interface Preset {
  maxval: number
  t1: number
  t2: number
  t3: number
  reset: number
}

export interface Parameters {
  /** The largest sample. */
  maxval: number
  /** How far samples may be from the original ones. */
  near: number
  /** Where differences between neighbours count as small, middling and large. */
  thresholds: [t1: number, t2: number, t3: number]
  /** After so many samples, a context's past counts half. */
  reset: number
  /** How many different errors of prediction there are, and the bits for one of them. */
  range: number
  errorBits: number
  /** The longest code, in bits. */
  limit: number
}

export const NO_PRESET: Preset = { maxval: 0, t1: 0, t2: 0, t3: 0, reset: 0 }
const DEFAULT_RESET = 64

export function buildParameters(precision: number, near: number, preset: Preset): Parameters {
  // With `2 ** precision`, V8 would take all samples for floating-point numbers.
  const maxval = preset.maxval || (1 << precision) - 1
  if (near > Math.floor(maxval / 2)) throw new Error(t('erro.jpegls.near_invalido', { near }))
  const defaults = defaultThresholds(maxval, near)
  const t1 = preset.t1 || defaults[0]
  const t2 = preset.t2 || defaults[1]
  const t3 = preset.t3 || defaults[2]
  if (near >= t1 || t1 > t2 || t2 > t3 || t3 > maxval) throw new Error(t('erro.jpegls.parametros_invalidos'))
  const range = Math.floor((maxval + 2 * near) / (2 * near + 1)) + 1
  const sampleBits = Math.max(2, bitsFor(maxval + 1))
  return {
    maxval,
    near,
    thresholds: [t1, t2, t3],
    reset: preset.reset || DEFAULT_RESET,
    range,
    errorBits: bitsFor(range),
    limit: 2 * (sampleBits + Math.max(8, sampleBits)),
  }
}

/** The bits that tell so many values apart. */
function bitsFor(values: number): number {
  return 32 - Math.clz32(values - 1)
}

function defaultThresholds(maxval: number, near: number): [number, number, number] {
  const clamp = (value: number, least: number) => (value > maxval || value < least ? least : value)
  const large = Math.floor((Math.min(maxval, 4095) + 128) / 256)
  const small = Math.floor(256 / (maxval + 1))
  const scale = (basic: number, least: number, loss: number) =>
    maxval >= 128 ? large * (basic - least) + least + loss : Math.max(least, Math.floor(basic / small) + loss)
  const t1 = clamp(scale(3, 2, 3 * near), near + 1)
  const t2 = clamp(scale(7, 3, 5 * near), t1)
  return [t1, t2, clamp(scale(21, 4, 7 * near), t2)]
}
