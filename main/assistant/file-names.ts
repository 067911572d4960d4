import { basename, dirname } from 'node:path/posix'
import { withoutEnding } from '../../shared/files'
import { accountsIn, HELD_BACK, hasUsualName, isCode, isOurs, mayNamePeople } from '../privacy'

/** What files and folders are really called that a request tells by a number: "…1" is the first. Only the person reads it. */
const hidden: string[] = []
/** Records and days of birth, but not "IM00012". */
const LONG_NUMBER = /[1-9]\d{4,}/g

/**
 * Files and folders that are called after somebody leave by a number: "Ana_Souza/T1.nii" as "…1/T1.nii", and of "sub-48213_T1w" the
 * "48213" does. Beside a long number, and where a quarter of a folder's names hold usual ones, a word may be a rarer name: only short codes
 * and words of ours are told. What begins like such a folder leaves by a number, too: "sub-SouzaA/sub-SouzaA_T1w.nii".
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
    const [folder, name] = [dirname(path), basename(path)]
    const before = folder === '.' ? '' : `${told(folder)}/`
    const short = name.replace(LONG_NUMBER, '0')
    const mayBeRare =
      (areNames.get(folder) || short !== name) && !isCode(short) && !isOurs(name.replace(/\d/g, ''))
    const isLikeFolder = folder.split('/').some((above) => hidden.includes(above) && name.startsWith(above))
    const stays = namesSomebody(name) || mayBeRare || isLikeFolder
    return before + (stays ? numberFor(name) : name.replace(LONG_NUMBER, numberFor))
  }
  return paths.map((path) => {
    const ending = path.slice(withoutEnding(path).length)
    return namesSomebody(ending) ? told(path) : told(withoutEnding(path)) + ending
  })
}

/** The same text with the names that the person knows. */
export function withPeople(text: string): string {
  return text.replace(/…(\d+)/g, (told, n) => hidden[n - 1] ?? told)
}

function namesSomebody(name: string): boolean {
  return hasUsualName(name.replaceAll('_', ' ')) || accountsIn(name).length > 0
}

function numberFor(name: string): string {
  if (!hidden.includes(name)) hidden.push(name)
  return `${HELD_BACK}${hidden.indexOf(name) + 1}`
}
