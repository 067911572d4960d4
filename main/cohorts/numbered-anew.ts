import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { isMoment } from './moments'
import { comeOnce, likenessOf, namesAny, type Trait } from './traits'

/** Where two centres share one count, each has half of its numbers. */
const MOST = 1.5

/** A column that names people together with their numbers, and these names, such as "PAC 1". */
interface Place {
  column: number
  names: (string | null)[]
  /** People of one number are as alike as one person, or as patients and the controls chosen for them. */
  areAlike: boolean
}

/**
 * Where numbers begin with 1 at each centre or in each group, both together name a person: the columns that may tell these, the surest first.
 * None where the numbers alone are enough, since people have one sex, birth or age everywhere or come once at each visit. Cards go by the
 * same rule: see numbered-anew.R and the cases of both.
 */
export async function numberedAnew(
  texts: (string | null)[],
  traits: Trait[],
  table: TableData,
): Promise<Place[]> {
  // Notes may stand below the people.
  const people = texts.map((text) => (text && /\d/.test(text) ? text : null))
  const known = people.filter((person) => person !== null)
  if (!beginWithOne(known) || areApart(people, table)) return []
  const found: Place[] = []
  for (const kinds of [['centre'], ['device', 'group'], ['condition', 'task']] as const) {
    for (const [column, name] of table.columns.entries()) {
      const names = namesAny(kinds, name) && namesWith(column, people, table)
      if (!names) continue
      const likeness = await likenessAcross(names, people, traits, table)
      // People went to several centres, and everybody may get each treatment in turn.
      const isPlace = likeness === 'others' || (kinds[0] !== 'condition' && likeness === 'unknown')
      const areAlike = likeness === 'same' && kinds[0] === 'device'
      if (isPlace || areAlike) found.push({ column, names, areAlike })
    }
  }
  // First those with which each row, or each at one visit, is of a person of its own.
  const rankOf = ({ names, areAlike }: Place) => (areAlike ? 2 : 0) + (areApart(names, table) ? 0 : 1)
  return found.sort((a, b) => rankOf(a) - rankOf(b))
}

/** Whether each has one row, or one at each visit. */
export function areApart(people: (string | null)[], table: TableData): boolean {
  const known = people.filter((person) => person !== null)
  return new Set(known).size === known.length || comeOnce(table, people)
}

function beginWithOne(people: string[]): boolean {
  const numbers = people.map((person) => Number(person.replace(/\D/g, '') || Number.NaN))
  return numbers.every((number) => number <= MOST * new Set(people).size)
}

/** The people with their places; null where no number comes back, or not all places begin with 1, and where they are "pré" and "pós". */
function namesWith(column: number, people: (string | null)[], { rows }: TableData) {
  const own = new Map<CohortCell, string[]>()
  for (const [row, person] of people.entries()) {
    const place = rows[row]![column] ?? null
    if (person !== null && !own.get(place)?.push(person)) own.set(place, [person])
  }
  const places = [...own.values()]
  const count = places.reduce((sum, some) => sum + new Set(some).size, 0)
  if (count === new Set(places.flat()).size || !places.every(beginWithOne)) return null
  if (isMoment([...own.keys()].flatMap((place) => place ?? []).map(String))) return null
  return people.map((person, row) => {
    const place = rows[row]![column] ?? null
    return person === null || place === null ? null : `${place} ${person}`
  })
}

/** Between places one row of each person tells. Null where the places don't tell the others apart. */
async function likenessAcross(
  names: (string | null)[],
  people: (string | null)[],
  traits: Trait[],
  table: TableData,
) {
  const seen = new Set<string | null>()
  const first = people.map((person, row) => (seen.size < seen.add(names[row]!).size ? person : null))
  const likeness = await likenessOf(table, traits, first)
  const isApart = likeness !== 'others' || (await likenessOf(table, traits, names)) !== 'others'
  return isApart ? likeness : null
}
