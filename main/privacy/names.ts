import { wordsFor } from './name-words'
import { isPlaceholder } from './placeholders'

/** Writing without blanks between words, in which one character can be a name. */
export const UNSPACED = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}]`

const PARTICLES = wordsFor('particle')
const TITLES = wordsFor('title')

const LETTERS: Record<string, string> = {
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  ł: 'l',
  đ: 'd',
  ð: 'd',
  þ: 'th',
  ı: 'i',
}
const UMLAUTS: Record<string, string> = { ä: 'ae', ö: 'oe', ü: 'ue', å: 'aa', ø: 'oe' }

/** In lower case and without accents. */
export function plain(text: string): string {
  return spellingsOf(text)[0]!
}

/** The plain text; "ü" also as "ue", where there is one. */
export function spellingsOf(text: string): string[] {
  const lower = text.normalize('NFKC').toLowerCase()
  const bare = (one: string) =>
    one
      .replace(/[ßæœøłđðþı]/g, (letter) => LETTERS[letter]!)
      .normalize('NFKD')
      .replace(/\p{M}/gu, '')
  return [...new Set([bare(lower), bare(lower.replace(/[äöüåø]/g, (letter) => UMLAUTS[letter]!))])]
}

/**
 * The words of a name as DICOM files write it, "Yamada^Tarou=山田^太郎", in each spelling: without particles, titles and
 * single letters, but for scripts in which one character is a name.
 */
export function wordsOfName(name: string): string[] {
  return writingsOf(name).flatMap(({ family, given }) => [...family, ...given].flatMap(spellingsOf))
}

export function writingsOf(name: string): { family: string[]; given: string[] }[] {
  return name.split(/[=\\]/).map((text) => {
    const writing = isPlaceholder(text) ? '' : text
    const [family = [], ...given] = writing.split('^').slice(0, 3).map(wordsOfPart)
    return { family, given: given.flat() }
  })
}

function wordsOfPart(part: string): string[] {
  const words = part.split(/[^\p{L}\p{M}]+/u).filter(isName)
  const own = words.filter((word) => !PARTICLES.has(word.toLowerCase()))
  // "de Souza" is called Souza, and "Le" is called Le.
  return own.length ? own : words
}

const UNSPACED_WORD = new RegExp(`^${UNSPACED}+$`, 'u')

/** Alone, "NA" says that there is no name; "Li^Na" is one. */
function isName(word: string): boolean {
  if (UNSPACED_WORD.test(word)) return true
  return word.length > 1 && !TITLES.has(word.toLowerCase()) && !(word.length > 3 && isPlaceholder(word))
}

/** A word, an initial or a number of a name. */
export interface NameWord {
  /** Also joined with its neighbours: "Xiao Ming" and "Xiaoming" are one name. */
  forms: string[]
  /** Of a word that is written out. */
  initial: string
  latin: boolean
}

/** The words of a name as DICOM files write it, by which it is compared with others. */
export function comparedWords(name: string): NameWord[] {
  return name.split('=').flatMap((writing) => {
    if (isPlaceholder(writing)) return []
    // Some hold a whole text where the name should be.
    const parts = writing
      .slice(0, 256)
      .split('^')
      .map((part) => part.match(/[\p{L}\p{M}\p{N}]+/gu) ?? [])
    const all = parts.flat().map((word) => word.toLowerCase())
    // "de Souza" is called Souza, and "Le" is called Le; so are "Dr. Souza", and who is "MS" for short.
    const particles = parts.flatMap((words) => {
      const ones = words.map((word) => PARTICLES.has(word.toLowerCase()))
      return ones.includes(false) ? ones : ones.map(() => false)
    })
    const telling = all.map((word, i) => !particles[i] && !(word.length > 3 && isPlaceholder(word)))
    const untitled = telling.map((tells, i) => tells && !TITLES.has(all[i]!))
    const chosen = untitled.includes(true) ? untitled : telling
    return all.flatMap((_, i) => (chosen[i] ? [nameWord(all, i)] : []))
  })
}

function nameWord(words: string[], at: number): NameWord {
  const spellings = spellingsOf(words[at]!)
  const [word = ''] = spellings
  const latin = /^[a-z0-9]/.test(word)
  // "II" is a twin's number.
  const isWrittenOut = latin && word.length > 1 && !/\d|^[ivx]+$/.test(word)
  return {
    forms: [...new Set([...spellings, ...runsAround(words, at).map(looseSpelling)])],
    initial: isWrittenOut ? word[0]! : '',
    latin,
  }
}

/** The word at a place, and joined with one or two neighbours. */
function runsAround(words: string[], at: number): string[] {
  const runs = [1, 2, 3].flatMap((size) =>
    Array.from({ length: size }, (_, k) => words.slice(Math.max(at - k, 0), at - k + size)),
  )
  // "S1 2" isn't "S12".
  return runs.map((run) => run.join(' ').replace(/(?<!\d) | (?!\d)/g, ''))
}

/** One for "Müller", "Mueller" and "Muller", and for "S01" and "S1". */
function looseSpelling(word: string): string {
  return plain(word)
    .replace(/(?<=[ou])e(?=[a-z])|(?<=a)[ae](?=[a-z])/g, '')
    .replace(/(?<!\d)0+(?=\d)/g, '')
}
