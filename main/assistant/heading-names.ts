import {
  canBeName,
  canBeNamesake,
  explainedAmong,
  hasUsualName,
  isCapitalized,
  isNameAlone,
  isOrdinary,
  isUnknown,
  mayNameSomebody,
  mayNameTest,
  readsLikeName,
} from '../privacy'
import { isNumber, patternOf } from './heading-cells'

export interface Column {
  heading: string
  /** What other headings don't have: "ksmith" of "score_ksmith" beside "score_mjones". */
  own: string
  /** What stands below it, without what is missing. */
  values: string[]
}

/** Columns called after somebody, and those that are people's by the company that they keep. */
export function peopleAmong(columns: Column[]): Column[] {
  const explained = explainedAmong(columns.map(({ heading }) => heading))
  const written = writtenAsNames(columns)
  const found = columns.filter(
    (column) => says(column, mayNameSomebody) || isNameAlone(column.heading) || written.includes(column),
  )
  const sure = found.filter(({ heading }) => !explained.includes(heading) && !SCALE.test(heading))
  // "Simon" is no test beside "Maria".
  const named = sure.length
    ? found.filter((column) => sure.includes(column) || hasUsualName(column.heading))
    : []
  // The names of rows stand apart from the numbers beside them.
  const strange = sure.length ? columns : columns.filter(({ heading }) => !explained.includes(heading))
  const numeric = strange.filter(({ values }) => values.every(isNumber))
  const others = strange.filter((column) => !numeric.includes(column))
  const company = [numeric, others].map(companyIn).filter((some) => standTogether(some, columns))
  return [...named, ...company.flat()]
}

/** The same and who stands beside them: "Beck" beside "Souza", and names that no list has. */
export function everybodyAmong(columns: Column[], people: Column[]): Column[] {
  const named = new Set([...people, ...strangersAmong(columns, people)])
  return [...named, ...namesakesOf(named, columns), ...loneAmong(columns)]
}

/** "EVA basal" isn't Eva's. */
const SCALE = /(?<!\p{L})(EVA|SARA)(?!\p{L})/u

/** "Price" and "Page", where most headings begin with a small letter. */
function writtenAsNames(columns: Column[]): Column[] {
  // "MoCA" is written so in any case.
  const words = columns.filter(({ heading }) => /^\p{L}\p{Ll}*(?!\p{L})/u.test(heading))
  const small = words.filter(({ heading }) => /^\p{Ll}/u.test(heading))
  const names = words.filter(
    ({ heading }) => isCapitalized(heading) && canBeName(heading) && !mayNameTest(heading),
  )
  return names.length > 1 && small.length * 2 >= words.length ? names : []
}

/** "JPR" beside "Inga", and then "Rose" beside both. */
function companyIn(columns: Column[]): Column[] {
  const isStranger = (column: Column) => says(column, isUnknown) || says(column, mayNameSomebody)
  const strangers = columns.filter(isStranger)
  return strangers.length
    ? columns.filter((column) => strangers.includes(column) || says(column, canBeName))
    : []
}

/**
 * Whether some columns are people's, their unusual names and initials included: half of all, which hold the same. Of many words
 * in a row some are taken for names, or else they are codes of species.
 */
function standTogether(some: Column[], all: Column[]): boolean {
  const headings = some.map(({ heading }) => heading)
  const areNames = some.filter((column) => says(column, mayNameSomebody)).length * 4 >= some.length
  const areInitials = some.length > 1 && headings.every((heading) => /^\p{Lu}{2,3}$/u.test(heading))
  const isHalf = some.length > 0 && some.length * 2 >= all.filter(({ heading }) => heading).length
  return isHalf && (areNames || areInitials) && areAlike(some)
}

/**
 * Unknown words that are written as names, above numbers: no more than there are usual names beside them, or one alone where most
 * words have no capital. Of more the table may count species.
 */
function strangersAmong(columns: Column[], people: Column[]): Column[] {
  const words = columns.filter(
    (column) => /^\p{L}+$/u.test(column.heading) && !people.includes(column) && !mayNameTest(column.heading),
  )
  const capitalized = words.filter(({ heading }) => isCapitalized(heading))
  // "QoL" abbreviates.
  const strangers = capitalized.filter(
    ({ heading, values }) => isUnknown(heading) && !/\p{Ll}\p{Lu}/u.test(heading) && values.every(isNumber),
  )
  const small = words.filter(({ heading }) => !/^\p{Lu}/u.test(heading))
  const isAlone = strangers.length === 1 && small.length * 2 > words.length - 1
  const named = people.filter(({ heading }) => hasUsualName(heading))
  return isAlone || strangers.length <= named.length ? strangers : []
}

/** Unknown words that may be names among known ones, as "Lachmann" beside "Alter". Where half are unknown the table may count species. */
function loneAmong(columns: Column[]): Column[] {
  const explained = explainedAmong(columns.map(({ heading }) => heading))
  const unknown = columns.filter(
    ({ heading }) => /^\p{Lu}\p{Ll}+$/u.test(heading) && isUnknown(heading) && !explained.includes(heading),
  )
  const areFew = unknown.length * 2 < columns.length
  return areFew ? unknown.filter(({ heading }) => readsLikeName(heading)) : []
}

/**
 * Columns headed and filled as people's are: "Beck" beside "Souza" is somebody, but not beside "idade" and "Hamilton". Of many words
 * in a row some are taken for names.
 */
function namesakesOf(people: Set<Column>, columns: Column[]): Column[] {
  const frames = new Map(columns.map((column) => [column, frameOf(column)]))
  // Among names alone, "Raven" is no test.
  const areMost = 3 * people.size > 2 * columns.length
  // "Idade" stays one's age, but "wert_knoblauch" beside "wert_weber" is somebody's, and so is "Hiver" where all others are.
  const areNearlyAll = (columns.length - 1 - people.size) * 3 <= people.size
  const strange = columns.filter(
    (column) =>
      people.has(column) ||
      column.own ||
      (areNearlyAll && column !== columns[0]) ||
      !isOrdinary(column.heading),
  )
  const others = strange.filter((column) => !people.has(column))
  return others.filter((column) => {
    const written = strange.filter((one) => one !== column && frames.get(one) === frames.get(column))
    const beside = written.filter((one) => people.has(one))
    if (beside.length * 4 < written.length) return false
    const alike = beside.filter((one) => areAlike([one, column])).length
    // Beside two, whatever a column is called names one more.
    const isWritten = /^\p{Lu}|[ _]/u.test(column.heading) || isUnknown(column.heading)
    const isCrowded = alike > 1 && !mayNameTest(column.heading) && isWritten
    // The first column mostly numbers the rows.
    const isAmongThem = areMost && column !== columns[0] && beside.length > 0
    return isCrowded || isAmongThem || (alike > 0 && says(column, canBeNamesake))
  })
}

/** "score_a" of "score_ksmith", "A. Aa" of "H. Prado", and "Aa" of "O'Hara" and "McCoy". */
function frameOf({ heading, own }: Column): string {
  return own
    ? own
        .split(' ')
        .reduce((text, word) => text.replace(word, patternOf), heading)
        .replace(/\d+/g, '0')
    : patternOf(heading)
}

/** Whether columns hold some of the same texts, or numbers of about one size. */
function areAlike(columns: Column[]): boolean {
  const filled = columns.map(({ values }) => values).filter((values) => values.length)
  const numbers = filled.map((values) => values.map((value) => Number(value.replace(',', '.'))))
  if (numbers.flat().some(Number.isNaN)) {
    return filled.every((values) => values.some((value) => filled[0]!.includes(value)))
  }
  const middles = numbers.map((own) => own.sort((a, b) => a - b)[own.length >> 1]!)
  const [least, most] = [Math.min(...middles), Math.max(...middles)]
  return most <= 3 * least || numbers.every((own) => own[0]! <= least && own.at(-1)! >= most)
}

function says({ heading, own }: Column, what: (text: string) => boolean): boolean {
  return what(heading) || what(own)
}
