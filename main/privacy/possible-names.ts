import { isHeadingOfPeople } from './headings'
import { wordsFor } from './name-words'
import { isCapitalized, isGivenName, isHeadingWord, isName, isUsualName, mayBeName } from './single-words'

const PARTICLES = wordsFor('particle')
const TITLES = wordsFor('title')

/** "M.A.S.", as people sign, and what else is written so. */
const INITIALS = /(?:\p{Lu}\.\s*){2,}/gu
/** But "Eva" and "黃" are written as names are. */
const SHORT = /^(\p{Lu}{1,3}|\p{Ll}{1,3})$/u
/** "Rosa Campos", but not "Leaf 2". */
const FULL_NAME = /^[\p{L}\p{M}.'’-]+(\s[\p{L}\p{M}.'’-]+)+$/u

/** Whether a text may name somebody: by a name, by a word that tables aren't headed with and that reads like one, or by initials. */
export function mayNameSomebody(text: string): boolean {
  if (isHeadingOfPeople(text)) return false
  const initials = text.match(INITIALS) ?? []
  if (initials.some((letters) => !isHeadingWord(letters.replace(/[.\s]/g, '')))) return true
  return hasUsualName(text) || hasWord(text, mayBeName) || hasTitle(text) || isFullName(text)
}

/** Whether a text names somebody by a usual name, whatever else it says. */
export function hasUsualName(text: string): boolean {
  return hasWord(text, isUsualName)
}

function hasWord(text: string, isSome: (word: string) => boolean): boolean {
  const words = wordsOf(text)
  // "Dor (EVA)" speaks of a scale.
  return words.some((word) => isSome(word) && (words.length === 1 || !SHORT.test(word)))
}

/** Whether a text has no word that tables are headed with, as "JPR", "mchen" and "Varroa". */
export function isUnknown(text: string): boolean {
  const words = wordsOf(text)
  return words.length > 0 && !isHeadingOfPeople(text) && !/[\d_]/.test(text) && !words.some(isHeadingWord)
}

/** Whether a text is written as some people are who stand beside others: "Rose", "Green", "D. Kaplan". */
export function canBeName(text: string): boolean {
  const words = wordsOf(text)
  return words.length > 0 && (words.every(isName) || /(?<!\p{L})\p{Lu}\.(?!\p{L}{2})/u.test(text))
}

/** "Rosa Campos" is somebody, "Rosa" and "Campos" may be flowers and fields, and "Mata ciliar" is written as nobody is. */
function isFullName(text: string): boolean {
  const words = wordsOf(text)
  const isSentence = /^\p{Lu}/u.test(text) && words.some((word) => /^\p{Ll}/u.test(word))
  return words.length > 1 && !isSentence && FULL_NAME.test(text) && isGivenName(words[0]!)
}

/** "Dr. Leão", but not "MS", which is a disease. */
function hasTitle(text: string): boolean {
  const [first = '', ...others] = lettersOf(text)
  return isCapitalized(first) && TITLES.has(first.toLowerCase()) && others.some(isCapitalized)
}

/** Without particles, and what only abbreviates in longer texts. */
function wordsOf(text: string): string[] {
  const telling = lettersOf(text).filter((word) => !isParticle(word))
  const long = telling.filter((word) => word.length > 2 || /\p{Lo}/u.test(word))
  return long.length ? long : telling
}

/** Runs of letters; "nomeCompleto" is two. */
export function lettersOf(text: string): string[] {
  return text.replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2').match(/[\p{L}\p{M}]+/gu) ?? []
}

function isParticle(word: string): boolean {
  return PARTICLES.has(word.toLowerCase())
}
