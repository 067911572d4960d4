import { visitOf } from '../../shared/people-in-names'

// Whose a mask is, where only many files together show which words of names and folders tell it: the folder of
// "001/pred.nii", all numbers of "002_S_0295_pred.nii".

/** What tells a file's case, outermost first. */
export interface Telling {
  /** What not all files of the list have, be it about the case or not. */
  all: string[]
  words: string[]
  /** The words that tell the person and nothing else: numbers and folders, but no visit. */
  sure: string[]
  numbers: string[]
  /** Whether a word ends in two digits, if only with a zero. */
  hasCode: boolean
  visits: string[]
  /** Those words that the name has. */
  inName: string[]
}

interface FileWords {
  path: string
  /** Of the name, then of each folder. */
  levels: string[][]
}

const MAX_FOLDERS = 4

/** Of the files of both lists. `nameOf` gives a file's name without what only says which mask it is. */
export function tellingWords(
  predictions: string[],
  references: string[],
  nameOf: (path: string) => string,
): Map<string, Telling> {
  const wordsOf = (path: string) => ({ path, levels: levelsOf(path, nameOf(path)) })
  const lists = [predictions.map(wordsOf), references.map(wordsOf)] as const
  let best = { apart: -1, telling: new Map<string, Telling>() }
  // Folders count where names don't tell all files apart.
  for (let folders = 0; folders <= MAX_FOLDERS; folders++) {
    const [own, other] = lists.map((files) => countFiles(files, folders)) as [Count, Count]
    const found = [...told(lists[0], folders, own, other), ...told(lists[1], folders, other, own)]
    const cases = new Set(
      found.map(([, { all }], i) => all.length > 0 && `${i < predictions.length} ${all.join(' ')}`),
    )
    // A visit is no case.
    const named = found.filter(([, { all, visits }]) => all.length > visits.length)
    const apart = cases.size - Number(cases.has(false)) + named.length
    if (apart > best.apart) best = { apart, telling: new Map(found) }
  }
  return best.telling
}

/** How many files there are, in how many each word stands, and what the words are made of. */
interface Count {
  files: number
  of: Map<string, number>
  parts: Set<string>
}

function countFiles(files: FileWords[], folders: number): Count {
  const of = new Map<string, number>()
  for (const { levels } of files)
    for (const word of new Set(levels.slice(0, folders + 1).flat())) of.set(word, (of.get(word) ?? 0) + 1)
  return { files: files.length, of, parts: new Set([...of.keys()].flatMap(partsOf)) }
}

function told(files: FileWords[], folders: number, own: Count, other: Count): [string, Telling][] {
  const isInAll = ({ files, of }: Count, word: string) => of.get(word) === files
  // What all files have tells nobody, but "pacientes" does beside a list that has "controles", too.
  const isCommon = (word: string) =>
    isInAll(own, word) && (other.of.has(word) ? isInAll(other, word) : own.files > 1)
  return files.map(({ path, levels }) => {
    const written = levels
      .slice(0, folders + 1)
      .map((words, level) => words.filter((word) => !isCommon(word)).map((word) => ({ word, level })))
      .reverse()
      .flat()
    const all = written.map(({ word }) => word)
    const telling = tellingOf(written.flatMap(({ word, level }) => readWord(word, level === 0, other.parts)))
    const hasCode = all.some((word) => /\d\d$/.test(word))
    // Of a single file nobody knows what all would have.
    return [path, { ...telling, hasCode, all: own.files > 1 ? all : telling.words }]
  })
}

interface Part {
  text: string
  isInName: boolean
  isVisit: boolean
  /** The other list has it, too. */
  isKnown: boolean
  isSure: boolean
  /** A number, or its letters, where only this list has such letters. */
  isOwn: boolean
}

function readWord(word: string, isInName: boolean, known: Set<string>): Part[] {
  const isVisit = isVisitWord(word)
  const parts = partsOf(word)
  const isCode = parts.length > 1
  return parts.map((text) => {
    const isKnown = known.has(text)
    const isSure = !isVisit && (!isInName || isNumber(text) || (isCode && isKnown))
    return { text, isInName, isVisit, isKnown, isSure, isOwn: isCode && !known.has(parts[0]!) }
  })
}

function tellingOf(parts: Part[]): Omit<Telling, 'all' | 'hasCode'> {
  // Beside "P01" the 3 of "thr3" counts something else.
  const isNumbered = parts.some(({ text, isVisit, isOwn }) => isNumber(text) && !isVisit && !isOwn)
  // Letters in a name may describe the file, unless the other list has them, too.
  const telling = parts.filter(
    ({ isSure, isVisit, isKnown, isOwn }) => (isSure || isVisit || isKnown) && !(isNumbered && isOwn),
  )
  const textsOf = (test: (part: Part) => boolean) => telling.filter(test).map(({ text }) => text)
  return {
    words: textsOf(() => true),
    sure: textsOf(({ isSure }) => isSure),
    numbers: textsOf(({ text, isSure }) => isSure && isNumber(text)),
    visits: textsOf(({ isVisit }) => isVisit),
    inName: textsOf(({ isInName }) => isInName),
  }
}

const isNumber = (word: string) => /^\d+$/.test(word)

const DAY = /(?<!\d)((?:19|20)\d\d)([-_.]?)(\d\d)\2(\d\d)(?!\d)/g
/** Years, and the folders of runs. */
const NOBODYS = /^(19|20)\d\d$|[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/gi

function levelsOf(path: string, name: string): string[][] {
  const folders = path.split(/[/\\]/).slice(0, -1).reverse().slice(0, MAX_FOLDERS)
  return [name, ...folders].map((text) =>
    text
      .replace(NOBODYS, ' ')
      .replace(DAY, '$1$3$4')
      .toLowerCase()
      .split(/[_. ]+/)
      // "ses-2" is one word.
      .flatMap((part) => visitOf(part) ?? part.split(/[^\p{L}\p{N}]+/u))
      .filter(Boolean),
  )
}

/** "V1", "antes" and days. */
const isVisitWord = (word: string) => visitOf(word) !== undefined || /^(19|20)\d{6}$/.test(word)

/** "lmc017" is "lmc" and "17"; "t1w" is one word. */
function partsOf(word: string): string[] {
  const [, letters = '', number] = /^(\p{L}*)0*(\d+)$/u.exec(word) ?? []
  return number && !isVisitWord(word) ? [letters, number].filter(Boolean) : [word]
}

/** Whether one says all that the other does, in its order. */
export function agree(one: string[], other: string[]): boolean {
  const [less, more] = one.length < other.length ? [one, other] : [other, one]
  let at = 0
  for (const word of more) if (word === less[at]) at++
  return at === less.length
}

/** Whether both say something, and not the same. */
export function differ(one: string[], other: string[]): boolean {
  return one.length > 0 && other.length > 0 && !agree(one, other)
}
