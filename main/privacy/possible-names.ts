import { hasGivenName } from './given-names'
import words from './heading-words.txt?raw'
import { isHeadingOfPeople } from './headings'
import { comparavel } from './placeholders'

/** What tables are headed with, in several languages: whole words, and with "*" how words begin or end. */
const KNOWN = new Set(words.split(/\s+/))

/** Words with what parts a person's. */
const PHRASE = /\p{L}[\p{L}\p{M}]*(?:(?:[\s,^'’-]|\.\s)+\p{L}[\p{L}\p{M}]*)*/gu
/** "M.A.S.", as people sign, and what else is written so. */
const INITIALS = /(?:\p{Lu}\.\s*){2,}/gu
const MEASURES = new Set(
  'imc bmi pa pas pad pam ta fc fr hr bp rr qi iq dp ds sd se dt ic ci cv tc rm id'.split(' '),
)

/**
 * Whether a heading may be somebody's name. No rule tells "Yorrana Prado" from "Escala Analógica", so every word has to be
 * known. Only abbreviations need not be, "hamd" and "Classe NYHA": names are written otherwise.
 */
export function mayNameSomebody(heading: string): boolean {
  if (isHeadingOfPeople(heading)) return false
  if (hasGivenName(heading)) return true
  const initials = heading.match(INITIALS) ?? []
  // "nomeCompleto" is two words.
  const phrases = heading.replace(/(\p{Ll})(\p{Lu})/gu, '$1_$2').match(PHRASE) ?? []
  return initials.some((letters) => !MEASURES.has(comparavel(letters))) || phrases.some(isUnknown)
}

function isUnknown(phrase: string): boolean {
  const words = phrase.split(/[^\p{L}\p{M}]+/u)
  const isShouted = phrase === phrase.toUpperCase()
  return words.some((word) => {
    const isAbbreviation = words.length === 1 ? !isWrittenAsName(word) : !isShouted && /^\p{Lu}+$/u.test(word)
    return !isAbbreviation && !isKnown(word)
  })
}

/** Begins with a capital and goes on in small letters, or is of a script that has none. */
function isWrittenAsName(word: string): boolean {
  return /^\p{Lu}\p{M}*\p{Ll}{2}|\p{Lo}/u.test(word)
}

function isKnown(word: string): boolean {
  const text = comparavel(word)
  if (text.length === 1) return true
  const parts = Array.from(text, (_, i) => [`${text.slice(0, i + 1)}*`, `*${text.slice(i)}`]).flat()
  return [text, ...parts].some((part) => KNOWN.has(part))
}
