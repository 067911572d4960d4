import { isHeadingOfPeople, speaksOfPeople } from './headings'
import { wordsFor } from './name-words'
import {
  isCapitalized,
  isGivenName,
  isHeadingWord,
  isLogin,
  isName,
  isUsualName,
  mayBeName,
} from './single-words'

const PARTICLES = wordsFor('particle')
const TITLES = wordsFor('title')

/** "M.A.S.", as people sign, and what else is written so. */
const INITIALS = /(?:\p{Lu}\.\s*){2,}/gu
/** "Yorrana Prado", "maria souza", "Souza, M." and "MARIA_SOUZA", but not "Leaf 2" and "Peso (kg)". */
const LETTERS_ONLY = /^[\p{L}\p{M}\s,.'’_-]+$/u

/** Whether a text may be somebody's name, or hold one: a usual name, a word that stands out, or unknown words alone. */
export function mayNameSomebody(text: string): boolean {
  if (isHeadingOfPeople(text)) return false
  const initials = text.match(INITIALS) ?? []
  if (initials.some((letters) => !isHeadingWord(letters.replace(/[.\s]/g, '')))) return true
  return hasUsualName(text) || standsOut(text) || isNameAlone(text) || wordsOf(text).some(isLogin)
}

/** Whether a text names somebody by a usual name, whatever else it says. */
export function hasUsualName(text: string): boolean {
  const words = wordsOf(text)
  // "Dor (EVA)" speaks of a scale.
  return words.some(
    (word) => isUsualName(word) && (words.length === 1 || word.length > 3 || isCapitalized(word)),
  )
}

/** Whether a word of a text may be a name, as in "Breteau index" and "Applewhite_HR". */
export function mayHoldName(text: string): boolean {
  return (
    mayNameSomebody(text) || (!isHeadingOfPeople(text) && wordsOf(text).filter(isCapitalized).some(mayBeName))
  )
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

function isNameAlone(text: string): boolean {
  const words = wordsOf(text)
  // "Mata ciliar" is written as nobody is.
  const isSentence = /^\p{Lu}/u.test(text) && words.some((word) => /^\p{Ll}/u.test(word))
  if (words.length === 0 || isSentence || !LETTERS_ONLY.test(text)) return false
  // "Rosa Campos" is somebody, "Rosa" and "Campos" may be flowers and fields.
  return words.every(mayBeName) || (/\p{L}\s\p{L}/u.test(text) && isGivenName(words[0]!))
}

/** "FC Yorrana", "Dr. Leão" and "Patient Yorrana", but not "Escala Borg". */
function standsOut(text: string): boolean {
  const [first = '', ...others] = text.split(/[^\p{L}\p{M}]+/u).filter((word) => word && !isParticle(word))
  const capitalized = others.filter((word) => isCapitalized(word) && !/\p{Ll}\p{Lu}/u.test(word))
  // But "MS" is a disease.
  if (isCapitalized(first) && TITLES.has(first.toLowerCase())) return capitalized.length > 0
  return (!isCapitalized(first) || speaksOfPeople(text)) && capitalized.some(mayBeName)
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
