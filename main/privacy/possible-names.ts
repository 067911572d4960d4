import { canBeGivenName, hasGivenName } from './given-names'
import words from './heading-words.txt?raw'
import { isHeadingOfPeople, speaksOfPeople } from './headings'
import { wordsFor } from './name-words'
import { comparavel } from './placeholders'

/**
 * What tables are headed with, in several languages: whole words, and with "*" how words begin or end where names don't.
 * So it is "apple", for the Applegates.
 */
const KNOWN = new Set(words.split(/\s+/))
const TITLES = wordsFor('title')
const PARTICLES = wordsFor('particle')

/** Words with what parts a person's. */
const PHRASE = /\p{L}[\p{L}\p{M}]*(?:(?:[\s,^'’-]|\.\s)+\p{L}[\p{L}\p{M}]*)*/gu
/** "M.A.S.", as people sign, and what else is written so. */
const INITIALS = /(?:\p{Lu}\.\s*){2,}/gu
const MEASURES = new Set(
  'imc bmi pa pas pad pam ta fc fr hr bp rr qi iq dp ds sd se dt ic ci cv tc rm id'.split(' '),
)
/** "M. Souza" and "Souza, M.", but not "E. coli". */
const SIGNED = /(?<!\p{L})\p{Lu}\.\s?\p{Lu}\p{M}*\p{Ll}|\p{Ll},\s\p{Lu}\./u
/** "maria_souza", as in addresses. */
const JOINED = /^\p{Ll}{4,}(?:[_.]\p{Ll}{4,})+$/u

/**
 * Whether a heading may be somebody's name: a usual one, or several words of which none is known from tables. Nothing else tells
 * "Yorrana Prado" from "Escala Analógica"; but nobody is written as "Mata ciliar" and "Classe NYHA" are.
 */
export function mayNameSomebody(heading: string): boolean {
  if (isHeadingOfPeople(heading)) return false
  if (hasGivenName(heading) || SIGNED.test(heading)) return true
  if (speaksOfPeople(heading) && mayHoldName(heading)) return true
  if (JOINED.test(heading) && !heading.split(/[_.]/).some(isKnown)) return true
  const initials = heading.match(INITIALS) ?? []
  return initials.some((letters) => !MEASURES.has(comparavel(letters))) || phrasesOf(heading).some(mayBeName)
}

/** Whether a heading holds a word that somebody may be called: "Yorrana", "Varroa", "PA Yorrana" and "Índice de Breteau". */
export function mayHoldName(heading: string): boolean {
  return (
    !isHeadingOfPeople(heading) &&
    phrasesOf(heading)
      .flatMap(wordsOf)
      .some((word) => !isKnown(word))
  )
}

function phrasesOf(heading: string): string[] {
  // "nomeCompleto" is two words.
  return heading.replace(/(\p{Ll})(\p{Lu})/gu, '$1_$2').match(PHRASE) ?? []
}

function mayBeName(phrase: string): boolean {
  // Of scripts without capitals names have no blank, either.
  if (/^\p{Lo}{2,}$/u.test(phrase)) return !isKnown(phrase)
  const [first, ...others] = wordsOf(phrase)
  if (!first || others.length === 0 || !(isPlain(phrase) || others.every(isWrittenAsName))) return false
  // "CKD-EPI" is no name, but "ANA LIMA" is.
  if (/^(\P{L}*\p{Lu}{1,4}(?!\p{L}))+$/u.test(phrase)) return canBeGivenName(first)
  // "Rosa Campos" and "Dr. Campos" are people, "Rosa" and "Campos" may be flowers and fields.
  return canBeGivenName(first) || isTitle(first) || ![first, ...others].some(isKnown)
}

/** The words of a phrase that may be names. */
function wordsOf(phrase: string): string[] {
  const words = phrase.split(/[^\p{L}\p{M}]+/u).filter((word) => !PARTICLES.has(word.toLowerCase()))
  if (isPlain(phrase) && words.length > 1) return words
  // A sentence begins with a capital.
  const isSentence = words.filter((word) => /^\p{Ll}/u.test(word)).length > 1
  return words.slice(isSentence ? 1 : 0).filter(isWrittenAsName)
}

/** "maria souza" and "MARIA SOUZA". */
function isPlain(phrase: string): boolean {
  return [phrase.toLowerCase(), phrase.toUpperCase()].includes(phrase)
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
