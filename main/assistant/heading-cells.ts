import {
  hasUsualName,
  identifiesPeople,
  isCapitalized,
  isUnknown,
  lettersOf,
  speaksOfPeople,
} from '../privacy'

export const SEX = /^([fm]|fem\p{L}*|masc\p{L}*|(fe)?male|mujer|hombre|[男女])$/iu
const NUMBER = /^[+-]?[\d.,\s]*\d[\d.,\s]*(e[+-]?\d+|%)?$/i

/** What tells of one person or day, in a text or alone. */
const OWN = [
  /\S+@\S+|\p{L}+\^\p{L}+/u,
  // Dates, with the month in letters too, and times.
  /(?<!\d)\d{1,2}([/.-])\d{1,2}\1(19|20)?\d\d(?!\d)|(19|20)\d\d([/.-])\d{1,2}\4\d{1,2}(?!\d)/,
  /\d{1,2}[\s.-]*(de\s+)?\p{L}{3,}\.?[\s.-]*(de\s+)?(19|20)\d\d(?!\d)|\d-\p{L}{3,}-\d\d|\p{L}{3,}\s\d{1,2},\s*(19|20)\d\d/u,
  /(\d+\s*[年月日]\s*)+/u,
  /^\d{1,2}:\d\d(:\d\d)?/,
  // Telephones, documents and records, but not genes and samples as "rs1800497" and "GSM1234567".
  /(?<!\b(rs|cg|ENS\p{Lu}+|GS[EM]|[DES]RR|[NX][MR]_))(?<!\d)\d{7,}|\d{3}[\s.-]+\d{3}[\s.-]*\d+|\d{3}-\d\d-\d{4}/u,
  // "Ôàìèëèÿ", what Russian, Greek or Japanese look like where their encoding isn't known: somebody else may read them.
  /[\x80-\xffŒœŠšŽžŸƒˆ˜€‚„…†‡‰‹›‘’“”•–—™]{3,}/,
]

/** "HC-3580" and "HC0048213", but not "PIB 2019". */
export const RECORD = /^\p{Lu}{1,5}([\s.:#nº°-]+(?!(19|20)\d\d$)\d{4,}|\d{5,})$/u

export function isDoubtful(cell: string): boolean {
  return OWN.some((pattern) => pattern.test(cell))
}

/** Whether a cell answers who or when, and asks nothing. */
export function isValue(cell: string): boolean {
  const [label = '', value = ''] = cell.split(/[:=：]|\s(?=\d{5,}$)/).map((part) => part.trim())
  // "Subject: J. Whitcombe", but not "Mother: EPDS".
  const isNamed = speaksOfPeople(label) && isUnknown(value) && lettersOf(value).some(isCapitalized)
  // "Paciente: Maria", "Prontuário 48213" and "Sexo: F", but not "Sintomas (choice=Febre)".
  const isAnswer =
    value !== '' && (identifiesPeople(label) || isNamed || SEX.test(value) || hasUsualName(value))
  return isAnswer || NUMBER.test(cell) || isOwn(cell)
}

/** Whether a cell is nothing but a day, an address or a number of somebody's. */
export function isOwn(cell: string): boolean {
  const rest = OWN.reduce((text, pattern) => text.replace(pattern, ''), cell)
  return rest !== cell && !/\p{Ll}{2}|\p{Lu}{6}/u.test(rest)
}

export function isNumber(text: string): boolean {
  return NUMBER.test(text)
}

export function hasDigit(text: string): boolean {
  return /\d/.test(text)
}

/** "Aa 0" of "Visit 12", and "Aa" of "O'Hara" and "McCoy". */
export function patternOf(text: string): string {
  return text
    .replace(/(?<!\p{L})(O['’]|Ma?c)(?=\p{Lu}\p{Ll})/gu, '')
    .replace(/\p{Lu}+/gu, 'A')
    .replace(/\p{Ll}+/gu, 'a')
    .replace(/\d+/g, '0')
}
