import { hasUsualName, lettersOf } from './possible-names'
import { isCapitalized, isGivenName, isHeadingWord } from './single-words'

/** Whether a text has other words in small letters than names have, be it "Llamar a María García". */
export function isPhrase(text: string): boolean {
  return /(^|\s)(?!(d[aeo]s|del|van|von|der)[\s-])\p{Ll}{3}|\s(a[lo]?|to)\s\p{Lu}/u.test(text)
}

/** Who gave a town their name is nobody's. */
export const SAINT = /(?<!\p{L})(s[ãa]o|san|sant[ao]) \p{L}+/giu

const SAYS = /(?<!\p{L})(n[ãa]o|no|com|con|sin|sem|que|en|em)(?!\p{L})/iu

/** Whether a text names somebody among other words: "Marina no vino", "reprogramado con Blanca" and "veio com a esposa Charan". */
export function isRemark(text: string): boolean {
  const words = lettersOf(text.replace(SAINT, ''))
  const isNamed = (word: string, i: number) =>
    isGivenName(word) && (i === 0 || hasUsualName(word) || /^\p{Lu}/u.test(word))
  const isUnusual = (word: string, i: number) => i > 0 && isCapitalized(word) && !isHeadingWord(word)
  return (SAYS.test(text) && words.some(isNamed)) || (isPhrase(text) && words.some(isUnusual))
}
