import { holdsDay, isDay, isYear } from './days'
import { asksWho, saysWhose } from './headings'
import { isOurs, mayNamePeople } from './rare-names'
import { hasUsualName } from './usual-names'

/** Stands in a table for each text that stays here. */
export const HELD_BACK = '…'

const NUMBER = /^[+-]?(\d+([.,]\d*)?|[.,]\d+)([eE][+-]?\d+)?$/
/** Two may live in one house. */
const SEVERAL = 3
/** Those of a record, "HC-50792", or of a telephone. */
const MANY_DIGITS = /\d{5}|(\d\D*){7}/
/** "39.639-7", but neither "0.125-4" nor "1.000-4.999". */
const CHECKED_NUMBER = /[1-9]\d{0,2}\.\d{3}-[\dX](?![\d.,])/
/** "Yorrana coughed" */
const SENTENCE = /^(\p{Lu}\p{Ll}+) \p{Ll}/u
/** A letter, a sign, a measure or a short code: "F", "+", "57,1 kg", "#N/D", "sub-03_ses-1". */
const CODE = /^(\p{L}|[^\p{L}\d]+|(?=.*[\d#/%<>+])(?!.*\p{L}{4})[^@]+)$/u

/**
 * What of a column's cells leaves this machine; those that are missing are empty. Each of `people` is a column that says whose the cells are.
 * - Nothing does below a heading that asks who somebody is.
 * - Of a number above 1,000 only the first two digits do, unless all of them are years, and of a day only how it is written.
 * - A text does if it is a short code, if our own texts use its words, or if three people share it, as they do in a third of the cells.
 * - But none does that holds a day, five digits in a row, seven in all, a number with a check digit or a usual name, nor any where a third of
 *   them hold usual names, nor "Yorrana coughed" where no column says whose the rows are: they may all be hers.
 */
export function tellerOf(heading: string, cells: string[], people: unknown[][]): (cell: string) => string {
  if (asksWho(heading)) return () => HELD_BACK
  const areYears = cells.filter((cell) => NUMBER.test(cell)).every(isYear)
  const texts = cells.filter((cell) => cell && !NUMBER.test(cell) && !isDay(cell))
  const different = new Set(texts)
  const shared = sharedOf(cells, people)
  // One text in all rows may be whose they are.
  const mayBeKinds = !saysWhose(heading) && different.size > 1
  const areKinds = mayBeKinds && texts.filter((text) => shared.has(text)).length * 3 > texts.length
  const mayLeave = (text: string) =>
    (CODE.test(text) || isOurs(text) || (areKinds && shared.has(text))) &&
    !MANY_DIGITS.test(text) &&
    !holdsCheckedNumber(text) &&
    !holdsDay(text) &&
    !(people.length === 0 && isAboutSomebody(text)) &&
    !hasUsualName(text)
  const leaving = new Set(mayNamePeople([...different]) ? [] : [...different].filter(mayLeave))
  return (cell) => {
    if (NUMBER.test(cell)) return areYears ? cell : shortened(cell)
    if (isDay(cell)) return cell.replace(/\d/g, '#')
    return leaving.has(cell) ? cell : HELD_BACK
  }
}

/** Whether a text holds a number with thousands and a check digit, as records have. */
export function holdsCheckedNumber(text: string): boolean {
  return CHECKED_NUMBER.test(text)
}

function isAboutSomebody(text: string): boolean {
  const first = SENTENCE.exec(text)?.[1]
  return first !== undefined && !isOurs(first)
}

/** "81988771234" as "82000000000". */
function shortened(number: string): string {
  const value = Number(number.replace(',', '.'))
  return Math.abs(value) < 1000 ? number : String(Number(value.toPrecision(2)))
}

/** Those that several people have, whichever column says whose they are. */
function sharedOf(cells: string[], people: unknown[][]): Set<string> {
  const ownersIn = (whose: unknown[]) => {
    const owners = new Map<string, Set<unknown>>()
    for (const [i, cell] of cells.entries()) owners.set(cell, (owners.get(cell) ?? new Set()).add(whose[i]))
    return owners
  }
  const persons = people.filter((whose) => new Set(whose).size >= SEVERAL)
  const all = [[...cells.keys()], ...persons].map(ownersIn)
  return new Set(cells.filter((cell) => all.every((owners) => owners.get(cell)!.size >= SEVERAL)))
}

/** Whether a column lists people by name. */
export function namesPeople(heading: string, cells: string[]): boolean {
  return asksWho(heading) && cells.filter((cell) => hasUsualName(cell)).length * 2 > cells.length
}
