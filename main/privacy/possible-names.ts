import { canBeGivenName, hasGivenName } from './given-names'
import words from './heading-words.txt?raw'
import { isHeadingOfPeople } from './headings'
import { wordsFor } from './name-words'
import { comparavel } from './placeholders'

/**
 * What tables are headed with, in several languages: whole words, and with "*" how words begin or end where names don't.
 * So it is "apple", for the Applegates.
 */
const KNOWN = new Set(words.split(/\s+/))
const TITLES = wordsFor('title')

/** Words with what parts a person's. */
const PHRASE = /\p{L}[\p{L}\p{M}]*(?:(?:[\s,^'’-]|\.\s)+\p{L}[\p{L}\p{M}]*)*/gu
/** "M.A.S.", as people sign, and what else is written so. */
const INITIALS = /(?:\p{Lu}\.\s*){2,}/gu
const MEASURES = new Set(
  'imc bmi pa pas pad pam ta fc fr hr bp rr qi iq dp ds sd se dt ic ci cv tc rm id'.split(' '),
)
/** "maria_souza", as in addresses. */
const JOINED = /^\p{Ll}{4,}(?:[_.]\p{Ll}{4,})+$/u

/**
 * Whether a heading may be somebody's name. No rule tells "Yorrana Prado" from "Escala Analógica", so every word has to be
 * known. Only abbreviations need not be, "hamd" and "Classe NYHA": names are written otherwise.
 */
export function mayNameSomebody(heading: string): boolean {
  if (isHeadingOfPeople(heading)) return false
  if (hasGivenName(heading)) return true
  if (JOINED.test(heading) && !heading.split(/[_.]/).some(isKnown)) return true
  const initials = heading.match(INITIALS) ?? []
  // "nomeCompleto" is two words.
  const phrases = heading.replace(/(\p{Ll})(\p{Lu})/gu, '$1_$2').match(PHRASE) ?? []
  return initials.some((letters) => !MEASURES.has(comparavel(letters))) || phrases.some(mayBeName)
}

function mayBeName(phrase: string): boolean {
  const words = phrase.split(/[^\p{L}\p{M}]+/u)
  const [first = '', ...others] = words
  if (others.length === 0) return !/^\p{Lu}\p{Ll}$/u.test(first) && isWrittenAsName(first) && !isKnown(first)
  // "maria souza" and "MARIA SOUZA"; in "Leaf area" and "Classe NYHA" only the first word is written as names are.
  const isPlain = [phrase.toLowerCase(), phrase.toUpperCase()].includes(phrase)
  // "Rosa Campos" and "Dr. Campos" are people, "Rosa" and "Campos" may be flowers and fields.
  if ((isPlain || others.every(isWrittenAsName)) && (canBeGivenName(first) || isTitle(first))) return true
  return words.some((word) => (isPlain || isWrittenAsName(word)) && !isKnown(word))
}

/** But "MS" is a disease. */
function isTitle(word: string): boolean {
  return /^\p{Lu}\p{Ll}/u.test(word) && TITLES.has(word.toLowerCase())
}

/** Begins with a capital and goes on in small letters, or is of a script that has none. */
function isWrittenAsName(word: string): boolean {
  return /^\p{Lu}\p{M}*\p{Ll}|[\p{Lo}\p{sc=Georgian}]/u.test(word)
}

function isKnown(word: string): boolean {
  const text = comparavel(word)
  if (/^[^\p{Lo}]$/u.test(text)) return true
  const parts = Array.from(text, (_, i) => [`${text.slice(0, i + 1)}*`, `*${text.slice(i)}`]).flat()
  return [text, ...parts].some((part) => KNOWN.has(part))
}
