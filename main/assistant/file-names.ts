import { basename, dirname } from 'node:path/posix'
import { withoutEnding } from '../../shared/files'
import { HELD_BACK, hasUsualName, isOurs, mayNamePeople } from '../privacy'

/** The words and numbers of names that leave by a number: "…1" is the first. */
const numbers = new Map<string, number>()

/** A word, also of "AnaSouza", with the digits behind it; a day such as "12-03-1961"; or digits. */
const PART =
  /(?:\p{Lu}?[\p{Ll}\p{M}]+|\p{Lu}+(?!\p{Ll})|\p{Lo}+)\d*|(?:\d{4}([-._])\d\d\1\d\d|\d\d([-._])\d\d\2\d{4})(?!\d)|\d+/gu
/** Records and days, but not "IM00012". */
const LONG_NUMBER = /(?<!\d)0*[1-9]\d{4}/
/** Of a recording. Who was born on such a day is a child. */
const RECENT_DAY = /^20\d\d(0\d|1[0-2])[0-3]\d$|^[0-3]\d(0\d|1[0-2])20\d\d$/
/** But not "ses" and "T1". */
const WORD = /\p{Lu}\p{L}{2}|\p{L}{4}|\p{Lo}/u
/** "Taylor" and "TAYLOR", but not "ELISA". */
const CAPITAL = /^\p{Lu}(\p{Ll}|\p{Lu}{5})/u
/** "exam_Ackroyd", "N_Ackroyd" and "AckroydN": behind small letters or beside an initial a word with a capital may be somebody's name. */
const CALLED =
  /^([\p{Ll}_ -]+[_ -]|\p{Lu}[_. ]+)\p{Lu}\p{Ll}{2,}(?![\p{L}\d])|^\p{Lu}\p{Ll}{2,}\p{Lu}(?![\p{L}\d])/u

/**
 * The same paths as they may leave: "sub-Souza_T1w.nii" as "sub-…1_T1w.nii". Long numbers and days stay here, but for a recording's day. Beside
 * a usual name, in the same name or in a third of its folder's, so do all days and all words that aren't ours; beside a long number and in
 * "sub-Ackroyd" those with a capital do.
 */
export function withoutPeople(paths: string[]): string[] {
  const inFolders = new Map<string, Set<string>>()
  for (const path of paths) {
    for (let inner = stemOf(path); inner !== '.'; inner = dirname(inner)) {
      const names = inFolders.get(dirname(inner)) ?? new Set()
      inFolders.set(dirname(inner), names.add(basename(inner)))
    }
  }
  const staying = new Set<string>()
  for (const names of inFolders.values()) {
    const areNames = mayNamePeople([...names])
    for (const name of names) for (const part of peopleIn(name, areNames)) staying.add(part)
  }
  for (const part of staying) if (!numbers.has(part)) numbers.set(part, numbers.size + 1)
  return paths.map((path) => byNumber(stemOf(path), staying) + path.slice(stemOf(path).length))
}

function stemOf(path: string): string {
  const stem = withoutEnding(path)
  return hasUsualName(path.slice(stem.length)) ? path : stem
}

/** The words and numbers of a name that may tell who somebody is. With a capital "Taylor" is a name, though it is a word, too. */
function peopleIn(name: string, areNames: boolean): string[] {
  const words = name.split(/[_ ,.-]+/)
  const hasName =
    areNames || hasUsualName(name) || words.some((word) => hasUsualName(word, CAPITAL.test(word)))
  const parts = name.match(PART) ?? []
  const isNumber = (part: string) => {
    const digits = part.replace(/[-._]/g, '')
    return LONG_NUMBER.test(digits) && (hasName || !RECENT_DAY.test(digits))
  }
  const isIdentified = CALLED.test(name) || parts.some(isNumber)
  const mayTell = (part: string) => hasName || (isIdentified && /\p{Lu}/u.test(part))
  const isWord = (part: string) =>
    (WORD.test(part) || hasUsualName(part)) && !isOurs(part.replace(/\d+$/, ''))
  return parts.filter((part) => isNumber(part) || (isWord(part) && mayTell(part)))
}

function byNumber(text: string, staying: { has(part: string): boolean }): string {
  return text.replace(PART, (part) => (staying.has(part) ? `${HELD_BACK}${numbers.get(part)}` : part))
}

/** What comes back, with the names that the person knows: else its code would find no file. */
export function withPeople(text: string): string {
  const hidden = [...numbers.keys()]
  return text.replace(/…(\d+)/g, (told, n) => hidden[n - 1] ?? told)
}

/** The same code as it may leave again. */
export function codeWithoutPeople(code: string): string {
  return code.replace(/"[^"\n]*"|'[^'\n]*'/g, (quoted) => byNumber(quoted, numbers))
}

/** A request calls files as they are told. */
export function promptWithoutPeople(prompt: string, told: string[]): string {
  return told.reduce(
    (text, path) => text.replaceAll(basename(withPeople(path)), () => basename(path)),
    prompt,
  )
}
