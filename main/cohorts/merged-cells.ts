import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { dates, isMoment } from './moments'
import { keptWithin, keyOf, type Trait } from './traits'

const VISIT =
  /^(visit|sess|ses_|ses$|consulta|retorno|moment|time_?point|wave|onda|event|redcap_event|viscode|coleta)/
const MANY = 0.25
const FEW_KINDS = 20
const BY_CHANCE = 0.01

/**
 * Where only each person's first row holds the identifier, as merged cells leave it, the rows below are theirs. Merged cells leave gaps
 * below several people: there visits count on, sex and group stay, and both may be others only where the next identifier stands. All other
 * rows without one are people of their own. Cards do the same: see merged-cells.R.
 */
export async function withMerged(
  texts: (string | null)[],
  traits: Trait[],
  { columns, rows }: TableData,
  own: number,
) {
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
  const found = { texts: merged, below: gaps }
  const others = columns.flatMap((name, column) =>
    column === own ? [] : [{ name, cells: rows.map((row) => row[column] ?? null) }],
  )
  const most = Math.min(FEW_KINDS, texts.length / 2)
  const visits = others.find(({ name, cells }) => VISIT.test(keyOf(name)) && new Set(cells).size <= most)
  if (visits && gaps >= MANY * texts.length) {
    const told = new Set(visits.cells.map((cell, row) => `${merged[row]} ${cell}`))
    if (told.size === texts.length) return found
  }
  // Patients have a record, and the controls beside them none. Where each has one control, only the heading tells these from two visits.
  const groups = traits.filter(({ isGroup }) => isGroup)
  const isTold =
    others.some(({ cells }) => tellsGaps(cells, isGap)) && (groups.length === 0 || gaps > 1.2 * blocks)
  if (isTold || groups.some(({ values }) => tellsGaps(values, isGap))) return apart
  for (const { cells } of others) {
    if (chanceOfOrder(inOrder(cells), isGap) < BY_CHANCE / others.length) return found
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
  return Math.min(below, above) <= 0.1 && Math.max(below, above) >= 0.9
}

/**
 * How probable it is by chance that a column stays or counts on, forth or back, in all rows without an identifier but for a slip in
 * twenty, and not where the identifiers stand.
 */
function chanceOfOrder(places: (number | null)[], isGap: boolean[]): number {
  const steps = places.flatMap((place, row) => {
    const before = places[row - 1] ?? null
    return place === null || before === null ? [] : [{ step: place - before, gap: isGap[row]! }]
  })
  const below = steps.filter(({ gap }) => gap)
  const ways = [(step: number) => step === 0, (step: number) => step >= 0, (step: number) => step <= 0]
  const chances = ways.map((isOn) => {
    const slips = below.filter(({ step }) => !isOn(step)).length
    if (slips > below.length / 20) return 1
    const on = steps.filter(({ step }) => isOn(step)).length
    // Any rows may be the slips, and all others have to be on. Of long tables only logarithms are small enough.
    const choices = below
      .slice(0, slips)
      .reduce((sum, _, i) => sum + Math.log((below.length - i) / (i + 1)), Math.log(ways.length))
    return Math.exp(
      below.slice(slips).reduce((sum, _, i) => sum + Math.log((on - i) / (steps.length - i)), choices),
    )
  })
  return Math.min(...chances)
}

/** Numbers and dates as they are, and a few texts by where they stand first; null for others. */
function inOrder(cells: CohortCell[]): (number | null)[] {
  if (cells.every((cell) => typeof cell !== 'string'))
    return cells.map((cell) => (cell === null ? null : Number(cell)))
  const kinds = [...new Set(cells)].filter((cell) => cell !== null)
  const days = dates(kinds.map(String))
  const isPlaced = !days.includes(null) || kinds.length <= FEW_KINDS
  const places = new Map(kinds.map((kind, i) => [kind, days[i] ?? (isPlaced ? i : null)]))
  return cells.map((cell) => places.get(cell!) ?? null)
}
