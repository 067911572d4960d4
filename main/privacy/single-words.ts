import familyNameList from './family-names.txt?raw'
import givenNameList from './given-names.txt?raw'
import headingWords from './heading-words.txt?raw'
import { spellingsOf } from './names'

/** What words are known by. */
interface Lists {
  /** What tables are headed with, in several languages; "*" stands for what comes before an ending. */
  headings: Set<string>
  /** "temp" is as well known as "temperature". */
  beginnings: Set<string>
  /** The usual ones; "+" marks what is a word, too. */
  givenNames: Set<string>
  names: Set<string>
  lettersOfNames: Set<string>
}

let read: Lists | undefined

/** Made when first needed, as it takes a while. */
function lists(): Lists {
  read ??= makeLists()
  return read
}

function makeLists(): Lists {
  const headings = listOf(headingWords)
  const givenNames = listOf(givenNameList)
  const names = new Set([...givenNames, ...listOf(familyNameList)])
  return {
    headings,
    beginnings: new Set([...headings].flatMap((word) => (word.startsWith('*') ? [] : beginningsOf(word)))),
    givenNames,
    names,
    lettersOfNames: new Set([...names].flatMap((name) => threesOf(name.replace('+', '')))),
  }
}

/** Whether tables are headed with just this word. */
export function isHeadingWord(word: string): boolean {
  return lists().headings.has(plain(word))
}

/** Whether somebody is usually called so, and nothing else is. "Li" is often lithium. */
export function isUsualName(word: string): boolean {
  return word.length > 2 && lists().names.has(plain(word))
}

/** Whether some have this given name, be it a word as "rosa", "mark" and "dolores" are. */
export function canBeGivenName(word: string): boolean {
  return lists().givenNames.has(plain(word)) || lists().givenNames.has(`${plain(word)}+`)
}

/**
 * Whether a word may be a name, unusual ones included. No rule tells "Yorrana" from "Varroa", but headings are mostly made of
 * the same words, and in "psqi" and "fustat" letters follow each other otherwise than in names.
 */
export function mayBeName(word: string): boolean {
  const isName = [plain(word), `${plain(word)}+`].some((name) => lists().names.has(name))
  if (isName) return !isHeadingWord(word) && (word.length > 2 || isCapitalized(word))
  return !isKnown(word) && (hasLettersOfName(word) || isLogin(word))
}

/** Begins with a capital and goes on in small letters. */
export function isCapitalized(word: string): boolean {
  return /^\p{Lu}\p{M}*\p{Ll}/u.test(word)
}

/** A word of tables, be it shortened, with another ending, two in one, or after a letter as in "hincome". */
function isKnown(word: string): boolean {
  const { headings, beginnings } = lists()
  const text = plain(word)
  const halves = Array.from(text, (_, i) => [text.slice(0, i), text.slice(i)] as const)
  return (
    beginnings.has(text) ||
    (text.length > 5 && beginnings.has(text.slice(0, -2))) ||
    [text, text.replace(/s$/, ''), text.slice(1)].some((one) => headings.has(one)) ||
    halves.some(([, end]) => headings.has(`*${end}`)) ||
    // But "Applewhite" is somebody.
    (!isCapitalized(word) && halves.some((both) => both.every((half) => beginnings.has(half))))
  )
}

/** Whether any three letters of a word follow each other in some name, too. */
function hasLettersOfName(word: string): boolean {
  const text = plain(word)
  const { lettersOfNames } = lists()
  // Where there are no capitals, one character can be a name.
  if (!/^[a-z]*$/.test(text)) return text.length > 1 || /\p{Lo}/u.test(text)
  return text.length > 3 && text.length < 13 && threesOf(text).every((letters) => lettersOfNames.has(letters))
}

/** "mchen". */
function isLogin(word: string): boolean {
  return word.length > 4 && lists().names.has(plain(word).slice(1))
}

/** As the lists are written: in small letters, without accents. */
function plain(word: string): string {
  return spellingsOf(word)[0]!
}

function threesOf(word: string): string[] {
  return Array.from(word, (_, i) => `^${word}$`.slice(i, i + 3))
}

function beginningsOf(word: string): string[] {
  return Array.from(word.slice(2), (_, i) => word.slice(0, i + 3))
}

function listOf(text: string): Set<string> {
  const lines = plain(text).split('\n')
  return new Set(lines.flatMap((line) => (line.startsWith('#') ? [] : line.split(' '))).filter(Boolean))
}
