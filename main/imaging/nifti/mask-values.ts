import { MASK_MAX_VALUE } from '../../../shared/constants'
import { Refusal, t } from '../../app'
import { STEP_BYTES } from './mask-files'

/** The smallest that hold a mask's numbers. Older programs know these three. */
const DATATYPES = [
  { code: 2, highest: 255, Samples: Uint8Array },
  { code: 4, highest: 32_767, Samples: Int16Array },
  { code: 8, highest: MASK_MAX_VALUE, Samples: Int32Array },
] as const
export type MaskDatatype = (typeof DATATYPES)[number]

export function datatypeFor(highestValue: number): MaskDatatype {
  return DATATYPES.find(({ highest }) => highestValue <= highest)!
}

/** For each label, from 0 to 255, the number that stands for it in the file. */
export function parseValues(value: unknown): Int32Array {
  if (value === undefined) return Int32Array.from({ length: 256 }, (_, label) => label)
  const isNumber = (one: unknown) =>
    Number.isInteger(one) && (one as number) >= 0 && (one as number) <= MASK_MAX_VALUE
  if (Array.isArray(value) && value.length === 256 && value.every(isNumber)) return Int32Array.from(value)
  throw new Refusal('BAD_DATA', t('erro.mascara.numeros', { limite: MASK_MAX_VALUE }))
}

/** The bytes of the file, piece by piece: the whole could take four times the memory of its labels. */
export function* valuesOf(
  labels: Uint8Array,
  values: Int32Array,
  { Samples }: MaskDatatype,
): Generator<Uint8Array> {
  const step = STEP_BYTES / Samples.BYTES_PER_ELEMENT
  for (let at = 0; at < labels.length; at += step) {
    const samples = new Samples(Math.min(step, labels.length - at))
    translate(labels, at, values, samples)
    yield new Uint8Array(samples.buffer)
  }
}

function translate(
  labels: Uint8Array,
  from: number,
  values: Int32Array,
  out: { length: number; [i: number]: number },
) {
  for (let i = 0; i < out.length; i++) out[i] = values[labels[from + i]!]!
}
