const MONTH_FIRST_OR_LAST = String.raw`\d{1,2}([/.-])\d{1,2}\1(?:19|20)?\d\d`
const YEAR_FIRST = String.raw`(?:19|20)\d\d([/.-])\d\d?\2\d\d?`
const MONTH_NAMED = String.raw`\d{1,2}[ -]\p{L}{3}[ -](?:19|20)?\d\d`
const CHINESE = String.raw`\d{1,4}\s?[年月日]`

const WRITTEN = `(?:${MONTH_FIRST_OR_LAST}|${YEAR_FIRST}|${MONTH_NAMED})(?!\\d)`
/** "3/4/51", "1951-04-03", "3 Apr 1951" and "1951年4月3日", wherever they stand in a text. */
const DAY = new RegExp(`(?<!\\d)(?:${WRITTEN}|${CHINESE})`, 'gu')

export function isYear(text: string): boolean {
  return /^(18|19|20)\d\d$/.test(text)
}

export function holdsDay(text: string): boolean {
  return text.search(DAY) >= 0
}

/** Whether a text is a day and nothing else but a time. */
export function isDay(text: string): boolean {
  return holdsDay(text) && /^[\s\d:.,TZ+-]*$/.test(text.replace(DAY, ''))
}
