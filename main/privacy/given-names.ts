import names from './given-names.txt?raw'
import { comparavel } from './placeholders'

const GIVEN = new Set(names.split(/\s+/))

/** Whether a text names somebody, by the given names that are usual. No rule tells "Jussara Prado" from "Pressão Arterial". */
export function hasGivenName(text: string): boolean {
  return (
    text
      .split(/[^\p{L}\p{M}]+/u)
      // "EVA" is a scale, and Eva somebody.
      .some((word) => GIVEN.has(comparavel(word)) && (word.length > 3 || /^\p{Lu}\p{Ll}/u.test(word)))
  )
}
