import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { dates, isHeadingOf, isMoment, placesInTime } from './moments'
import { atMost, keptWithin, keyOf, type Trait } from './traits'

const FEW_KINDS = 20
const NEARLY_ALL = 0.9

/**
 * Where only each person's first row holds the identifier, as merged cells leave it, the rows below are theirs. Merged cells leave gaps
 * below several people: there visits count on, sex and group stay, and both may be others only where the next identifier stands. All other
 * rows without one are people of their own. Cards do the same: see merged-cells.R.
 */
export async function withMerged(texts: (string | null)[], traits: Trait[], { columns, rows }: TableData) {
  const apart = { texts, below: 0 }
  const isGap = texts.map((text) => text === null)
  const gaps = isGap.filter(Boolean).length
  const blocks = isGap.filter((gap, row) => gap && !isGap[row - 1]).length
  // The gap is one of the different values.
  if (blocks < 2 || isGap[0] || new Set(texts).size <= texts.length - gaps) return apart
  let last: string | null = null
  const merged = texts.map((text) => {
    last = text ?? last
    return last
  })
  if ((await keptWithin(traits, merged)).differs) return apart
  const cellsOf = columns.map((_, column) => rows.map((row) => row[column] ?? null))
  const isVisit = columns.map((name) => isHeadingOf('visits', keyOf(name)))
  // Patients have a record, and the controls beside them none. Where no column is called as groups are, any other one may tell them apart.
  const groups = traits.flatMap(({ isGroup, values }) => (isGroup ? [values] : []))
  const telling = groups.length > 0 ? groups : cellsOf.filter((_, column) => !isVisit[column])
  if (telling.some((cells) => tellsGaps(cells, isGap))) return apart
  for (const [column, cells] of cellsOf.entries()) {
    // What is called as visits are needs less proof.
    const least = isVisit[column] && gaps >= texts.length / 4 ? 0.4 : 0.01 / columns.length
    if (chanceOfOrder(inOrder(cells), isGap) < least) return { texts: merged, below: gaps }
    await pause.ifDue()
  }
  return apart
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

/**
 * How probable it is by chance that a column stays or counts on, forth or back, in nearly all rows without an identifier, where it does
 * so as often as in those with one.
 */
function chanceOfOrder(places: (number | null)[], isGap: boolean[]): number {
  const stepsTo = (gap: boolean) =>
    places.flatMap((place, row) => {
      const before = places[row - 1] ?? null
      return isGap[row] !== gap || place === null || before === null ? [] : [place - before]
    })
  const [below, above] = [stepsTo(true), stepsTo(false)]
  const chances = [1, -1].map((way) => {
    const countOn = (steps: number[]) => steps.filter((step) => way * step >= 0).length
    const on = countOn(below)
    if (on < NEARLY_ALL * below.length) return 1
    return 2 * (1 - atMost(on - 1, below.length, (countOn(above) + 1) / (above.length + 2)))
  })
  return Math.min(1, ...chances)
}

/** Numbers and dates as they are, and a few texts by when they were, or else by where they stand first; null for others. */
function inOrder(cells: CohortCell[]): (number | null)[] {
  if (cells.every((cell) => typeof cell !== 'string'))
    return cells.map((cell) => (cell === null ? null : Number(cell)))
  const kinds = [...new Set(cells)].filter((cell) => cell !== null)
  const texts = kinds.map(String)
  const order = kinds.length > FEW_KINDS ? dates(texts) : (placesInTime(texts) ?? [...kinds.keys()])
  const places = new Map(kinds.map((kind, i) => [kind, order[i]!]))
  return cells.map((cell) => places.get(cell!) ?? null)
}
