import { basename, dirname } from 'node:path/posix'
import { withoutEnding } from '../../shared/files'
import { accountsIn, HELD_BACK, hasUsualName, isOurs, mayNamePeople } from '../privacy'

/** The words and numbers of names that leave by a number: "…1" is the first. */
const numbers = new Map<string, number>()

/** Also those of "AnaSouza". Long numbers are records and days of birth, but neither "IM00012" nor a recording's day, as "20240105". */
const PART =
  /\p{Lu}?[\p{Ll}\p{M}]+|\p{Lu}+(?!\p{Ll})|\p{Lo}+|(?<!\d|20\d{6}[_T-])(?!20\d\d(?:0\d|1[0-2])[0-3]\d(?!\d))0*[1-9]\d{4,}/gu

/**
 * In the names of files and folders usual names and long numbers leave by a number: "sub-Souza_T1w" as "sub-…1_T1w". Beside them, and where a
 * third of a folder's files hold names, other words may be rarer names: only short ones and words of ours are told.
 */
export function withoutPeople(paths: string[]): string[] {
  const inFolders = new Map<string, Set<string>>()
  for (const path of paths) {
    for (let inner = path; inner !== '.'; inner = dirname(inner)) {
      const names = inFolders.get(dirname(inner)) ?? new Set()
      inFolders.set(dirname(inner), names.add(withoutEnding(basename(inner))))
    }
  }
  const areNames = new Map(Array.from(inFolders, ([folder, names]) => [folder, mayNamePeople([...names])]))
  const staying = new Set<string>()
  const told = (path: string): string => {
    const folder = dirname(path)
    // What stays here of a folder's name does so in those of its files, too.
    const before = folder === '.' ? '' : `${told(folder)}/`
    const name = basename(path)
    for (const part of peopleIn(name, areNames.get(folder))) {
      staying.add(part)
      if (!numbers.has(part)) numbers.set(part, numbers.size + 1)
    }
    return before + byNumber(name, staying)
  }
  return paths.map((path) => {
    const stem = withoutEnding(path)
    const ending = path.slice(stem.length)
    return hasUsualName(ending) ? told(path) : told(stem) + ending
  })
}

/** The words and numbers of a name that may tell who somebody is. */
function peopleIn(name: string, areNames?: boolean): string[] {
  const parts = name.match(PART) ?? []
  const hasName = hasUsualName(name.replaceAll('_', ' '))
  const mayBeRare = areNames || hasName || parts.some((part) => /\d/.test(part))
  const isPerson = (part: string) =>
    /\d/.test(part) ||
    (hasName && hasUsualName(part)) ||
    accountsIn(part).length > 0 ||
    (mayBeRare && /\p{Lu}\p{L}{2}|\p{L}{4}/u.test(part))
  return parts.filter((part) => isPerson(part) && !isOurs(part))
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
