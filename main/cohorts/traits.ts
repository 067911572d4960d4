import groupColumns from '../../r-library/lib/data/group-columns.tsv?raw'
import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { isHeadingOf, isMoment } from './moments'

/** What hardly changes in a person: rows that differ in it are of different people. */
export interface Trait {
  column: number
  values: CohortCell[]
  /** Treatments are groups that everybody may get in turn. */
  isGroup: boolean
}

/** What may stand around the word that tells what a column holds: "Código do centro" and "site_id". */
const MARK = '(id|ids|cod|codigo|code|codes|n|no|num|numero|number|nr|nome|name|nombre|label|rotulo)'
const calledBy = (words: string) =>
  new RegExp(`^(${MARK}_)?((do|da|de|del|of)_)?(${words})(_${MARK})?(_\\d+)?$`)
const CALLED = new Map(
  groupColumns
    .trimEnd()
    .split('\n')
    .map((line) => line.split('\t') as [kind: string, pattern: string])
    .map(([kind, pattern]) => [kind, calledBy(pattern)]),
)
type Kind = 'group' | 'condition' | 'task' | 'centre' | 'device' | 'sex' | 'birth' | 'age' | 'row' | 'name'
const NEARLY_ALL = 0.9
const MOST = 0.8
const HALF = 0.5
const SAMPLED_KEYS = 300
/** At least so many people have one sex in all of their rows, as some are mistyped; fewer have to be as rare by chance. */
const WELL_TYPED = 0.95
const RARE = 0.05
const BEYOND_CHANCE = 0.01
/** The same of a normal distribution. */
const ONE_IN_HUNDRED = -2.326

/** A column's name in small letters without accents, its words parted by "_". */
export function keyOf(name: string): string {
  return name
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
}

/** Whether a column is called as those that tell of one of these. */
export function namesAny(kinds: readonly Kind[], name: string): boolean {
  const key = keyOf(name)
  return kinds.some((kind) => CALLED.get(kind)!.test(key))
}

/** Whether a column is called as what hardly changes in a person. */
export function isTrait(name: string): boolean {
  return namesAny(['sex', 'birth', 'group', 'condition'], name)
}

/** Sex, birth and group, unless the groups are moments such as "pré" and "pós". */
export function traitsOf({ columns, rows }: TableData): Trait[] {
  return columns.flatMap((name, column) => {
    if (!isTrait(name)) return []
    const values = rows.map((row) => row[column] ?? null)
    const levels = [...new Set(values)].filter((value) => value !== null)
    const isGroup = namesAny(['group', 'condition'], name)
    const moments = isGroup && isMoment(levels.map(String))
    return levels.length > 1 && !moments ? [{ column, values, isGroup }] : []
  })
}

/**
 * How well rows with one key agree in these traits. They are no single people's where one column is `unlike` within many keys, unless
 * everybody has one group after the other. `chance` is how probable so much agreement is among rows that fall together at random.
 */
export async function keptWithin(traits: Trait[], keys: (string | number | null)[]) {
  let unlike: number | null = null
  let chance = 1
  for (const { column, values, isGroup } of traits) {
    const { several, same, alike } = agreement(values, keys)
    await pause.ifDue()
    if (several === 0) continue
    const kept = (same / several - alike) / (1 - alike)
    const isInTurn = isGroup && same / several < alike / 2
    // A diagnosis may change with the years; two of three twins have one sex.
    if (kept < (isGroup ? HALF : MOST) && !isInTurn && atMost(same, several, WELL_TYPED) < RARE)
      unlike ??= column
    chance *= 1 - atMost(same - 1, several, alike)
  }
  return { unlike, chance }
}

/**
 * Whether the rows of each key are of several people, who differ in sex or birth, or whose ages go up and down as anybody's do; or of one, in whom
 * these stay as they hardly would by chance.
 */
export async function likenessOf(table: TableData, traits: Trait[], keys: (string | null)[]) {
  const people = traits.filter(({ isGroup }) => !isGroup)
  const { unlike, chance } = await keptWithin(people, keys)
  const changes = changesOfAge(table, keys)
  if (unlike !== null || changes.some(areOfAnybody)) return 'others'
  return chance < BEYOND_CHANCE || changes.some(areOfOne) ? 'same' : 'unknown'
}

/** For each column of ages how far the last one of each key is from the first, in standard deviations of all. */
function changesOfAge({ columns, rows }: TableData, keys: (string | null)[]): number[][] {
  return columns.flatMap((name, column) => {
    if (!namesAny(['age'], name)) return []
    const ages = rows.map((row) => row[column]).filter((age) => typeof age === 'number')
    const mean = ages.reduce((sum, age) => sum + age, 0) / ages.length
    const spread = Math.sqrt(ages.reduce((sum, age) => sum + (age - mean) ** 2, 0) / (ages.length - 1))
    const first = new Map<string, number>()
    const changes = new Map<string, number>()
    for (const [row, key] of keys.entries()) {
      const age = rows[row]![column]
      if (key === null || typeof age !== 'number') continue
      if (first.has(key)) changes.set(key, (age - first.get(key)!) / spread)
      else first.set(key, age)
    }
    return [[...changes.values()]]
  })
}

function areOfAnybody(changes: number[]): boolean {
  const some = changes.filter((change) => change !== 0)
  const older = some.filter((change) => change > 0).length / some.length
  return some.length > 7 && Math.abs(older - 0.5) < 0.3 && sumOfSquares(changes) > changes.length
}

/** Half the sum of squares is distributed as chi-squared: here by its cube root, which is nearly normal. Two people may be of one age. */
function areOfOne(changes: number[]): boolean {
  const scale = 2 / (9 * changes.length)
  const root = Math.cbrt(sumOfSquares(changes) / 2 / changes.length)
  return changes.length > 2 && (root - 1 + scale) / Math.sqrt(scale) < ONE_IN_HUNDRED
}

const sumOfSquares = (values: number[]) => values.reduce((sum, value) => sum + value ** 2, 0)

/** Whether each key has one row at each visit. */
export function comeOnce({ columns, rows }: TableData, keys: (string | null)[]): boolean {
  const known = [...keys.keys()].filter((row) => keys[row] !== null)
  return columns.some((name, column) => {
    if (!isHeadingOf('visits', keyOf(name))) return false
    const visits = known.map((row) => rows[row]![column] ?? null)
    const both = new Set(known.map((row, i) => JSON.stringify([keys[row], visits[i]])))
    return new Set(visits).size <= known.length / 2 && both.size === known.length
  })
}

/** Of the keys that several rows have, in how many nearly all rows are the same; and how often any two rows are. */
function agreement(values: CohortCell[], keys: (string | number | null)[]) {
  const groups = new Map<string | number, { first: CohortCell; later: number; same: number }>()
  const counts = new Map<CohortCell, number>()
  let known = 0
  values.forEach((value, i) => {
    const key = keys[i] ?? null
    if (value === null || key === null) return
    known++
    counts.set(value, (counts.get(value) ?? 0) + 1)
    const group = groups.get(key)
    if (!group) groups.set(key, { first: value, later: 0, same: 0 })
    else {
      group.later++
      if (group.first === value) group.same++
    }
  })
  const several = [...groups.values()].filter(({ later }) => later > 0)
  const same = several.filter((group) => group.same >= NEARLY_ALL * group.later).length
  const alike = [...counts.values()].reduce((sum, count) => sum + (count / known) ** 2, 0)
  return { several: several.length, same, alike: Math.min(alike, 1 - Number.EPSILON) }
}

/** How probable it is by chance that some column tells the rows of each key apart, as visits do. Of many keys the first ones tell. */
export function chanceOfVisits({ columns, rows }: TableData, keys: (string | null)[]): number {
  const some = new Set([...new Set(keys)].filter((key) => key !== null).slice(0, SAMPLED_KEYS))
  const sample = [...keys.keys()].filter((row) => some.has(keys[row]!))
  const keysOfSample = sample.map((row) => keys[row]!)
  const chances = columns.map((_, column) =>
    chanceOfApart(
      sample.map((row) => rows[row]![column] ?? null),
      keysOfSample,
    ),
  )
  return Math.min(1, columns.length * Math.min(...chances))
}

/** How probable it is by chance that no two rows of a key have the same value; 1 where two have. */
function chanceOfApart(values: CohortCell[], keys: (string | number | null)[]): number {
  const counts = new Map<CohortCell, number>()
  const groups = new Map<string | number, Set<CohortCell>>()
  let told = 0
  let pairs = 0
  for (const [row, value] of values.entries()) {
    const key = keys[row] ?? null
    if (value === null || key === null) continue
    const group = groups.get(key) ?? new Set()
    if (group.has(value)) return 1
    pairs += group.size
    groups.set(key, group.add(value))
    counts.set(value, (counts.get(value) ?? 0) + 1)
    told++
  }
  // Any two rows: a measure of which each row has its own value tells no keys apart.
  const alike = [...counts.values()].reduce((sum, count) => sum + count * (count - 1), 0)
  return alike > 0 ? Math.exp((-pairs * alike) / (told * (told - 1))) : 1
}

/** How probable at most so many successes are among n. */
export function atMost(count: number, n: number, probability: number): number {
  let sum = 0
  let ways = 0
  for (let k = 0; k <= count; k++) {
    sum += Math.exp(ways + k * Math.log(probability) + (n - k) * Math.log1p(-probability))
    ways += Math.log((n - k) / (k + 1))
  }
  return Math.min(sum, 1)
}
