import { holdsDay, isDay } from './days'
import { asksWho, saysWhose } from './headings'
import { accountsIn, hasUsualName, shareOfNames } from './usual-names'

/** Stands in a table for each text that stays here. */
export const HELD_BACK = '…'

const NUMBER = /^[+-]?(\d+([.,]\d*)?|[.,]\d+)([eE][+-]?\d+)?$/
/** Telephones and records are longer. */
const SHORTER = 10_000
const MANY_DIGITS = /(\d\D*){7}/
const CODE = /^(\p{L}|(?=.*[\d#/%<>+])(?!.*(\d{5}|\p{L}{4}))[^@]+)$/u
/**
 * What of a column's cells leaves this machine. Nothing does below a heading that asks who somebody is. Of long numbers only the first two
 * digits do, and of days only how they are written. A text leaves if it is a short code, or if several people share it, as they do in a
 * third of the column's cells; but not if it holds a day, seven digits or a name, and none does where a third of them hold usual names.
 * Each of `people` is a column that says whose the cells are.
 */
export function tellerOf(heading: string, cells: string[], people: unknown[][]): (cell: string) => string {
  if (asksWho(heading)) return () => HELD_BACK
  const texts = cells.filter((cell) => !NUMBER.test(cell) && !isDay(cell))
  const different = new Set(texts)
  const areNames =
    shareOfNames(different, (text) => hasUsualName(text) || accountsIn(text).length > 0) >= 1 / 3
  // Two may be "case" and "control".
  const areWhose = saysWhose(heading) && different.size !== 2
  const shared = sharedCells(cells, people)
  // Two may live in one house.
  const areKinds = !areWhose && texts.filter((text) => shared.has(text)).length * 3 > texts.length
  const mayLeave = (text: string) =>
    !areNames &&
    (isCode(text) || (areKinds && shared.has(text) && !namesWithin(text))) &&
    !MANY_DIGITS.test(text) &&
    !holdsDay(text) &&
    !hasUsualName(text)
  const leaving = new Set([...different].filter(mayLeave))
  return (cell) => {
    if (NUMBER.test(cell)) return shortened(cell)
    if (isDay(cell)) return cell.replace(/\d/g, '#')
    return leaving.has(cell) ? cell : HELD_BACK
  }
}

/** Whether a capital stands behind a small word, as in "ligar para Yorrana", but not in "High School". */
function namesWithin(text: string): boolean {
  const smallWord = text.search(/(?<!\p{L})\p{Ll}/u)
  return smallWord >= 0 && /\s\p{Lu}[\p{Ll}.]/u.test(text.slice(smallWord))
}

/** A letter, a measure or a short code: "F", "57,1 kg", "#N/D", "sub-03_ses-1". */
export function isCode(text: string): boolean {
  return CODE.test(text)
}

/** "81988771234" as "82000000000". */
function shortened(number: string): string {
  const value = Number(number.replace(',', '.'))
  return Math.abs(value) < SHORTER ? number : String(Number(value.toPrecision(2)))
}

/** Those that more than one of each kind of people have. */
function sharedCells(cells: string[], people: unknown[][]): Set<string> {
  const persons = people.filter((whose) => new Set(whose).size > 2)
  const ofSeveral = [[...cells.keys()], ...persons].map((whose) => {
    const last = new Map(cells.map((cell, i) => [cell, whose[i]]))
    return new Set(cells.filter((cell, i) => whose[i] !== last.get(cell)))
  })
  return new Set(cells.filter((cell) => ofSeveral.every((shared) => shared.has(cell))))
}

/** Whether a column lists people by name. */
export function namesPeople(heading: string, cells: string[]): boolean {
  return asksWho(heading) && cells.filter((cell) => hasUsualName(cell)).length * 2 > cells.length
}
