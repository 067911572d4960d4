import nomes from '../../r-library/lib/data/person-columns.txt?raw'
import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { findMeant, type KnownPeople, knownPeople, type Meant } from './identifiers'
import { withMerged } from './merged-cells'
import { dates } from './moments'
import { chanceOfVisits, keptWithin, keyOf, type Trait, traitsOf } from './traits'

/** Whose each row of a table is, by one of its columns. */
export interface Owners {
  column: number
  /** For each row the place of its person among those who are known; -1 for nobody of them. */
  person: Int32Array
  /** What the identifiers themselves say of each row's visit: "1" in "sub-01_ses-1". */
  visit: (string | null)[] | null
  alike: Meant['alike']
  /** So many rows without an identifier are of the person above them, as merged cells leave it. */
  below: number
  /** A column that is called as people are but names none of these, where the one that does may only count the rows. */
  doubted: number | null
}

/** A column that may name the people. */
interface Candidate extends Omit<Owners, 'doubted'> {
  /** So many people have rows by it. */
  named: number
  /** So many rows hold an identifier. */
  filled: number
  repeats: boolean
  /** Rows with one identifier agree in sex, birth and group, and differ in the visit, far beyond chance. */
  proven: boolean
  /** Most people are written as their folders are, and not as mere numbers. */
  exact: boolean
  /** Each row's number is the one after that of the row before. */
  counts: boolean
  dated: boolean
}

/** Two columns name different people, and nobody can know which one is right. */
export interface Disagreement {
  columns: [number, number]
  /** Where they differ. */
  rows: number[]
}

const SUREST = 'participant_id'
const CALLED = nomes.trim().split('\n')
const NEARLY_ALL = 0.9
const MOST = 0.75
const HALF = 0.5
const FAR_BEYOND_CHANCE = 0.01
/** What stands around a word for people in "Nº do participante" and "patient number". */
const NUMBER_OF =
  /^(n|no|nr|num|numero|number|id|cod|codigo|code)_((d[aeo]|del|of)_)?|_(n|no|nr|num|numero|number|id|cod|codigo|code)$/g
/** Longer texts are written reports, and no people's codes. */
const LONGEST = 128
/** As people call the numbers of rows, and as programs leave them without a name. */
const NUMBERS_OF_ROWS = /^(coluna_\d+|unnamed.*|linha|row|index|[ií]ndice)$/i
/** How identifiers hold a visit: "sub-01_ses-1", "P01 12/03/2024", "P01a" and "P01 visita 2", "01-2", "P017_MR_d0129". */
const WITH_VISIT = [
  /^(.*?sub-[a-z0-9]+)_ses-([a-z0-9]+)/i,
  /^(.+?)[-_ ./]+((?:19|20)\d{6}|\d{4}-\d\d-\d\d|\d\d[-./]\d\d[-./]\d{4})$/,
  /^(.*\d)[-_ ./]*(\p{L}+[-_ .]*\d*)$/u,
  /^(.+)[-_ ./]+([^-_ ./]+)$/,
  /^(.+)[-_ ./]+\p{L}+[-_ ./]+([^-_ ./]+)$/u,
]

/**
 * The people are known, and the column that names them is the one whose values fit most of them, whatever it is called. Null when
 * none does. Cards find the rows of files in the same way: see whose-row.R and the cases of both.
 */
export async function findOwners(table: TableData, ids: string[]): Promise<Owners | Disagreement | null> {
  const people = knownPeople(ids)
  const traits = traitsOf(table)
  const hasSurest = table.columns.some(isSurest)
  const found: Candidate[] = []
  for (let column = 0; column < table.columns.length; column++) {
    const candidate = await candidateIn(table, column, people, traits)
    const isChance = candidate?.counts && hasSurest && !isSurest(table.columns[column]!)
    if (candidate && !isChance) found.push(candidate)
    await pause.ifDue()
  }
  if (found.length === 0) return null
  const chosen = choose(table.columns, found)
  if ('rows' in chosen) return chosen
  const fitsNobody = (column: number) => !found.some((one) => one.column === column && one.named > 0)
  const mayCount = chosen.counts && !isSurest(table.columns[chosen.column]!)
  const doubted = mayCount ? columnsOfPeople(table).find(fitsNobody) : undefined
  return { ...chosen, doubted: doubted ?? null }
}

/**
 * Dates name exams, and give way to any column of people, and mere numbers to what is written as the folders are. Of columns that name
 * about as many people, a number of each exam gives way to one of people who have several, a count of the rows to one that is called as
 * people are or names them several times, whatever isn't called so to what is, such as the order of the scans, then what only some rows
 * hold, such as somebody's brother. Those that are left have to agree.
 */
function choose(columns: string[], candidates: Candidate[]): Candidate | Disagreement {
  const undated = candidates.filter(({ dated }) => !dated)
  const all = undated.length > 0 ? undated : candidates
  const mostOf = (some: Candidate[], what: 'named' | 'filled') => Math.max(...some.map((one) => one[what]))
  const most = mostOf(all, 'named')
  const fitting = all.filter(({ named }) => named >= HALF * most)
  const surest = fitting.find(({ column }) => isSurest(columns[column]!))
  if (surest) return surest
  const fullest = mostOf(fitting, 'filled')
  const exact = fitting.filter(
    (one) => one.exact && !one.counts && one.named > MOST * most && one.filled >= NEARLY_ALL * fullest,
  )
  const found = exact.length > 0 ? exact : fitting
  let rivals = found.filter(({ named }) => named >= NEARLY_ALL * mostOf(found, 'named'))
  const prefer = (test: (one: Candidate) => boolean) => {
    if (rivals.some(test)) rivals = rivals.filter(test)
  }
  prefer(({ proven }) => proven)
  const isCalled = ({ column }: Candidate) => isCalledAsPeople(columns[column]!)
  if (rivals.some((one) => !one.counts && (one.repeats || isCalled(one)))) prefer(({ counts }) => !counts)
  prefer(isCalled)
  const sure = rivals.filter(({ repeats, proven }) => proven || !repeats)
  const filled = mostOf(sure, 'filled')
  prefer((one) => one.filled >= NEARLY_ALL * filled)
  return disagreementOf(rivals, ({ person }) => person) ?? rivals[0]!
}

function isSurest(name: string): boolean {
  return keyOf(name) === SUREST
}

function isCalledAsPeople(name: string): boolean {
  const key = keyOf(name)
  return CALLED.includes(key) || CALLED.includes(key.replace(NUMBER_OF, ''))
}

/** Where others tell something else of rows than the first does; null when all agree. They give -1 for rows of which they tell nothing. */
export function disagreementOf<T extends { column: number }>(
  [first, ...others]: T[],
  toldBy: (one: T) => Int32Array,
): Disagreement | null {
  for (const other of others) {
    const [a, b] = [toldBy(first!), toldBy(other)]
    const rows = [...a.keys()].filter((row) => a[row]! >= 0 && b[row]! >= 0 && a[row] !== b[row])
    if (rows.length > 0) return { columns: [first!.column, other.column], rows }
  }
  return null
}

/** The columns that are called as those that name people, the surest name first. */
export function calledColumns(columns: string[]): number[] {
  const keys = columns.map(keyOf)
  return CALLED.flatMap((name) => (keys.includes(name) ? [keys.indexOf(name)] : []))
}

/** The same, but of two values a column called "paciente" tells who is one. */
export function columnsOfPeople({ columns, rows }: TableData): number[] {
  const valuesIn = (column: number) => new Set(rows.flatMap((row) => row[column] ?? [])).size
  return calledColumns(columns).filter((column) => rows.length < 5 || valuesIn(column) !== 2)
}

/** Null for a column that names nobody, or that fits people as ages, scores and sites may. */
async function candidateIn(
  table: TableData,
  column: number,
  people: KnownPeople,
  allTraits: Trait[],
): Promise<Candidate | null> {
  const name = table.columns[column]!
  const cells = table.rows.map((row) => row[column] ?? null)
  const identifiers = cells.map(identifierIn)
  if (countOf(identifiers) < HALF * countOf(cells)) return null
  if (NUMBERS_OF_ROWS.test(name) && identifiers.every((text) => text === null || /^\d+$/.test(text)))
    return null
  const traits = allTraits.filter((trait) => trait.column !== column)
  const { texts, below } = await withMerged(identifiers, traits, table)
  await pause.ifDue()
  const { names, visits, meant } = await bestReading(texts, people)
  const named = new Set(meant.person.values()).size
  const isCalled = calledColumns([name]).length > 0
  if (named === 0 && !(isCalled && meant.alike.length > 0)) return null

  const distinct = new Set(names).size
  const fitting = Math.max(named / people.ids.length, isCalled ? named / distinct : 0)
  const isExact = named === 0 || meant.exact >= HALF * named
  // Ages, scores and dates fit a few people by chance.
  const dated = areDates(identifiers)
  const areNumbers = cells.every((cell) => typeof cell !== 'string')
  if (fitting < HALF && ((areNumbers && !isExact) || dated)) return null
  const filled = countOf(names)
  const repeats = distinct < NEARLY_ALL * filled
  await pause.ifDue()
  const kept = await keptWithin(repeats ? traits : [], names)
  if (kept.differs) return null
  const proven = repeats && kept.chance * chanceOfVisits(table, names) < FAR_BEYOND_CHANCE
  // Codes of sites and visits, such as S1 and V2, fit many.
  if (!isExact && fitting < NEARLY_ALL && repeats && !proven && !isCalled) return null
  await pause.ifDue()
  const person = Int32Array.from(names, (text) => (text === null ? -1 : (meant.person.get(text) ?? -1)))
  const counts = countsRows(cells)
  const found = { column, person, visit: visits, alike: meant.alike, below, named, filled, repeats, proven }
  return { ...found, exact: isExact, counts, dated }
}

function countOf(cells: CohortCell[]): number {
  return cells.reduce<number>((sum, cell) => (cell === null ? sum : sum + 1), 0)
}

/** As text; null for what is no identifier, such as 1.5 and a whole report. */
function identifierIn(cell: CohortCell): string | null {
  if (typeof cell === 'number') return Number.isInteger(cell) && cell >= 0 ? String(cell) : null
  return cell && cell.length <= LONGEST ? cell.trim() || null : null
}

function areDates(identifiers: (string | null)[]): boolean {
  return !dates([...new Set(identifiers)].filter((text) => text !== null)).includes(null)
}

/** The identifiers as they are, or without the visits that they hold, whichever fits more people. */
async function bestReading(identifiers: (string | null)[], people: KnownPeople) {
  const texts = [...new Set(identifiers)].filter((text) => text !== null)
  let names = texts
  let visits: (string | null)[] | null = null
  let meant = await findMeant(texts, people)
  for (const form of texts.every((text) => /^\d+$/.test(text)) ? [] : WITH_VISIT) {
    const parts = texts.map((text) => form.exec(text))
    const left = texts.map((text, i) => parts[i]?.[1] ?? text)
    const some = new Set(left)
    if (some.size === texts.length && meant.person.size > 0) continue
    const read = await findMeant(some, people)
    if (read.person.size > meant.person.size) {
      names = left
      visits = parts.map((part) => part?.[2] ?? null)
      meant = read
    }
  }
  const places = new Map<string | null, number>(texts.map((text, i) => [text, i]))
  const inRows = (told: (string | null)[]) => identifiers.map((text) => told[places.get(text)!] ?? null)
  return { names: inRows(names), visits: visits && inRows(visits), meant }
}

function countsRows(cells: CohortCell[]): boolean {
  const numbers = cells.filter((cell) => cell !== null).map(Number)
  return numbers.every((number, i) => Number.isInteger(number) && number === numbers[0]! + i)
}
