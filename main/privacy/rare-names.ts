import { saysWhose } from './headings'
import { isOwnWord } from './own-words'
import { accountsIn, hasUsualName, mayBeName } from './usual-names'

/** "ANA" and "AVA (cm2)", but not "ANA SOUZA". */
const ABBREVIATION = /^\p{Lu}{2,5}($| (?!\p{Lu}{2}))/u

/**
 * Whether a third of a table's headings or of a column's texts hold usual names or accounts: the others may be rarer ones. A single account may
 * be a word that is made of names by chance, as "gauche" is.
 */
export function mayNamePeople(texts: string[]): boolean {
  const words = texts.filter((text) => !ABBREVIATION.test(text))
  const hasName = words.some((text) => hasUsualName(text))
  const hasAccounts = new Set(words.flatMap(accountsIn)).size > 1
  const isNamed = (text: string) =>
    hasUsualName(text, hasName) || (hasAccounts && accountsIn(text).length > 0)
  const names = words.filter(isNamed)
  return names.length > 0 && names.length * 3 >= texts.filter(Boolean).length
}

/** Whether our own texts use each word, or it says whose something is, as "Proband" does, and nobody bears it. */
export function isOurs(text: string): boolean {
  const words = /\d/.test(text) ? [] : (text.match(/\p{L}{2,}/gu) ?? [])
  return words.length > 0 && words.every((word) => (isOwnWord(word) || saysWhose(word)) && !mayBeName(word))
}
