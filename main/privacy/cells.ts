import { asksWho, saysWhose, tellsNumbers } from './headings'
import { hasUsualName, isMadeOfNames, shareOfNames } from './usual-names'

/** Stands in a table for each text that stays here. */
export const HELD_BACK = '…'

const NUMBER = /^[+-]?[.,]*\d[\d.,]*([eE][+-]?\d+)?$/
const DAY = /^(?:(\d{4})([/.-])\d{1,2}\2\d{1,2}|\d{1,2}([/.-])\d{1,2}\3(\d{4}|\d\d))([T ]+[\d:.]+Z?)?$/
/** A letter, a measure, or a short code: "F", "57,1 kg", "#N/D", "sub-03_ses-1", but not "né le 3/4/51". */
const CODE = /^(\p{L}|(?=.*[\d#/%<>+])(?!(\D*\d){7})(?!.*(\d{5}|\p{L}{4}| \d+[/.-]\d+[/.-]))[^@]+)$/u

/**
 * The texts of a column that stay on this machine. One leaves only if several people share it and it holds no usual name. Numbers, days
 * and short codes leave, too. But where births, telephones, addresses or records stand, no day leaves, nor what has five digits; where
 * names stand, or whose a row is, only short codes do; and nothing leaves below a heading that asks who somebody is. Each of `people` is
 * a column that says whose the cells are.
 */
export function cellsThatStay(heading: string, cells: string[], people: unknown[][]): Set<string> {
  const all = new Set(cells)
  if (asksWho(heading)) return all
  const areTelling = tellsNumbers(heading) || areBirthdays(cells) || areLongNumbers(cells)
  // Two may be "case" and "control".
  const areWhose = (saysWhose(heading) && all.size !== 2) || shareOfNames(all, isAccount) >= 1 / 3
  if (!areTelling && !areWhose && cells.every((cell) => NUMBER.test(cell))) return new Set()

  const persons = people.filter((whose) => new Set(whose).size > 2)
  const ofSeveral = [[...cells.keys()], ...persons].map((whose) => {
    const last = new Map(cells.map((cell, i) => [cell, whose[i]]))
    return new Set(cells.filter((cell, i) => whose[i] !== last.get(cell)))
  })
  const isShared = (cell: string) => ofSeveral.every((shared) => shared.has(cell))
  // Two may live in one house.
  const areKinds = !areWhose && cells.filter(isShared).length * 3 > cells.length
  const mayLeave = (cell: string) =>
    (CODE.test(cell) || DAY.test(cell) || (areKinds && isShared(cell))) &&
    !(areTelling && (DAY.test(cell) || /(\d\D*){5}/.test(cell))) &&
    !hasUsualName(cell)
  return new Set([...all].filter((cell) => !mayLeave(cell)))
}

/** Days more than fifteen years apart: no study lasts as long. */
function areBirthdays(cells: string[]): boolean {
  const years = cells.flatMap((cell) => {
    const [, first, , , last] = DAY.exec(cell) ?? []
    // Knows which century "51" is of.
    return first || last ? new Date(`1/1/${first ?? last}`).getFullYear() : []
  })
  return Math.max(...years) - Math.min(...years) > 15
}

/** Telephones and records: most are whole numbers of six digits or more. */
function areLongNumbers(cells: string[]): boolean {
  return cells.filter((cell) => /^\+?\d{6,}$/.test(cell)).length * 2 > cells.length
}

/** Accounts, too: "asouza", "asouza_lima". Shorter words are made of names by chance. */
function isAccount(text: string): boolean {
  const words = /^[a-z_.]+$/.test(text) ? text.match(/[a-z]{6,40}/g) : null
  return hasUsualName(text) || (words?.some(isMadeOfNames) ?? false)
}

/** Whether a column lists people by name. */
export function namesPeople(heading: string, cells: string[]): boolean {
  return asksWho(heading) && cells.filter(hasUsualName).length * 2 > cells.length
}
