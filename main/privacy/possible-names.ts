import { isBeforeNames, isHeadingOfPeople, speaksOfPeople } from './headings'
import { wordsFor } from './name-words'
import {
  isCapitalized,
  isGivenName,
  isHeadingWord,
  isName,
  isOfTest,
  isUsualName,
  mayBeName,
} from './single-words'

const PARTICLES = wordsFor('particle')
const TITLES = new Set([...wordsFor('title'), 'profa', 'dona', 'nurse', 'lic'])

/** "M.A.S.", as people sign, and what else is written so. */
const INITIALS = /(?:\p{Lu}\.\s*){2,}/gu
/** What abbreviates in longer texts, as "EVA" does. "Eva" and "黃" are written as names are. */
const SHORT = /^\p{Lu}{1,3}$/u
/** "F. Day". */
export const INITIAL = /(?<!\p{L})\p{Lu}\.(?!\p{L}{2})/u
/** "ABHD11" and "GATA3". */
export const GENE = /(?<!\p{L})\p{Lu}{2,}\d[\p{Lu}\d]*(?!\p{L})/gu
/** "Rosa Campos", but not "Leaf 2". */
const FULL_NAME = /^[\p{L}\p{M}.'’-]+(\s[\p{L}\p{M}.'’-]+)+$/u

/** Whether a text may name somebody: by a name, by a word that tables aren't headed with and that reads like one, or by initials. */
export function mayNameSomebody(text: string): boolean {
  if ((isHeadingOfPeople(text) && !hasInitial(text)) || isSpecies(text)) return false
  const initials = text.match(INITIALS) ?? []
  if (initials.some((letters) => !isHeadingWord(letters.replace(/[.\s]/g, '')))) return true
  // Who writes a sentence begins a name with a capital.
  const isOne = isSentence(text) ? (word: string) => isCapitalized(word) && mayBeName(word) : mayBeName
  return (
    hasUsualName(text) ||
    hasWord(text.replace(GENE, ''), isOne) ||
    isSurelyNamed(text) ||
    isFullName(text) ||
    pairsIn(text).some(areStrange)
  )
}

/** "Harpalus rufipes", of which neither word is known. */
function isSpecies(text: string): boolean {
  const areKnown = lettersOf(text).some((word) => isName(word) || isWordOfTables(word))
  return /^\p{Lu}\p{Ll}+ \p{Ll}{4,}$/u.test(text) && !areKnown
}

/** Whether a text names somebody by a usual name, whatever else it says. */
export function hasUsualName(text: string): boolean {
  return hasWord(text, isUsualName)
}

/** Whether a text is written as only people are: "Dr. Leão", "M. Goikoetxea", "Tari's rating" and "rater Deion". */
export function isSurelyNamed(text: string): boolean {
  const owners = Array.from(
    text.matchAll(/(?<!\p{L})(\p{Lu}\p{Ll}{2,})['’]s(?!\p{L})/gu),
    ([, word]) => word!,
  )
  const words = lettersOf(text).filter((word) => !isParticle(word))
  // "Juge Riou", but not "el profesor llega puntual".
  const isShort = lettersOf(text).length < 4
  const isCalledSo = (word: string) => isName(word) || (isShort && !isWordOfTables(word))
  const others = speaksOfPeople(text) ? words.slice(1).filter(isCapitalized) : []
  return (
    hasTitle(text) ||
    hasInitial(text) ||
    words.some((word, i) => isBeforeNames(words[i - 1] ?? '') && isCalledSo(word)) ||
    [...owners, ...others].some((word) => !isWordOfTables(word) && !isOfTest(word))
  )
}

/** Two words in a row with capitals, as in "ligar para Ana do Prado". */
export function pairsIn(text: string): string[][] {
  const pairs = text.matchAll(/(?<!\p{L})(\p{Lu}\p{Ll}+)(?=\s+(?:d[aeo]s?\s+)?(\p{Lu}\p{Ll}+))/gu)
  return Array.from(pairs, ([, ...pair]) => pair)
}

/** "Mareen Oyelaran": tables are headed with neither. */
export function areStrange(words: string[]): boolean {
  return words.length > 1 && !words.some(isWordOfTables)
}

/** "J. NASCIMENTO", "clark k." and "MILLER C". */
const SIGNED = /(?<![\p{L}.])\p{L}\.[\s_]*(\p{L}{3,})(?!\p{L})|(?<!\p{L})(\p{L}{3,})[\s_]\p{L}(\.|$)/u

/** "H. Carrizo", "A. Beck", "O'Hora" and "McKevitt", but neither "P. Sistólica" nor "Índice de O'Leary". */
function hasInitial(text: string): boolean {
  const [, before = '', signed = before] = SIGNED.exec(text) ?? []
  if (isName(signed) && !isOfTest(signed) && (text.includes('.') || !isHeadingWord(signed))) return true
  const [, word = ''] =
    /(?<!\p{L})(?:\p{Lu}\.\s*|O['’]|(?=Ma?c\p{Lu}))((?:Ma?c)?\p{Lu}\p{Ll}+)/u.exec(text) ?? []
  return word !== '' && (!isWordOfTables(word) || (isName(word) && (!isOfTest(word) || INITIAL.test(text))))
}

function hasWord(text: string, isSome: (word: string) => boolean): boolean {
  const words = wordsOf(text)
  // "Dor (EVA)" speaks of a scale.
  return words.some((word) => isSome(word) && (words.length === 1 || !SHORT.test(word)))
}

/** Whether a text has no word that tables are headed with, as "JPR", "mchen" and "Varroa". */
export function isUnknown(text: string): boolean {
  const words = wordsOf(text)
  return words.length > 0 && !isHeadingOfPeople(text) && !/[\d_]/.test(text) && !words.some(isWordOfTables)
}

/** Whether tables are headed with each word of a text, and nobody is called so: "Idade", but neither "Rosa" nor "Raven". */
export function isOrdinary(text: string): boolean {
  const words = wordsOf(text)
  const isOne = (word: string) => isWordOfTables(word) && !isName(word) && !isOfTest(word)
  return words.length > 0 && words.every(isOne) && !INITIAL.test(text)
}

function isWordOfTables(word: string): boolean {
  return [word, word.replace(/s$/, ''), word.replace(/es$/, '')].some(isHeadingWord)
}

/** Whether a text is written as some people are who stand beside others: "Rose", "Green", "D. Kaplan". */
export function canBeName(text: string): boolean {
  const words = wordsOf(text)
  return words.length > 0 && (words.every(isName) || INITIAL.test(text))
}

/** Whether a text that is written as somebody's name beside it names somebody, too: "Beck", "F. Day", "Sol Barco" and "score_tamsin". */
export function canBeNamesake(text: string): boolean {
  const words = wordsOf(text)
  return (
    INITIAL.test(text) || words.some((word) => isName(word) || (words.length > 1 && !isWordOfTables(word)))
  )
}

/**
 * "Rosa Campos" is somebody, "Rosa" and "Campos" may be flowers and fields, "Mata ciliar" is written as nobody is, and nobody's
 * family is called "power" as in "beta power".
 */
export function isFullName(text: string): boolean {
  // "Campos, Rosa", as devices write it.
  const inOrder = text.replace(/^([^,]+),\s*([^,]+)$/, '$2 $1')
  const words = wordsOf(inOrder)
  const [given = '', ...family] = words
  const isPhrase = /^\p{Lu}/u.test(text) && words.some((word) => /^\p{Ll}/u.test(word))
  const isFamily = family.some((word) => isName(word) || !isWordOfTables(word))
  return isFamily && !isPhrase && FULL_NAME.test(inOrder) && isGivenName(given)
}

/** "Which lobe holds V1?", but not "peso yorrana". */
function isSentence(text: string): boolean {
  return (
    /^[¿¡"\d.\s]*\p{Lu}/u.test(text) && lettersOf(text).filter((word) => /^\p{Ll}/u.test(word)).length > 2
  )
}

/** "Dr. Leão" and "Dra. da Luz", but not "MS", which is a disease. */
function hasTitle(text: string): boolean {
  const words = lettersOf(text).filter((word) => !isParticle(word))
  return words.some(
    (word, i) => isCapitalized(word) && TITLES.has(word.toLowerCase()) && /^\p{Lu}/u.test(words[i + 1] ?? ''),
  )
}

/** Without particles, and what only abbreviates in longer texts. */
export function wordsOf(text: string): string[] {
  const telling = lettersOf(text).filter((word) => !isParticle(word))
  const long = telling.filter((word) => word.length > 2 || /\p{Lo}/u.test(word))
  return long.length ? long : telling
}

/** Runs of letters; "nomeCompleto" is two, and "McAllister" one. Endless ones, as of genomes, come in parts. */
export function lettersOf(text: string): string[] {
  return (
    text.replace(/[ºª]|(?<!(?<!\p{L})Ma?c)(?<=\p{Ll})(?=\p{Lu})/gu, ' ').match(/[\p{L}\p{M}]{1,40}/gu) ?? []
  )
}

export function isParticle(word: string): boolean {
  return PARTICLES.has(word.toLowerCase())
}
