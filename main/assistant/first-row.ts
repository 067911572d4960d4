import { holdsDay, isDay, isOurs, isYear, mayNamePeople } from '../privacy'

const NUMBER = /^[+-]?[.,]*\d[\d.,]*([eE][+-]?\d+)?$/
const MAIL = /^\S+@\S+$/

export interface Column {
  heading: string
  /** The one to the left that has a heading. */
  before?: Column
  below: string[]
}

/**
 * Whether a table's first line holds no headings: it holds a number, a day or an address, or stands above texts alone and holds names or what
 * stands again below.
 */
export function isRow(columns: Column[]): boolean {
  const areTexts = !columns.some(isAboveNumbers)
  const areNames = mayNamePeople(columns.map(({ heading }) => heading))
  return holdsValue(columns) || (areTexts && (areNames || columns.some(isRepeated)))
}

/** Numbers are headings as several years, or where they count on from 0 or 1 and a word of ours stands above nothing but numbers. */
function holdsValue(columns: Column[]): boolean {
  const daily = areDaily(columns)
  const values = columns
    .map(({ heading }) => heading)
    .filter((text) => isNumber(text) || (isDay(text) && !daily) || MAIL.test(text))
  const areYears = values.length > 1 && values.every(isYear)
  const first = Number(values[0])
  const countOn = first <= 1 && values.every((value, i) => Number(value) === first + i)
  const isTable = columns.some((column) => isOurs(column.heading) && isAboveNumbers(column))
  return values.length > 0 && !areYears && !(countOn && isTable)
}

/** "F" above "M" and "F", and "sub-01" above "sub-02". What somebody chose of several stands below its own name, and nothing else does. */
function isRepeated({ heading, below }: Column): boolean {
  const likeness = (text: string) => text.replace(/\d+/g, '0')
  const alike = below.filter((value) => likeness(value) === likeness(heading))
  return alike.length > 0 && below.some((value) => value !== heading)
}

/** Days are headings where three of them stand above nothing but numbers. */
export function areDaily(columns: Column[]): boolean {
  return columns.filter((column) => holdsDay(column.heading) && isAboveNumbers(column)).length > 2
}

export function isAboveNumbers({ heading, below }: Column): boolean {
  return heading !== '' && below.length > 0 && below.every(isNumber)
}

export function isNumber(text: string): boolean {
  return NUMBER.test(text)
}
