import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { isMoment } from './moments'
import { comeOnce, likenessOf, namesAny, type Trait } from './traits'

/** Where two centres share one count, each has half of its numbers. */
const MOST = 1.5

/**
 * Where numbers begin with 1 at each centre or in each group, both together name a person, such as "PAC 1": the column that tells these,
 * and these names. Null where the numbers alone are enough, since people have one sex, birth or age everywhere or come once at each visit.
 * Cards go by the same rule: see numbered-anew.R and the cases of both.
 */
export async function numberedAnew(people: (string | null)[], traits: Trait[], table: TableData) {
  const known = people.filter((person) => person !== null)
  if (new Set(known).size === known.length || !beginWithOne(known) || comeOnce(table, people)) return null
  const called = (kinds: Parameters<typeof namesAny>[0]) =>
    [...table.columns.keys()].filter((column) => namesAny(kinds, table.columns[column]!))
  for (const column of new Set([...called(['centre']), ...called(['device', 'group'])])) {
    const names = namesWith(column, people, table)
    if (names && (await likenessAcross(names, people, traits, table)) !== 'same') return { column, names }
  }
  // Everybody may get each treatment in turn.
  for (const column of called(['condition', 'task'])) {
    const names = namesWith(column, people, table)
    if (names && (await likenessAcross(names, people, traits, table)) === 'others') return { column, names }
  }
  return null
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

/** Between places one row of each person tells. "others" are told apart by their places. */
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
  return isApart ? likeness : 'same'
}
