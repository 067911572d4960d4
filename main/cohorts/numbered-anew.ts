import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { isHeadingOf, isMoment } from './moments'
import { keptWithin, keyOf, namesAny, type Trait } from './traits'

/** Where two centres share one count, each has half of its numbers. */
const MOST = 2 / 3
const BEYOND_CHANCE = 0.01

/**
 * Where numbers begin with 1 at each centre or in each group, both together name a person, such as "PAC 1": the column that tells these,
 * and these names. Null where the numbers alone are enough, since people have one sex and birth everywhere or come once at each visit.
 * Cards also see it by people who differ in sex, birth or age, below any heading: see numbered-anew.R.
 */
export async function numberedAnew(
  numbers: (string | null)[],
  traits: Trait[],
  { columns, rows }: TableData,
) {
  const known = [...numbers.keys()].filter((row) => numbers[row] !== null)
  if (known.some((row) => !/^\d+$/.test(numbers[row]!))) return null
  const numbersBy = (column: number) => {
    const own = new Map<CohortCell, Set<number>>()
    for (const row of known) {
      const cell = rows[row]![column] ?? null
      own.set(cell, (own.get(cell) ?? new Set()).add(Number(numbers[row])))
    }
    return [...own.values()]
  }
  const countOf = (some: Set<number>[]) => some.reduce((sum, { size }) => sum + size, 0)
  const all = new Set(known.map((row) => Number(numbers[row])))
  if (all.size === known.length || !beginWithOne(all)) return null
  const tellsVisits = (name: string, column: number) => {
    const visits = isHeadingOf('visits', keyOf(name)) ? numbersBy(column) : []
    return visits.length <= known.length / 2 && countOf(visits) === known.length
  }
  if (columns.some(tellsVisits)) return null
  const people = traits.filter(({ isGroup }) => !isGroup)
  if ((await keptWithin(people, numbers)).chance < BEYOND_CHANCE) return null
  for (const [column, name] of columns.entries()) {
    const own = namesAny(['group', 'centre'], name) ? numbersBy(column) : []
    if (countOf(own) <= all.size || !own.every(beginWithOne)) continue
    const groups = rows.map((row) => row[column] ?? null)
    if (isMoment([...new Set(groups)].flatMap((group) => group ?? []).map(String))) continue
    const names = numbers.map((number, row) =>
      number !== null && groups[row] !== null ? `${groups[row]} ${number}` : null,
    )
    return { column, names }
  }
  return null
}

function beginWithOne(numbers: Set<number>): boolean {
  return [...numbers].every((number) => number <= numbers.size / MOST)
}
