const MONTH_FIRST_OR_LAST = String.raw`\d{1,2}([/.-])\d{1,2}\1(?:19|20)?\d\d`
const YEAR_FIRST = String.raw`(?:19|20)\d\d([/.-])\d\d?\2\d\d?`
/** As months begin in six languages. */
const MONTH =
  '(?:jan|ene|gen|feb|fev|fév|mar|mär|apr|abr|avr|may|mai|mag|jun|jui|giu|jul|lug|aug|ago|aoû|sep|set|oct|okt|out|ott|nov|dec|dez|dic|déc)'
const MONTH_NAMED = String.raw`\d{1,2}\P{L}{1,2}(?:de )?${MONTH}\p{L}*\P{L}{1,2}(?:de )?(?:19|20)?\d\d`
const CHINESE = String.raw`\d{1,4}\s?[年月日]`

const WRITTEN = `(?:${MONTH_FIRST_OR_LAST}|${YEAR_FIRST}|${MONTH_NAMED})(?!\\d)`
/** "3/4/51", "1951-04-03", "3 Apr 1951", "3 de abril de 1951" and "1951年4月3日", wherever they stand in a text. */
const DAY = new RegExp(`(?<!\\d)(?:${WRITTEN}|${CHINESE})`, 'giu')

export function isYear(text: string): boolean {
  return /^(18\d\d|19\d\d|20[0-4]\d)$/.test(text)
}

export function holdsDay(text: string): boolean {
  return text.search(DAY) >= 0
}

/** Whether a text is a day and nothing else but a time. */
export function isDay(text: string): boolean {
  return holdsDay(text) && /^[\s\d:.,TZ+-]*$/.test(text.replace(DAY, ''))
}
