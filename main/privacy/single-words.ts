import familyNameList from './family-names.txt?raw'
import givenNameList from './given-names.txt?raw'
import headedNameList from './headed-names.txt?raw'
import headingWords from './heading-words.txt?raw'
import { spellingsOf } from './names'
import shortNameList from './short-names.txt?raw'
import testNameList from './test-names.txt?raw'
import kindList from './word-kinds.txt?raw'

/** What words are known by. */
interface Lists {
  /** What tables are headed with, in several languages; "*" stands for what comes before an ending. */
  headings: Set<string>
  /** "temp" is as well known as "temperature". */
  beginnings: Set<string>
  /** The usual ones; "+" marks what is a word, too. */
  givenNames: Set<string>
  names: Set<string>
  /** The same without what only tests are called. */
  people: Set<string>
  /** Of all names, those with which tables are hardly headed. */
  ratherNames: Set<string>
  /** What tests, scales and markers are called after; "+" marks who else may be meant. */
  tests: Set<string>
  /** Months, colours and more; "+" marks who else may be meant. */
  kinds: Set<string>[]
  /** How often four letters follow each other in names, and in words of tables. */
  lettersOfNames: Letters
  lettersOfHeadings: Letters
}

class Letters {
  private readonly times = new Map<string, number>()
  private total = 0

  /** `unseen` is the share of what stands in none of the words. */
  constructor(
    words: Iterable<string>,
    private readonly unseen: number,
  ) {
    for (const word of words) {
      for (const letters of foursOf(word)) {
        this.times.set(letters, (this.times.get(letters) ?? 0) + 1)
        this.total++
      }
    }
  }

  shareOf(letters: string): number {
    return (this.times.get(letters) ?? 0) / this.total + this.unseen
  }
}

let read: Lists | undefined

/** Made when first needed, as it takes a while. */
function lists(): Lists {
  read ??= makeLists()
  return read
}

function makeLists(): Lists {
  const tests = listOf(testNameList)
  const shortNames = listOf(shortNameList)
  const givenNames = new Set([...listOf(givenNameList), ...shortNames])
  const listed = [...givenNames, ...listOf(familyNameList)]
  const people = new Set(listed.map((word) => word.replace('+', '')))
  // "Navon" is in no list of names, but may be somebody beside others.
  const names = new Set([...listed, ...[...tests].filter((word) => word.endsWith('+'))])
  const ofTests = [...tests].filter((word) => !word.endsWith('+') || !people.has(word.replace('+', '')))
  const ofKinds = [...listOf(kindList)].filter((word) => !word.endsWith('+'))
  const headings = new Set([
    ...listOf(headingWords),
    ...ofKinds,
    ...ofTests.map((word) => word.replace('+', '')),
  ])
  // "Beck" alone is a scale.
  const headedNames = new Set([...listOf(headedNameList), ...tests])
  return {
    headings,
    beginnings: new Set([...headings].flatMap((word) => (word.startsWith('*') ? [] : beginningsOf(word)))),
    givenNames,
    names,
    people,
    ratherNames: new Set([...people].filter((word) => !headedNames.has(word))),
    tests,
    kinds: kindList.split('\n').map(listOf),
    // What stands in neither list abbreviates more often than it names somebody, and "Guigui" is made like no other name.
    lettersOfNames: new Letters(
      [...names].filter((word) => !shortNames.has(word)),
      3.5e-6,
    ),
    lettersOfHeadings: new Letters(headings, 5e-6),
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

/** Whether some are called so, be it a word as "rosa", "mark" and "green" are. */
export function isName(word: string): boolean {
  return isOneOf(lists().names, word)
}

/** Whether a test, a scale or a marker is called so, be it after somebody. */
export function isOfTest(word: string): boolean {
  return isOneOf(lists().tests, word)
}

/** Whether a test is called so, and hardly anybody: "Stroop" and "Beck", but not "Simon". */
export function isRatherOfTest(word: string): boolean {
  return lists().tests.has(plain(word))
}

/** Whether a test is called so, and nobody: "Stroop" and "Navon", but neither "Beck" nor "Simon". */
export function isOnlyOfTest(word: string): boolean {
  return isOfTest(word) && !lists().people.has(plain(word))
}

/** Whether a word alone above a column is rather somebody, as "Rose" and "Hill" are, than something, as "price" and "ward". */
export function isRatherName(word: string): boolean {
  return lists().ratherNames.has(plain(word)) && (word.length > 2 || isCapitalized(word))
}

/** The kinds that a word is of: "Green" is a colour, if it names nobody. */
export function kindsOf(word: string): Set<string>[] {
  return lists().kinds.filter((kind) => isOneOf(kind, word))
}

/** The kinds of a word that nobody is called by: "red" is a colour in any case. */
export function kindsShownBy(word: string): Set<string>[] {
  return lists().kinds.filter((kind) => kind.has(plain(word)))
}

export function isGivenName(word: string): boolean {
  return isOneOf(lists().givenNames, word)
}

/**
 * Whether a word may be a name, unusual ones included. No rule tells "Yorrana" from "Varroa", but headings are mostly made of
 * the same words, and in "psqi" and "fustat" letters follow each other otherwise than in names.
 */
export function mayBeName(word: string): boolean {
  if (isName(word)) return !isHeadingWord(word) && (word.length > 2 || isCapitalized(word))
  return !isKnown(word) && (readsLikeName(word) || isLogin(word))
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
    [text, text.replace(/s$/, '')].some((one) => headings.has(one)) ||
    // But "jpinto" is somebody.
    (headings.has(text.slice(1)) && !isName(text.slice(1))) ||
    halves.some(([, end]) => headings.has(`*${end}`)) ||
    // But "Applewhite" is somebody.
    (!isCapitalized(word) && halves.some((both) => both.every((half) => headings.has(half))))
  )
}

/**
 * Whether letters follow each other as in names rather than as in words of tables. So three in four names that aren't listed are
 * taken for one, and one in six words.
 */
export function readsLikeName(word: string): boolean {
  const text = plain(word)
  // "ΔΔCt" is a measure.
  if (/\p{Script=Greek}/u.test(text) && /[a-z]/.test(text)) return false
  // Where there are no capitals, one character can be a name.
  if (!/^[a-z]*$/.test(text)) return text.length > 1 || /\p{Lo}/u.test(text)
  const { lettersOfNames, lettersOfHeadings } = lists()
  const ratios = foursOf(text).map(
    (letters) => lettersOfNames.shareOf(letters) / lettersOfHeadings.shareOf(letters),
  )
  // Up to four letters abbreviate, unless they are written as "Inga".
  const isLong = text.length > 4 || (text.length === 4 && isCapitalized(word))
  return isLong && ratios.reduce((product, ratio) => product * ratio, 1) > 1
}

/** "mchen". */
function isLogin(word: string): boolean {
  return word.length > 4 && !isKnown(word) && lists().names.has(plain(word).slice(1))
}

function isOneOf(names: Set<string>, word: string): boolean {
  return names.has(plain(word)) || names.has(`${plain(word)}+`)
}

const plainWords = new Map<string, string>()

/** As the lists are written: in small letters, without accents. The same words come again and again. */
function plain(word: string): string {
  const known = plainWords.get(word)
  if (known !== undefined) return known
  const [text] = spellingsOf(word) as [string]
  if (plainWords.size > 10_000) plainWords.clear()
  plainWords.set(word, text)
  return text
}

/** With its ends marked, and without the mark of a name that is a word. */
function foursOf(word: string): string[] {
  const text = `^${word.replace('+', '')}$`
  return Array.from({ length: text.length - 3 }, (_, i) => text.slice(i, i + 4))
}

function beginningsOf(word: string): string[] {
  return Array.from(word.slice(2), (_, i) => word.slice(0, i + 3))
}

function listOf(text: string): Set<string> {
  const lines = spellingsOf(text)[0]!.split('\n')
  return new Set(lines.flatMap((line) => (line.startsWith('#') ? [] : line.split(' '))).filter(Boolean))
}
