import { areStrange, hasUsualName, isSurelyNamed, lettersOf, pairsIn } from './possible-names'
import { isCapitalized, isGivenName, isHeadingWord, isName, mayBeName } from './single-words'

/** Mail addresses and telephone numbers. */
const CONTACT =
  /\S@\S|(\(\d{2,3}\)|\+\d{2})\s?\d{3}|(?<!\d)(\d{5}[ -]\d{4}|\d{2,3}([ -]\d{3,4}){2}|\d{2,3}( \d\d){3,4})|\s\d{10,11}(?!\d)/

/** Whether a text names somebody in passing, as "ligar para Ana" and "联系王芳" do, or tells how to reach one. */
export function speaksOfSomebody(text: string): boolean {
  const isRemark = /\s/.test(text)
  const isWritten = (word: string, i: number) =>
    // The first word of a remark has a capital anyway.
    /^\p{Lo}/u.test(word) || (isRemark && isCapitalized(word) && (i > 0 || isName(word)))
  return (
    CONTACT.test(text) ||
    isSurelyNamed(text) ||
    lettersOf(text).some((word, i) => isWritten(word, i) && mayBeName(word)) ||
    pairsIn(text).some((pair) => pair.every(isName) || areStrange(pair))
  )
}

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
