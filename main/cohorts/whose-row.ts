import nomes from '../../r-library/lib/data/person-columns.txt?raw'
import withVisit from '../../r-library/lib/data/visits-in-identifiers.tsv?raw'
import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { findMeant, type KnownPeople, knownPeople, type Meant } from './identifiers'
import { withMerged } from './merged-cells'
import { dates, isHeadingOf } from './moments'
import { areApart, numberedAnew } from './numbered-anew'
import { keptWithin, keyOf, namesAny, type Trait, traitsOf } from './traits'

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
  /** A column that is called as people are but names none of these, where the one that does may count something else. */
  doubted: number | null
}

/** A column that may name the people. */
interface Candidate extends Omit<Owners, 'doubted'> {
  /** So many people have rows by it, and so many rows are somebody's. */
  named: number
  filled: number
  /** Most people are written as their folders are, and not as mere numbers or dates. */
  exact: boolean
  /** 2 when it is called as people are, 1 when it also merely counts the rows, or holds initials, which several may share. */
  called: number
  counts: boolean
  /** It holds dates, or is called as visits are and doesn't name everybody as their folders do. */
  tellsWhen: boolean
  /** A column that shows that rows of one identifier are of several people. */
  unlike: number | null
  names: (string | null)[]
}

/** Two columns name different people, and nobody can know which one is right. */
export interface Disagreement {
  columns: [number, number]
  /** Where they differ. */
  rows: number[]
  /** The first has one number for several people, as the second shows. */
  areNumbersShared?: boolean
}

const SUREST = 'participant_id'
const CALLED = nomes.trim().split('\n')
const NEARLY_ALL = 0.9
const HALF = 0.5
/** What stands around a word for people in "Nº do participante" and "patient number". */
const NUMBER_OF =
  /^(n|no|nr|num|numero|number|id|cod|codigo|code)_((d[aeo]|del|of)_)?|_(n|no|nr|num|numero|number|id|cod|codigo|code)$/g
/** Longer texts are written reports, and no people's codes. */
const LONGEST = 128
/** How identifiers hold a visit behind the person. */
const WITH_VISIT = withVisit
  .trimEnd()
  .split('\n')
  .slice(1)
  .map((line) => new RegExp(line.split('\t')[1]!, 'iu'))

/**
 * Of the columns that name people whom the project knows participant_id tells whose the rows are; else one that is written as the folders are,
 * then one that is called as people are, then the one that names more people and rows. Others that are as good have to agree. What is neither
 * written nor called so, such as an order, an age or a date, has to fit (nearly) everybody, and sites, groups and treatments name nobody.
 * Where no column does, numbers in the first one do if they name at least half of the people, and no other column's do: numbers of five digits
 * and more, which are nobody's by chance, or a list with gaps, such as 1, 2, 4. Null when none does. Cards find the rows of files in the same
 * way: see whose-row.R and the cases of both.
 */
export async function findOwners(table: TableData, ids: string[]): Promise<Owners | Disagreement | null> {
  const people = knownPeople(ids)
  const traits = traitsOf(table)
  const found: Candidate[] = []
  // Beside participant_id mere numbers mean nobody, nor do numbers of rows, which programs leave without a name.
  const hasSurest = table.columns.some(isSurest)
  const mayBeNumber = (name: string) => (hasSurest ? isSurest(name) : !namesAny(['row'], name))
  const half: Candidate[] = []
  for (const [column, name] of table.columns.entries()) {
    const one = await candidateIn(table, column, people, traits)
    await pause.ifDue()
    const fits = one && (one.called || one.named >= NEARLY_ALL * ids.length)
    if (one?.exact || (fits && mayBeNumber(name))) found.push(one)
    else if (one && one.named >= HALF * ids.length && mayBeNumber(name) && areApart(one.names, table))
      half.push(one)
  }
  const [list, ...others] = half
  const isFirst = list?.column === table.columns.findIndex(mayBeNumber)
  if (found.length === 0 && list && isFirst && others.length === 0 && mayLack(list)) found.push(list)
  const most = Math.max(...found.map(({ named }) => named))
  const fullest = Math.max(...found.map(({ filled }) => filled))
  const rankOf = (one: Candidate) =>
    [
      one.tellsWhen,
      one.named < HALF * most,
      !isSurest(table.columns[one.column]!),
      !one.exact,
      one.called < 2,
      one.called < 1,
      one.named < NEARLY_ALL * most,
      one.filled < NEARLY_ALL * fullest,
    ]
      .map(Number)
      .join('')
  const best = found.map(rankOf).sort()[0]
  const rivals = found.filter((one) => rankOf(one) === best)
  const [chosen] = rivals
  if (!chosen) return null
  if (chosen.unlike !== null) return sharedNumbers(table, chosen, chosen.unlike)
  const disagreement = disagreementOf(rivals, ({ person }) => person)
  if (disagreement) return disagreement
  const fitsNobody = (column: number) => !found.some((one) => one.column === column && one.named > 0)
  const mayCount =
    (chosen.counts || (!chosen.exact && !chosen.called)) && !isSurest(table.columns[chosen.column]!)
  const doubted = mayCount ? columnsOfPeople(table).find(fitsNobody) : undefined
  return { ...chosen, doubted: doubted ?? null }
}

function isSurest(name: string): boolean {
  return keyOf(name) === SUREST
}

export function isCalledAsPeople(name: string): boolean {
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

/** Two rows of one identifier that are of different people by another column. */
function sharedNumbers({ rows }: TableData, { column, names }: Candidate, by: number): Disagreement {
  const first = new Map<string, number>()
  const told = [...names.keys()].filter((row) => names[row] !== null && (rows[row]![by] ?? null) !== null)
  for (const row of told.toReversed()) first.set(names[row]!, row)
  const other = told.find((row) => rows[row]![by] !== rows[first.get(names[row]!)!]![by])!
  return { columns: [column, by], rows: [first.get(names[other]!)!, other], areNumbersShared: true }
}

/** The columns that are called as those that name people; but of two values one called "paciente" tells who is one. */
export function columnsOfPeople({ columns, rows }: TableData): number[] {
  const valuesIn = (column: number) => new Set(rows.flatMap((row) => row[column] ?? [])).size
  const called = [...columns.keys()].filter((column) => isCalledAsPeople(columns[column]!))
  return called.filter((column) => rows.length < 5 || valuesIn(column) !== 2)
}

/** Null for a column that names nobody. */
async function candidateIn(
  table: TableData,
  column: number,
  people: KnownPeople,
  allTraits: Trait[],
): Promise<Candidate | null> {
  const name = table.columns[column]!
  const isCalled = isCalledAsPeople(name)
  // Files of the controls may lie in a folder of their own.
  if (!isCalled && namesAny(['centre', 'group', 'condition'], name)) return null
  const cells = table.rows.map((row) => row[column] ?? null)
  const identifiers = cells.map(identifierIn)
  if (countOf(identifiers) < HALF * countOf(cells)) return null
  const traits = allTraits.filter((trait) => trait.column !== column)
  const { texts, below } = await withMerged(identifiers, traits, table)
  await pause.ifDue()
  const alone = await bestReading(texts, people)
  const peopleOf = ({ meant }: typeof alone) => new Set(meant.person.values()).size
  const fits = (read: typeof alone) => peopleOf(read) >= NEARLY_ALL * people.ids.length
  const places = fits(alone) ? [] : await numberedAnew(texts, traits, table)
  let read = alone
  for (const { names } of places) {
    const together = await bestReading(names, people)
    if (!fits(together)) continue
    read = together
    break
  }
  const { names, visits, meant } = read
  const named = peopleOf(read)
  const shared = read === alone ? places.find(({ areAlike }) => !areAlike) : undefined
  if (named === 0 && !(isCalled && (shared || meant.alike.length > 0))) return null
  await pause.ifDue()
  const unlike = shared?.column ?? (await keptWithin(traits, names)).unlike
  // Scores, cages and sites are nobody.
  if (unlike !== null && !isCalled) return null
  const person = Int32Array.from(names, (text) => (text === null ? -1 : (meant.person.get(text) ?? -1)))
  const counts = countsRows(cells)
  const tellsDays = !isCalled && areDates(identifiers)
  const exact = (named === 0 || meant.exact >= HALF * named) && !tellsDays
  return {
    column,
    person,
    visit: visits,
    alike: meant.alike,
    below,
    named,
    filled: person.filter((one) => one >= 0).length,
    exact,
    called: isCalled ? (counts || namesAny(['name'], name) ? 1 : 2) : 0,
    counts,
    tellsWhen: tellsDays || (!isCalled && isHeadingOf('visits', keyOf(name)) && !(exact && fits(read))),
    unlike,
    names,
  }
}

function countOf(cells: unknown[]): number {
  return cells.filter((cell) => cell !== null).length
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
  const forms = texts.every((text) => /^\d+$/.test(text)) ? [] : WITH_VISIT
  const ways = forms.map((form) => texts.map((text) => form.exec(text)))
  // "Q6K7_antes" and "Q7GM_depois" are parted alike.
  for (const parts of ways.sort((a, b) => countOf(b) - countOf(a))) {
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

/** Whether all people are known by numbers of five digits and more, or the numbers only grow, and leave some out: 1, 2, 4 or 3, 4, 5. */
function mayLack({ names, person }: Candidate): boolean {
  const numbers = [...new Set(names)].filter((name) => name !== null).map(Number)
  const areLong = names.every((name, row) => person[row]! < 0 || /^\d{5,}$/.test(name!))
  const grow = numbers.every((number, i) => i === 0 || number > numbers[i - 1]!)
  return areLong || (grow && numbers.at(-1)! > numbers.length)
}
