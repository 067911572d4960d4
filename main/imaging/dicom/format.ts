/*
 * Turns the raw texts of DICOM elements into what people read. Lists and numbers are first taken
 * apart by the helpers of `elements`, then written by `formatNumber` and `withUnit`. A text that
 * does not fit its pattern is shown much as it is instead of being dropped.
 */
import { t, tn } from '../../app'
import { parseNumber, splitMultiValue } from './elements'

/** With a decimal comma in every language, because other parts read the numbers back. */
export function formatNumber(value: number, decimals?: number): string {
  // Going back through a number drops zeros at the end: 0.5 with two decimals gives "0,5", not
  // "0,50".
  const rounded = decimals === undefined ? value : Number(value.toFixed(decimals))
  return String(rounded).replace('.', ',')
}

/** "Yamada^Tarou=山田^太郎" gives "Tarou Yamada": the name's first writing, with the family name last. */
export function formatPersonName(text: string): string {
  // Skips writings that hold only blanks and carets, so "^^=山田^太郎" uses the second.
  const writing = text.split('=').find((group) => /[^\s^]/.test(group)) ?? ''
  const [familyName = '', ...otherNames] = writing.split('^').filter((name) => name.trim())
  return [...otherNames, familyName].join(' ').replace(/\s+/g, ' ').trim()
}

/** "19930822" gives "22/08/1993"; anything shorter stays as it is. */
export function formatDicomDate(text: string): string {
  // Separators go first, so "1993.08.22" is understood too.
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)/.exec(text.replace(/\D/g, '')) ?? []
  return year ? `${day}/${month}/${year}` : text
}

/** "093801.1" gives "09:38:01". */
export function formatDicomTime(text: string): string {
  // The fraction has to go before the other signs do, or "0938.50" would give 50 seconds instead
  // of "09:38:00".
  const digits = text.split('.')[0]!.replace(/\D/g, '')
  const [, hours, minutes, seconds = '00'] = /^(\d\d)(\d\d)(\d\d)?/.exec(digits) ?? []
  return hours ? `${hours}:${minutes}:${seconds}` : text
}

const SEXES = {
  M: 'dicom.meta.sexo.masculino',
  F: 'dicom.meta.sexo.feminino',
  O: 'dicom.meta.sexo.outro',
} as const

export function formatSex(text: string): string {
  // An unknown code is shown in capitals.
  const code = text.trim().toUpperCase()
  return Object.hasOwn(SEXES, code) ? t(SEXES[code as keyof typeof SEXES]) : code
}

const AGE_UNITS = {
  D: 'dicom.meta.idade.dias',
  W: 'dicom.meta.idade.semanas',
  M: 'dicom.meta.idade.meses',
  Y: 'dicom.meta.idade.anos',
} as const

/** "045Y" gives "45 anos". */
export function formatAge(text: string): string {
  const [, count, unit] = /^(\d{1,3})\s*([DWMY])$/i.exec(text.trim()) ?? []
  return unit ? tn(AGE_UNITS[unit.toUpperCase() as keyof typeof AGE_UNITS], Number(count)) : text.trim()
}

export function formatList(text: string): string {
  return splitMultiValue(text).join(', ')
}

/** The first value; a text that is no number stays as it is. */
export function formatFirstNumber(text: string, decimals?: number, unit?: string): string {
  const number = parseNumber(splitMultiValue(text)[0] ?? text)
  return number === null ? text : withUnit(formatNumber(number, decimals), unit)
}

export function formatSpacing(text: string, unit?: string): string {
  const numbers = splitMultiValue(text).map(parseNumber)
  // One part that is no number leaves the whole text as it was.
  if (!numbers.length || numbers.includes(null)) return text
  return withUnit(numbers.map((number) => formatNumber(number!, 3)).join(' × '), unit)
}

export function withUnit(text: string, unit?: string): string {
  return unit ? `${text} ${unit}` : text
}
