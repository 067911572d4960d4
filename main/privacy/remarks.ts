import { hasUsualName, lettersOf } from './possible-names'
import { isCapitalized, isGivenName, isHeadingWord } from './single-words'

/** Whether a text has other words in small letters than names have, be it "Llamar a María García". */
export function isPhrase(text: string): boolean {
  return /(^|\s)(?!(d[aeo]s|del|van|von|der)[\s-])\p{Ll}{3}|\s(a[lo]?|to)\s\p{Lu}/u.test(text)
}

/** Who gave a town their name is nobody's. */
export const SAINT = /(?<!\p{L})(s[ãa]o|san|sant[ao]) \p{L}+/giu

/** What people write in remarks, and no town is called by. */
const SAYS = /(?<!\p{L})(n[ãa]o|no|com|con|sin|sem|que|en|em)(?!\p{L})/iu

/** "Marina no vino" and "reprogramado con Blanca". */
export function saysOfSomebody(text: string): boolean {
  const isOne = (word: string, i: number) =>
    isGivenName(word) && (i === 0 || hasUsualName(word) || /^\p{Lu}/u.test(word))
  return SAYS.test(text) && lettersOf(text).some(isOne)
}

/** Whether a text seems to name somebody among other words: "veio com a esposa Charan". */
export function isRemark(text: string): boolean {
  const [, ...words] = lettersOf(text.replace(SAINT, ''))
  const isNamed = (word: string) =>
    isCapitalized(word) ? !isHeadingWord(word) : isGivenName(word) && hasUsualName(word)
  return saysOfSomebody(text) || (isPhrase(text) && words.some(isNamed))
}
