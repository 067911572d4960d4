// Names of masks tell one moment in many ways. Cohorts and cards read the same words, but there they stand alone in a column.

import words from '../../r-library/lib/data/moment-words.tsv?raw'

const ROWS = words
  .split('\n')
  .map((line) => line.split('\t') as [kind: string, value: string, pattern: string])
const SECONDS_OF_A_MONTH = '2629800'
const MONTH = ROWS.find(([, value]) => value === SECONDS_OF_A_MONTH)![2]
const MONTHS = new RegExp(
  `(?<![\\p{L}\\d])(\\d+)[- ]?(?:${MONTH})(?![\\p{L}\\d])|(?<!\\p{L})(?:${MONTH})[- ]?(\\d+)`,
  'gu',
)
/** A "final" mask may be the last version. */
const END = '5'
const PHASES = ROWS.filter(([kind, value]) => kind === 'phase' && value !== END).map(([, , pattern]) => ({
  pattern: new RegExp(`(?<!\\p{L})(?:${pattern})\\p{L}*(?!\\d)`, 'gu'),
  word: /\p{L}+/u.exec(pattern)![0],
}))
const MOMENT = new RegExp(`(?<= )(?:m\\d+|${PHASES.map(({ word }) => word).join('|')})(?= )`, 'g')
const DAY = /(?<!\d)((?:19|20)\d\d)([-_.]?)(\d\d)\2(\d\d)(?!\d)/g

/** "2024-01-31" is "20240131". */
export function withDays(text: string): string {
  return text.replace(DAY, '$1$3$4')
}

/** The text in small letters, where one moment is one word: "12m", "M12" and "12 meses" are, and "basal", "baseline" and "0m". */
export function withMoments(text: string): string {
  const months = withDays(text.toLowerCase())
    .replace(MONTHS, (_, before, behind) => ` m${Number(before ?? behind)} `)
    .replaceAll(' m0 ', ' basal ')
  return PHASES.reduce((text, { pattern, word }) => text.replace(pattern, ` ${word} `), months)
}

/** The month or phase that a text tells. */
export function momentIn(text: string): string | undefined {
  return withMoments(text).match(MOMENT)?.join(' ')
}
