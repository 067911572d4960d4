import { basename, dirname } from 'node:path/posix'
import { withoutEnding } from '../../shared/files'
import { accountsIn, HELD_BACK, hasUsualName, isOurs, mayNamePeople } from '../privacy'

/** What words and numbers of names are that a request tells by a number: "…1" is the first. Only the person reads it. */
const hidden: string[] = []

/** Also those of "AnaSouza". Numbers as long are records and days of birth, but "IM00012" isn't. */
const WORD = /\p{Lu}?[\p{Ll}\p{M}]+|\p{Lu}+(?!\p{Ll})|\p{Lo}+|0*[1-9]\d{4,}/gu

/**
 * In the names of files and folders a usual name, a long number, and a word with a capital that our own texts don't use leave by a number:
 * "sub-Souza_T1w" as "sub-…1_T1w". Beside a usual name, and where a third of a folder's files hold one, other words may be rarer names, and
 * leave so, too.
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
    for (const word of peopleIn(name, areNames.get(folder))) staying.add(word)
    return before + name.replace(WORD, (word) => (staying.has(word) ? numberFor(word) : word))
  }
  return paths.map((path) => {
    const stem = withoutEnding(path)
    const ending = path.slice(stem.length)
    return hasUsualName(ending) ? told(path) : told(stem) + ending
  })
}

/** The words and numbers of a name that may tell who somebody is. */
function peopleIn(name: string, areNames?: boolean): string[] {
  // "Kun" and "yorrana" may be somebody beside "Souza", and "Yorrana" may be anywhere.
  const isBesideName = areNames || hasUsualName(name.replaceAll('_', ' '))
  const rare = isBesideName ? /\p{Lu}\p{Ll}{2}|\p{L}{4}/u : /\p{Lu}\p{Ll}{3}/u
  const mayBeName = (word: string) => hasUsualName(word) || accountsIn(word).length > 0 || rare.test(word)
  return name.match(WORD)?.filter((word) => /\d/.test(word) || (mayBeName(word) && !isOurs(word))) ?? []
}

/** The same text with the names that the person knows. */
export function withPeople(text: string): string {
  return text.replace(/…(\d+)/g, (told, n) => hidden[n - 1] ?? told)
}

function numberFor(word: string): string {
  if (!hidden.includes(word)) hidden.push(word)
  return `${HELD_BACK}${hidden.indexOf(word) + 1}`
}
