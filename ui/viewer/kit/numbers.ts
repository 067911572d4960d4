import { idiomaDaTela, number, sci } from '../../shell'

/** Up to here a sample, which has single precision, holds every whole number. */
const LARGEST_WHOLE = 2 ** 24

/** A value of an image. A whole one may be a label, in which every digit counts. */
export function sample(value: number | null | undefined): string {
  const whole = Number.isInteger(value) && Math.abs(value!) <= LARGEST_WHOLE
  return whole ? number(value || 0) : sci(value)
}

/**
 * A length, an area or a volume: with as many decimals, and more where these would leave hardly a digit. Pixels may be
 * a thousandth of a millimetre.
 */
export function length(value: number, decimals: number): string {
  const magnitude = value === 0 ? 0 : Math.floor(Math.log10(Math.abs(value)))
  return number(value, Math.min(12, Math.max(decimals, decimals - 1 - magnitude)))
}

/** A typed number, with a comma or a point. Not a number for anything else. */
export function parseTyped(text: string): number {
  const typed = text.trim().replace(/^\+/, '')
  const [group, point] = idiomaDaTela() === 'en' ? [',', '.'] : ['.', ',']
  const [whole = '', ...decimals] = typed.split(point!)
  const digits = whole.replaceAll(group!, '')
  // "11.150" is eleven thousand where the screen itself writes it so.
  const isGrouped = digits !== whole && number(Number(digits)) === whole
  return Number(isGrouped ? [digits, ...decimals].join('.') : typed.replace(',', '.'))
}

/** How a limit of the window is written: whole where the voxels are and reach far, though the limit itself may not be. */
export function limitText(value: number, volume: LimitedVolume): string {
  return sample(writtenLimit(value, volume))
}

/** The same as a number. */
export function writtenLimit(value: number, { header, stats: { min, max } }: LimitedVolume): number {
  const isWhole =
    /^u?int/.test(header.datatypeName) && Number.isInteger(min) && Number.isInteger(max) && max - min > 20
  return isWhole ? Math.round(value) : value
}

interface LimitedVolume {
  header: { datatypeName: string }
  stats: { min: number; max: number }
}
