import { isOwnWord } from './own-words'
import { accountsIn, hasUsualName, mayBeName } from './usual-names'

/** What Russian, Greek or Chinese look like where their encoding isn't known: somebody else may read them. */
const GARBLED = /[\x80-\xffŒœŠšŽžŸƒˆ˜€‚„…†‡‰‹›‘’“”•–—™]{3}/
/** "ANA" and "AVA (cm2)", but not "ANA SOUZA". */
const ABBREVIATION = /^\p{Lu}{2,5}($| (?!\p{Lu}{2}))/u

/**
 * Where a quarter of a table's headings or of a folder's files hold usual names, or several accounts that are made of them, the others may
 * be rarer ones: only words of ours are told.
 */
export function mayNamePeople(texts: string[]): boolean {
  const words = texts.filter((text) => text && !ABBREVIATION.test(text))
  const hasName = words.some((text) => hasUsualName(text))
  const names = hasName ? words.filter((text) => hasUsualName(text, true)).length : 0
  const accounts = new Set(words.flatMap(accountsIn)).size
  const most = Math.max(names, accounts > 1 ? accounts : 0)
  return (most > 0 && most * 4 >= words.length) || texts.some((text) => GARBLED.test(text))
}

/** Whether our own texts use each word, and nobody bears it. */
export function isOurs(text: string): boolean {
  const words = /\d/.test(text) ? [] : (text.match(/\p{L}{2,}/gu) ?? [])
  return words.length > 0 && words.every((word) => isOwnWord(word) && !mayBeName(word))
}
