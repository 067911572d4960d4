import groupColumns from '../../r-library/lib/data/group-columns.tsv?raw'
import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { isMoment } from './moments'

/** What hardly changes in a person: rows that differ in it are of different people. */
export interface Trait {
  column: number
  values: CohortCell[]
  /** Treatments are groups that everybody may get in turn. */
  isGroup: boolean
}

const CALLED = new Map(
  groupColumns
    .trimEnd()
    .split('\n')
    .map((line) => line.split('\t') as [kind: string, pattern: string])
    .map(([kind, pattern]) => [kind, new RegExp(`^(${pattern})$`)]),
)
const SEX = /(^|_)(sex[oe]?|genero)(_|$)|gender/
const BIRTH = /nasc|nacim|naiss|birth|dob/
const NEARLY_ALL = 0.9
const MOST = 0.8
const HALF = 0.5
const SAMPLED_KEYS = 300
/** At least so many people have one sex in all of their rows, as some are mistyped; fewer have to be as rare by chance. */
const WELL_TYPED = 0.95
const RARE = 0.05

/** A column's name in small letters without accents, its words parted by "_". */
export function keyOf(name: string): string {
  return name
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
}

/** Whether a column is called as those that tell of groups, of conditions that everybody may get in turn, or of centres. */
export function namesAny(kinds: ('group' | 'condition' | 'centre')[], name: string): boolean {
  const key = keyOf(name)
  return kinds.some((kind) => CALLED.get(kind)!.test(key))
}

/** Whether a column is called as what hardly changes in a person. */
export function isTrait(name: string): boolean {
  return SEX.test(keyOf(name)) || BIRTH.test(keyOf(name)) || isGroupName(name)
}

const isGroupName = (name: string) => namesAny(['group', 'condition'], name)

/** Sex, birth and group, unless the groups are moments such as "pré" and "pós". */
export function traitsOf({ columns, rows }: TableData): Trait[] {
  return columns.flatMap((name, column) => {
    if (!isTrait(name)) return []
    const values = rows.map((row) => row[column] ?? null)
    const levels = [...new Set(values)].filter((value) => value !== null)
    const isGroup = isGroupName(name)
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
