import { areNames, asksWho, namesAmong } from './columns'
import { explainedAmong } from './explained'
import {
  asksForPeople,
  describesVariables,
  speaksOfKinds,
  speaksOfPeople,
  speaksOfPlaces,
  speaksOfThings,
} from './headings'
import { noPlacesAmong } from './places'
import { canBeName, hasUsualName, isOrdinary, isUnknown, lettersOf, mayNameSomebody } from './possible-names'
import { isRemark, SAINT, speaksOfSomebody } from './remarks'
import { isHeadingWord, isName, mayBeName, readsLikeName } from './single-words'

/** Stands in a table's first lines for each cell that stays here. */
export const HELD_BACK = '…'

/** Different values in which names are looked for. */
const MAX_LOOKED_AT = 500

/**
 * The cells of a column that had better stay here. What surely tells of people is found later, and then nothing leaves. `first` are
 * those that stand in the table's first lines, and `people` says of each cell whose it is.
 */
export function cellsThatStay(
  column: { nome: string; tipo?: unknown; faixa?: unknown; niveis?: string[] },
  names: string[],
  linhas: number | null,
  cells: string[],
  first: string[] = [],
  people: unknown[] = [...cells.keys()],
): Set<string> {
  const { nome, tipo, niveis } = column
  const all = new Set(cells)
  const none = new Set<string>()
  const values = [...all].slice(0, MAX_LOOKED_AT)
  // Below "nome" also animals and codes of patients stay.
  if (asksWho(column, names, linhas)) return tellWho(values) ? none : all
  if (tipo === 'numero' || tipo === 'logico') return none
  if (areRemarks(nome, values)) return all

  const shared = sharedTexts(cells, people)
  const own = values.filter((value) => !shared.has(value))
  if (speaksOfKinds(nome)) return new Set(own.filter(tellsOfSomebody))
  const remarks = own.filter(isRemark)
  if (speaksOfPlaces(nome)) {
    const others = [...noPlacesAmong(values), ...remarks]
    return new Set(values.filter((value) => others.includes(value)))
  }

  const areOfPeople = speaksOfPeople(nome)
  const areOfThings = speaksOfThings(nome) || describesVariables(nome, names)
  const ordinary = values.filter(isNobody)
  // Where more than a third may tell of somebody, the others may, too.
  const areMany = (some: string[]) => some.length * 3 > values.length
  // Among names "Castilla" is one, too.
  const amongNames = (some: string[]) => (some.length > ordinary.length ? all : without(ordinary, all))
  const named = namesAmong(values, areOfPeople)
  if (areMany(named)) {
    // By the levels, or by the first lines where there are too many.
    const areFound = !areOfThings && areSurelyNames(named, ordinary) && (niveis || areNames(first))
    return areFound ? none : amongNames(named)
  }
  if (areAllNames(values, areOfThings)) return all
  const codes = values.filter(isMadeOfNames)
  if (areMany(codes)) return amongNames(codes)
  const namesakes = namesakesAmong(nome, values)
  const telling = tellingAmong(nome, values, namesakes)
  if (areMany(telling) || (areOfPeople && telling.length > 0)) return amongNames(telling)
  const rare = areOfThings ? [] : rareTexts(cells, shared, namesakes)
  return new Set([...telling, ...remarks, ...without(ordinary, rare)])
}

function without(some: string[], texts: Iterable<string>): Set<string> {
  return new Set([...texts].filter((text) => !some.includes(text)))
}

/** Days, addresses and long numbers. */
const SOMEBODYS = /(?<![\d.,])\d{5}|@|(?<!\d)\d{1,4}([/.-])\d{1,2}\1\d{2,4}(?!\d)/

/** Whether what stands below "nome" tells who people are: "Ana Prado", but neither "Rex" nor "P01". */
function tellWho(values: string[]): boolean {
  return areNames(values, true) || values.some((value) => SOMEBODYS.test(value))
}

const REMARKS =
  /(?<!\p{L})(obs(?!\p{L})|observa|[ck]om+ent|remar[kq]|bemerk|anmerk|notiz|anota|not[ae]s?(?!\p{L}))/iu

/** Whether people write below a heading what they like, as below "notas", or whole lines, as below "id|dose|obs". */
function areRemarks(heading: string, values: string[]): boolean {
  const isLine = (text: string) => text.includes('|')
  // A "nota" may be "A" or "B".
  const areWords = values.some((value) => /\p{L}{3}/u.test(value))
  return (areWords && REMARKS.test(heading)) || (isLine(heading) && values.some(isLine))
}

/** What is said of several people, as "dor" is: a category, and no remark. */
function sharedTexts(cells: string[], people: unknown[]): Set<string> {
  const whose = new Map(cells.map((cell, n) => [cell, people[n]]))
  return new Set(cells.filter((cell, n) => people[n] !== whose.get(cell)))
}

/** "Control" beside "Avena" is nobody, whatever "Avena" is. */
function isNobody(text: string): boolean {
  return isOrdinary(text) && !speaksOfSomebody(text)
}

/** Two words may be of any kind, as "Castaño" and "Rubio" are, but "Ana Prado" is somebody. */
function areSurelyNames(named: string[], ordinary: string[]): boolean {
  return named.length > ordinary.length && (named.length > 2 || named.some((name) => /\s/.test(name)))
}

/** "Hope" beside "Callum" is somebody. */
function areAllNames(values: string[], areOfThings: boolean): boolean {
  const isNoWord = areOfThings ? hasUsualName : isUnknown
  return values.some(isNoWord) && values.every((value) => mayNameSomebody(value) || canBeName(value))
}

/** "Baker" and "Frost", but neither "Day 0" nor "Green" beside "Red" or below "colour". Below "rater" all of them are somebody. */
function namesakesAmong(heading: string, values: string[]): string[] {
  const written = values.filter((value) => /^\p{Lu}(\p{Ll}|\p{Lu}{3})/u.test(value) && canBeName(value))
  if (asksForPeople(heading)) return written
  const explained = explainedAmong([heading, ...values])
  return written.filter((value) => !/[\d_]/.test(value) && !explained.includes(value))
}

/** Whether nothing but codes and unknown names stands beside namesakes: "Mason" beside "A" and "B", or "Trethewey" and "other". */
function standAlone(namesakes: string[], values: string[]): boolean {
  const isStrange = (value: string) => isUnknown(value) && lettersOf(value).every(readsLikeName)
  return values.every(
    (value) => namesakes.includes(value) || !/\p{L}{3}/u.test(value) || isStrange(value) || OTHER.test(value),
  )
}

const OTHER = /^(others?|outr[ao]s?|otr[ao]s?|andere|autres?)$/iu

/** What may tell of somebody: "JPR" does below "rater", and may be anything elsewhere. */
function tellingAmong(heading: string, values: string[], namesakes: string[]): string[] {
  const areOfPeople = speaksOfPeople(heading)
  const areAlone = asksForPeople(heading) || standAlone(namesakes, values)
  return values.filter(
    (value) =>
      tellsOfSomebody(value) ||
      (areOfPeople && value.length > 1 && isUnknown(value)) ||
      (areAlone && namesakes.includes(value)),
  )
}

/** "falar com Yorrana", "maria" and "joaosouza.edf", but not "San Diego". */
function tellsOfSomebody(text: string): boolean {
  const rest = text.replace(SAINT, '')
  return speaksOfSomebody(rest) || hasUsualName(rest) || isCalledAfterSomebody(text)
}

/** A word, and a longer one after it. Looks for the first word only once: from every letter on, long texts take seconds. */
const PHRASE = /^\P{L}*(\p{L}\P{L}+)*\p{L}{2}\S*\s.*?\p{L}{3}/su

/**
 * What few rows hold where people write in their own words, as they may have named anybody: categories come again. A person's remark
 * may stand in the rows of each visit, and be written twice. Elsewhere only namesakes are doubtful.
 */
function rareTexts(cells: string[], shared: Set<string>, namesakes: string[]): string[] {
  const counts = new Map<string, number>()
  for (const cell of cells) counts.set(cell, (counts.get(cell) ?? 0) + 1)
  const texts = [...counts.keys()]
  const areInOwnWords = texts.slice(0, MAX_LOOKED_AT).some((text) => PHRASE.test(text))
  const mayName = (words: string[]) => words.length > 2 && words.some(isName)
  return texts.filter((text) => {
    const isRare = !shared.has(text) || (counts.get(text) === 2 && mayName(lettersOf(text)))
    return isRare && /\p{L}/u.test(text) && (areInOwnWords || namesakes.includes(text))
  })
}

/** Whether a login or a file is called after somebody: "lcastro" and "joaosouza.edf". */
function isCalledAfterSomebody(text: string): boolean {
  if (/^\p{Ll}{7,}$/u.test(text)) return mayBeName(text) && hasUsualName(text.slice(1))
  return /\.\p{L}\w{1,3}$/u.test(text) && isMadeOfNames(text) && lettersOf(text).some(mayBeName)
}

/** Whether a code joins two names, or a name and an initial: "sub-anasouza", "LIMAP" and "jwilson2". Few words happen to. */
function isMadeOfNames(text: string): boolean {
  const isPart = (part: string) => part.length === 1 || (part.length > 2 && isName(part))
  const words = /\s|^\p{Lu}\p{Ll}+$/u.test(text) ? [] : lettersOf(text)
  return words.some(
    (word) =>
      word.length > 3 &&
      !isHeadingWord(word) &&
      // "Stones" is "stone" in the plural.
      ![word, word.replace(/s$/, '')].some(isName) &&
      [...word].some((_, i) => isPart(word.slice(0, i)) && isPart(word.slice(i))),
  )
}
