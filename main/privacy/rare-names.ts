import { isOwnWord } from './own-words'
import { accountsIn, hasUsualName, mayBeName } from './usual-names'

/** "ANA" and "AVA (cm2)", but not "ANA SOUZA". */
const ABBREVIATION = /^\p{Lu}{2,5}($| (?!\p{Lu}{2}))/u
/** "T. Eccleston" and "Zamparini, Primo" */
const IN_LISTS = /^\p{Lu}(\.|\p{L}+,) \p{Lu}\p{Ll}{2}/u

/**
 * Whether a third of a table's headings, of a column's texts or of a folder's files hold usual names, accounts, or names as lists have them:
 * the others may be rarer ones. A single account may be a word that is made of names by chance, as "gauche" is.
 */
export function mayNamePeople(texts: string[]): boolean {
  const words = texts.filter((text) => text && !ABBREVIATION.test(text))
  const hasName = words.some((text) => hasUsualName(text))
  const hasAccounts = new Set(words.flatMap(accountsIn)).size > 1
  const isNamed = (text: string) => hasUsualName(text, hasName) || IN_LISTS.test(text)
  const names = words.filter((text) => isNamed(text) || (hasAccounts && accountsIn(text).length > 0))
  return names.length > 0 && names.length * 3 >= words.length
}

/** Whether our own texts use each word, and nobody bears it. */
export function isOurs(text: string): boolean {
  const words = /\d/.test(text) ? [] : (text.match(/\p{L}{2,}/gu) ?? [])
  return words.length > 0 && words.every((word) => isOwnWord(word) && !mayBeName(word))
}
