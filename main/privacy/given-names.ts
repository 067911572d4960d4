import names from './given-names.txt?raw'
import { comparavel } from './placeholders'

/** The usual ones; "+" marks what is a word, too. */
const GIVEN = new Set(names.split(/\s+/))

/** Whether a text names somebody, by the given names that are usual. No rule tells "Jussara Prado" from "Pressão Arterial". */
export function hasGivenName(text: string): boolean {
  return (
    text
      .split(/[^\p{L}\p{M}]+/u)
      // "EVA" and "SARA" are scales, and Eva and Sara somebody.
      .some((word) => GIVEN.has(comparavel(word)) && (word.length > 4 || /^\p{Lu}\p{Ll}/u.test(word)))
  )
}

/** Whether some are called so, be it a word as "rosa", "mark" and "dolores" are. */
export function canBeGivenName(word: string): boolean {
  return GIVEN.has(comparavel(word)) || GIVEN.has(`${comparavel(word)}+`)
}
