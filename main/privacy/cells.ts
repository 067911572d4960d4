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
import { canBeName, hasUsualName, isOrdinary, isUnknown, lettersOf, mayNameSomebody } from './possible-names'
import { isPhrase, isRemark, SAINT, saysOfSomebody, speaksOfSomebody } from './remarks'
import { isGivenName, isHeadingWord, isName, isUsualName, mayBeName, readsLikeName } from './single-words'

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
  const areMany = (some: string[]) => some.length * 3 > values.length
  // Among names "Castilla" is one, too.
  const amongNames = (some: string[]) => (some.length > ordinary.length ? all : without(ordinary, all))
  const named = namesAmong(values, areOfPeople)
  if (areMany(named)) {
    // By the levels, or by the first lines where there are too many.
    const areFound = !areOfThings && areSurelyNames(named, ordinary) && (niveis || areNames(first))
    return areFound ? none : amongNames(named)
  }
  const codes = values.filter(isMadeOfNames)
  if (areAllNames(values, areOfThings) || (areMany(codes) && codes.length > ordinary.length)) return all
  const namesakes = namesakesAmong(nome, values)
  const areAlone = asksForPeople(nome) || standAlone(namesakes, values)
  // "JPR" is somebody below "rater", and may be anything elsewhere.
  const isTelling = (value: string) =>
    tellsOfSomebody(value) ||
    (areOfPeople && value.length > 1 && isUnknown(value)) ||
    (areAlone && namesakes.includes(value))
  const telling = values.filter(isTelling)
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

const REMARKS = /(?<!\p{L})(obs|[ck]om+ent|remar[kq]|bemerk|anmerk|notiz|anota|not[ae]s?(?!\p{L}))/iu

/** Whether people write below a heading what they like, as below "notas", or whole lines, as below "id|dose|obs". */
function areRemarks(heading: string, values: string[]): boolean {
  const isLine = (text: string) => text.includes('|')
  return REMARKS.test(heading) || (isLine(heading) && values.some(isLine))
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

/** Whether nothing but codes and unknown names stands beside namesakes: "Mason" beside "A" and "B", or beside "Trethewey". */
function standAlone(namesakes: string[], values: string[]): boolean {
  const isStrange = (value: string) => isUnknown(value) && lettersOf(value).every(readsLikeName)
  return values.every((value) => namesakes.includes(value) || !/\p{L}{3}/u.test(value) || isStrange(value))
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

/** What below "local" is somebody's. Towns are called after people, too: "Vitória", "São José dos Campos", "João Pessoa". */
function noPlacesAmong(values: string[]): string[] {
  // "Rua Direita, 5" and "12 Main Street", but not "Distrito 12".
  const areAddresses = values.some((value) => /^\d{1,4} \p{L}+ \p{L}|\p{L} \p{L}+,? \d{1,5}$/u.test(value))
  const people = values.filter(isWrittenAsSomebody)
  // Some towns are called "Charlotte" and "Vitória", but hardly all.
  const named = values.filter((value) => isGivenName(value) && hasUsualName(value))
  const areNamed = values.length > 2 && named.length * 5 > values.length * 4
  if (areAddresses || areNamed || (people.length > 1 && people.length * 3 > values.length)) return values
  // "Estado" is "status", too, and then "Rui Lima" and "hija (Rosa) respondió" stand beside "pendiente".
  const areMixed = values.some((value) => /^\p{Ll}/u.test(value) && isOrdinary(value))
  const isNamed = (word: string, i: number) => isGivenName(word) && (isUsualName(word) || i > 0)
  const isSomebody = (value: string) =>
    people.includes(value) || lettersOf(value.replace(SAINT, '')).some(isNamed)
  const isRemarked = (value: string) =>
    IN_PLACES.test(value) || saysOfSomebody(value) || (isPhrase(value) && speaksOfSomebody(value))
  return values.filter((value) => isRemarked(value) || (areMixed && isSomebody(value)))
}

/** "Dr. Palacios", and a site that is somebody's page. */
const IN_PLACES = /(?<!\p{L})(dr|prof)a?[. ]|:\/\//iu

/** "Rui Lima", "R. Lima" and "Rui L.". */
function isWrittenAsSomebody(text: string): boolean {
  const [given = '', ...family] = lettersOf(text)
  const last = family.at(-1) ?? ''
  const isFamily = isName(last) || (last !== '' && text.endsWith('.'))
  return (given.length === 1 || isGivenName(given)) && isFamily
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
