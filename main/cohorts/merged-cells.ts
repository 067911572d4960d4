import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { dates, isHeadingOf, isMoment, labelsOf } from './moments'
import { atMost, chanceOfVisits, keptWithin, keyOf, type Trait } from './traits'

const NEARLY_ALL = 0.9
const FAR_BEYOND_CHANCE = 0.01
/** As many dates show whether a column holds any. */
const SOME = 5

/**
 * Where only each person's first row holds the identifier, as merged cells leave it, the rows below are theirs if that makes people of
 * them: each has a visit once, or beyond chance sex and group stay, other values differ, or dates go on. All other rows without one are
 * people of their own. Cards go by the same rule, and name those that they doubt: see merged-cells.R.
 */
export async function withMerged(texts: (string | null)[], traits: Trait[], table: TableData) {
  const apart = { texts, below: 0 }
  const isGap = texts.map((text) => text === null)
  const gaps = isGap.filter(Boolean).length
  const blocks = isGap.filter((gap, row) => gap && !isGap[row - 1]).length
  // The gap is one of the different values. One block of gaps is of people without an identifier.
  if (blocks < 2 || isGap[0] || new Set(texts).size <= texts.length - gaps) return apart
  let last: string | null = null
  const merged = texts.map((text) => {
    last = text ?? last
    return last
  })
  const { unlike, chance } = await keptWithin(traits, merged)
  const columns = table.columns.map((name, column) => ({
    isVisit: isHeadingOf('visits', keyOf(name)) || isHeadingOf('times', keyOf(name)),
    cells: table.rows.map((row) => row[column] ?? null),
  }))
  if (unlike !== null || columns.some(({ isVisit, cells }) => !isVisit && tellsGaps(cells, isGap)))
    return apart
  const isPerson =
    columns.some(({ isVisit, cells }) => isVisit && standOnce(labelsOf(cells), merged)) ||
    chance * chanceOfVisits(table, merged) < FAR_BEYOND_CHANCE ||
    columns.some(({ cells }) => chanceOfDates(cells, isGap) < FAR_BEYOND_CHANCE / columns.length)
  return isPerson ? { texts: merged, below: gaps } : apart
}

/** Whether one of two values stands in the rows with an identifier, and the other one in those without, but they aren't "pré" and "pós". */
function tellsGaps(cells: CohortCell[], isGap: boolean[]): boolean {
  const kinds = [...new Set(cells)].filter((cell) => cell !== null)
  if (kinds.length !== 2 || isMoment(kinds.map(String))) return false
  const shareOf = (gap: boolean) => {
    const told = cells.filter((cell, row) => cell !== null && isGap[row] === gap)
    return told.filter((cell) => cell === kinds[0]).length / told.length
  }
  const [below, above] = [shareOf(true), shareOf(false)]
  return Math.min(below, above) <= 1 - NEARLY_ALL && Math.max(below, above) >= NEARLY_ALL
}

/** Whether each person has each visit once, and there are no more visits than somebody has rows. */
function standOnce(visits: CohortCell[], people: (string | null)[]): boolean {
  const rows = new Map<string | null, Set<CohortCell>>()
  for (const [row, person] of people.entries()) {
    const own = rows.get(person) ?? new Set()
    if (own.has(visits[row]!)) return false
    rows.set(person, own.add(visits[row]!))
  }
  const most = [...rows.values()].reduce((largest, { size }) => Math.max(largest, size), 0)
  return new Set(visits).size <= most
}

/** How probable it is by chance that dates go on in so many rows without an identifier, where they do so as often as in those with one. */
function chanceOfDates(cells: CohortCell[], isGap: boolean[]): number {
  const texts = cells.filter((cell) => typeof cell === 'string')
  if (texts.length === 0 || dates(texts.slice(0, SOME)).includes(null)) return 1
  const kinds = [...new Set(texts)]
  const read = dates(kinds)
  const places = new Map<CohortCell, number | null>(kinds.map((text, i) => [text, read[i]!]))
  const stepsTo = (gap: boolean) =>
    cells.flatMap((cell, row) => {
      const [date, before] = [places.get(cell) ?? null, places.get(cells[row - 1] ?? null) ?? null]
      return isGap[row] !== gap || date === null || before === null ? [] : [date >= before]
    })
  const [below, above] = [stepsTo(true), stepsTo(false)]
  const countOf = (steps: boolean[]) => steps.filter(Boolean).length
  return 1 - atMost(countOf(below) - 1, below.length, (countOf(above) + 1) / (above.length + 2))
}
