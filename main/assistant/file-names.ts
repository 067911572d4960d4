import { basename, dirname } from 'node:path/posix'
import { withoutEnding } from '../../shared/files'
import { accountsIn, HELD_BACK, hasUsualName, isOurs, mayNamePeople } from '../privacy'

/** What words and numbers of names are that a request tells by a number: "…1" is the first. Only the person reads it. */
const hidden: string[] = []

/** Also those of "AnaSouza". Numbers as long are records and days of birth, but "IM00012" isn't. */
const WORD = /\p{Lu}?[\p{Ll}\p{M}]+|\p{Lu}+(?!\p{Ll})|\p{Lo}+|0*[1-9]\d{4,}/gu

/**
 * In the names of files and folders a usual name, a long number, and a word with a capital that our own texts don't use leave by a number:
 * "sub-Souza_T1w" as "sub-…1_T1w". Beside a usual name, and where a quarter of a folder's files hold one, other words may be rarer names,
 * and leave so, too.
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
  const told = (path: string): string => {
    const folder = dirname(path)
    // What is hidden of a folder's name is hidden in those of its files, too.
    const before = folder === '.' ? '' : `${told(folder)}/`
    return before + tellWords(basename(path), areNames.get(folder))
  }
  return paths.map((path) => {
    const stem = withoutEnding(path)
    return told(stem) + tellWords(path.slice(stem.length))
  })
}

function tellWords(name: string, areNames?: boolean): string {
  const mayBeRare = areNames || hasUsualName(name.replaceAll('_', ' '))
  const stays = (word: string) =>
    /\d/.test(word) ||
    hidden.includes(word) ||
    hasUsualName(word) ||
    accountsIn(word).length > 0 ||
    ((mayBeRare ? word.length > 3 : /^\p{Lu}\p{Ll}{3}/u.test(word)) && !isOurs(word))
  return name.replace(WORD, (word) => (stays(word) ? numberFor(word) : word))
}

/** The same text with the names that the person knows. */
export function withPeople(text: string): string {
  return text.replace(/…(\d+)/g, (told, n) => hidden[n - 1] ?? told)
}

function numberFor(word: string): string {
  if (!hidden.includes(word)) hidden.push(word)
  return `${HELD_BACK}${hidden.indexOf(word) + 1}`
}
