import { areNames, asksWho, namesAmong } from './columns'
import {
  asksForPeople,
  describesVariables,
  speaksOfKinds,
  speaksOfPeople,
  speaksOfPlaces,
  speaksOfThings,
} from './headings'
import {
  canBeName,
  explainedAmong,
  hasUsualName,
  isOrdinary,
  isUnknown,
  lettersOf,
  mayNameSomebody,
  speaksOfSomebody,
} from './possible-names'
import { isPhrase, isRemark, SAINT, saysOfSomebody } from './remarks'
import { isGivenName, isHeadingWord, isName, isUsualName, mayBeName, readsLikeName } from './single-words'

/** Stands in a table's first lines for each cell that stays here. */
export const HELD_BACK = '…'

/** Days, addresses and long numbers. */
const SOMEBODYS = /(?<![\d.,])\d{5}|@|(?<!\d)\d{1,4}([/.-])\d{1,2}\1\d{2,4}(?!\d)/

/** Different values in which names are looked for. */
const MAX_LOOKED_AT = 500
const REMARKS = /(?<!\p{L})(obs|[ck]om+ent|remar[kq]|bemerk|anmerk|notiz|anota|not[ae]s?(?!\p{L}))/iu
/** A word, and a longer one after it. Looks for the first word only once: from every letter on, long texts take seconds. */
const PHRASE = /^\P{L}*(\p{L}\P{L}+)*\p{L}{2}\S*\s.*?\p{L}{3}/su

/**
 * The cells of a column that had better stay here: all of animals below "nome", codes of patients, schools called after somebody, and
 * remarks. In other columns it is what may tell of somebody, or all where that is more than a third; and where texts have several words
 * also what few rows hold, as people wrote it in their own words and may have named anybody: categories come again. What surely tells of
 * people is found later, and then nothing leaves. `first` are those that stand in the table's first lines, and `people` says of each cell
 * whose it is.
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
  const values = [...all].slice(0, MAX_LOOKED_AT)
  const when = (stays: boolean) => (stays ? all : new Set<string>())
  if (asksWho(column, names, linhas)) {
    return when(!areNames(values, true) && !values.some((value) => SOMEBODYS.test(value)))
  }
  if (tipo === 'numero' || tipo === 'logico') return when(false)
  // Below "id|dose|obs" stand whole lines.
  const isLine = (text: string) => text.includes('|')
  if (REMARKS.test(nome) || (isLine(nome) && values.some(isLine))) return all
  // What is said of several people is a category, and no remark.
  const whose = new Map(cells.map((cell, n) => [cell, people[n]]))
  const shared = new Set(cells.filter((cell, n) => people[n] !== whose.get(cell)))
  const remarks = values.filter((value) => !shared.has(value) && isRemark(value))
  // Breeds come again, and who stands below a table once is somebody.
  if (speaksOfKinds(nome)) {
    const isSomebody = (value: string) =>
      !shared.has(value) && (hasUsualName(value) || speaksOfSomebody(value))
    return new Set(values.filter(isSomebody))
  }
  if (speaksOfPlaces(nome)) return new Set([...noPlacesAmong(values), ...remarks])
  // "Control" beside "Avena" is nobody, whatever "Avena" is.
  const ordinary = values.filter((value) => isOrdinary(value) && !speaksOfSomebody(value))
  const areMany = (some: string[]) => some.length * 3 > values.length
  // Among names "Castilla" is one, too.
  const amongNames = (named: string[]) =>
    named.length > ordinary.length ? all : new Set([...all].filter((value) => !ordinary.includes(value)))
  const areOfPeople = speaksOfPeople(nome)
  const areOfThings = speaksOfThings(nome) || describesVariables(nome, names)
  if (areNames(values, areOfPeople)) {
    // Two words may be of any kind, as "Castaño" and "Rubio" are.
    const named = namesAmong(values, areOfPeople)
    const areSure =
      named.length > ordinary.length && (named.length > 2 || named.some((name) => /\s/.test(name)))
    // Names are found by the levels, or by the first lines where there are too many.
    return areSure && !areOfThings && (niveis || areNames(first)) ? new Set() : amongNames(named)
  }
  // "Hope" beside "Callum" is somebody.
  const isNoWord = areOfThings ? hasUsualName : isUnknown
  if (values.some(isNoWord) && values.every((value) => mayNameSomebody(value) || canBeName(value))) return all
  // "Baker" beside "Frost", but neither "Day 0" nor "Green" beside "Red" or below "colour".
  const explained = explainedAmong([nome, ...values])
  const isExplained = (value: string) => /[\d_]/.test(value) || explained.includes(value)
  const areNamed = asksForPeople(nome)
  const namesakes = values.filter(
    (value) =>
      /^\p{Lu}(\p{Ll}|\p{Lu}{3})/u.test(value) && canBeName(value) && (areNamed || !isExplained(value)),
  )
  // "Mason" beside "A" and "B", or beside "Trethewey".
  const isStrange = (value: string) => isUnknown(value) && lettersOf(value).every(readsLikeName)
  const areAlone = values.every(
    (value) => namesakes.includes(value) || !/\p{L}{3}/u.test(value) || isStrange(value),
  )
  const telling = values.filter(
    (value) =>
      speaksOfSomebody(value.replace(SAINT, '')) ||
      hasUsualName(value.replace(SAINT, '')) ||
      isCalledAfterSomebody(value) ||
      (areOfPeople && value.length > 1 && isUnknown(value)) ||
      ((areNamed || areAlone) && namesakes.includes(value)),
  )
  const codes = values.filter(isMadeOfNames)
  if (areMany(codes) && codes.length > ordinary.length) return all
  if (areMany(telling) || (areOfPeople && telling.length > 0)) return amongNames(telling)
  if (areOfThings) return new Set([...telling, ...remarks])
  const areInOwnWords = values.some((value) => PHRASE.test(value))
  const rare = rareTexts(cells, shared).filter((value) => areInOwnWords || namesakes.includes(value))
  return new Set([...telling, ...remarks, ...rare].filter((value) => !ordinary.includes(value)))
}

/** What below "local" is somebody's. Towns are called after people, too: "Vitória", "São José dos Campos", "João Pessoa". */
function noPlacesAmong(values: string[]): string[] {
  // "Rua Direita, 5" and "12 Main Street", but not "Distrito 12".
  const areAddresses = values.some((value) => /^\d{1,4} \p{L}+ \p{L}|\p{L} \p{L}+,? \d{1,5}$/u.test(value))
  // "Rui Lima", "R. Lima" and "Rui L.".
  const people = values.filter((value) => {
    const [given = '', ...family] = lettersOf(value)
    const last = family.at(-1) ?? ''
    return (
      (given.length === 1 || isGivenName(given)) && (isName(last) || (last !== '' && value.endsWith('.')))
    )
  })
  // Some towns are called "Charlotte" and "Vitória", but hardly all.
  const named = values.filter((value) => isGivenName(value) && hasUsualName(value))
  const areNamed = values.length > 2 && named.length * 5 > values.length * 4
  if (areAddresses || areNamed || (people.length > 1 && people.length * 3 > values.length)) return values
  const isSmall = (value: string) => /^\p{Ll}/u.test(value)
  // "Estado" is "status", too, and then "Rui Lima" and "hija (Rosa) respondió" stand beside "pendiente".
  const areMixed = values.some((value) => isSmall(value) && isOrdinary(value))
  const isNamed = (word: string, i: number) => isGivenName(word) && (isUsualName(word) || i > 0)
  const isSomebody = (value: string) =>
    people.includes(value) || lettersOf(value.replace(SAINT, '')).some(isNamed)
  return values.filter((value) => {
    // A site may also be somebody's page.
    if (/(?<!\p{L})(dr|prof)a?[. ]|:\/\//iu.test(value) || saysOfSomebody(value)) return true
    return (areMixed && isSomebody(value)) || ((isSmall(value) || isPhrase(value)) && speaksOfSomebody(value))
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
  const areNames = (start: string, end: string) =>
    isPart(start) && isPart(end) && (start.length === 1 || end.length === 1 || [start, end].some(isGivenName))
  const words = /\s|^\p{Lu}\p{Ll}+$/u.test(text) ? [] : lettersOf(text)
  return words.some(
    (word) =>
      word.length > 3 &&
      !isHeadingWord(word) &&
      // "Stones" is "stone" in the plural.
      ![word, word.replace(/s$/, '')].some(isName) &&
      [...word].some((_, i) => areNames(word.slice(0, i), word.slice(i))),
  )
}

/** A person's remark may stand in the rows of each visit, and be written twice. */
function rareTexts(cells: string[], shared: Set<string>): string[] {
  const counts = new Map<string, number>()
  for (const cell of cells) counts.set(cell, (counts.get(cell) ?? 0) + 1)
  const mayName = (words: string[]) => words.length > 2 && words.some(isName)
  return [...counts.keys()].filter((text) => {
    const isRare = !shared.has(text) || (counts.get(text) === 2 && mayName(lettersOf(text)))
    return isRare && /\p{L}/u.test(text)
  })
}
