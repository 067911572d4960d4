import moments from '../r-library/lib/data/moment-words.tsv?raw'
import table from '../r-library/lib/data/numbered-words.tsv?raw'
import { formsOf } from './identifiers'

// Whom the names of single files tell, where no table says which people there are. The R library judges alike
// (r-library/lib/statistics/codes-in-names.R).

/** Whom a file names. */
export interface Named {
  /** Such as "sub-01", "P05" and "LMC 017". */
  code: string
  forms: string[]
  letters: string
  /** The letters may be any word. */
  isWord: boolean
}

/** What all copied discs have in P05/DICOM/PA000001/ST000001/SE000003/IM000001. A second patient on one is somebody else. */
const OF_DISC = /(?<=[/\\]dicom[/\\])((PA0{5}1|(ST|SE)\d+)[/\\])+/i

/** By its own name, else by its folders'. */
export function namedIn(path: string): Named | null {
  const [name = '', ...folders] = path.replace(OF_DISC, '').split(/[/\\]/).reverse()
  const subject = [name, ...folders.slice(0, 5)].map(subjectIn).find(Boolean)
  const inName = subject ?? codeIn(name)
  const inFolders = folderCode(folders)
  // In P05/V01_T1.nii the name has only the visit's.
  const own = inName && inFolders && !subject && tells('visit', inName) ? undefined : inName
  const code = own ?? inFolders
  if (!code) return null
  // "Paciente 07" is person 07.
  const isPerson = !subject && tells('person', code)
  const id = isPerson ? code.replace(/^\D+/, '') : code
  const letters = id.toLowerCase().replace(/^sub-|[-_ ]*[\d-]+$/g, '')
  return { code, forms: formsOf(id), letters, isWord: !subject && !isPerson && (!own || tells('file', code)) }
}

/** Such as "v1", "ses2" and "antes": by the file's own name, else by the nearest folder within the person's. */
export function visitOf(path: string): string | undefined {
  const [name = '', ...folders] = path.replace(OF_DISC, '').split(/[/\\]/).reverse()
  const person = folders.findIndex((folder) => subjectIn(folder) ?? folder === folderCode(folders))
  const visit = [...name.split(/[_. ]+/), ...folders.slice(0, Math.max(0, person))].find(
    (text) => tells('visit', text) || PHASE.test(text.toLowerCase()),
  )
  return visit
    ?.toLowerCase()
    .replace(/[-_ ]+0*/g, '')
    .replace(/(?<!\d)0+(?=\d)/, '')
}

/** "P17" and "LMC-017" are 17, but C04 isn't P04. */
export function areOne(one: Named | null, other: Named | null): boolean {
  if (!one || !other) return false
  return other.forms.includes(one.forms[0]!) || one.forms.includes(other.forms[0]!)
}

/** Whether both name somebody, and not the same. "exame07" and "lesao07" don't: there the letters tell what the file is. */
export function areOthers(one: Named | null, other: Named | null): boolean {
  if (!one || !other || areOne(one, other)) return false
  return one.letters === other.letters || (!one.isWord && !other.isWord)
}

function subjectIn(name: string): string | undefined {
  return /(?:^|_)sub-([a-z0-9]+)(?=[_.]|$)/i.exec(name)?.[0].replace(/^_?sub/i, 'sub')
}

/**
 * Of the nearest folder that can't be a visit, a series or a scan of the person above it. Whose computer it is says
 * nothing.
 */
function folderCode(folders: string[]): string | undefined {
  const isPerson = (folder: string) => tells('person', folder)
  const codes = folders
    .slice(0, 4)
    .filter((_, level) => !/^(home|users)$/i.test(folders[level + 1] ?? ''))
    .filter((folder) => (isPerson(folder) || /^\p{L}{1,4}[-_ ]?\d{2,}$/u.test(folder)) && codeIn(folder))
  const sure = codes.find((code) => isPerson(code) || !(tells('within', code) || tells('file', code)))
  return sure ?? codes.at(-1)
}

/** The first number that may be a person's, with the letters before it: no date, visit, sequence or the like. */
function codeIn(name: string): string | undefined {
  const text = name.replace(/(19|20)\d\d([-_.]?)\d\d\2\d\d(?!\d)|\d+(\.\d+){2,}/g, ' ')
  const codes = text.match(/(?<![\p{L}\p{N}])(\p{L}+[-_ ]?)?\d+(-\d{2,})*(?![\p{L}\p{N}])/gu) ?? []
  // A single digit counts things, unless the name begins with it.
  return codes.find((code) => !tells('other', code) && (!/^\d$/.test(code) || text.startsWith(code)))
}

/** Whether letters and a number tell something "other" than a person, or by the letters what the "file" is. */
function tells(what: keyof typeof WORDS, code: string): boolean {
  return WORDS[what].test(code.toLowerCase().replace(/[-_ ]/g, ''))
}

const WORDS = {
  other: patternOf('other', 'session'),
  file: patternOf('file'),
  person: patternOf('person'),
  within: patternOf('within'),
  visit: patternOf('visit', 'session'),
}

const PHASE = new RegExp(`^(${rowsOf(moments, 'phase').join('|')})`, 'u')

function patternOf(...kinds: string[]): RegExp {
  return new RegExp(`^(${rowsOf(table, ...kinds).join('|')})$`)
}

/** The patterns, which stand last, of some kinds. */
function rowsOf(text: string, ...kinds: string[]): string[] {
  const rows = text.split('\n').map((line) => line.split('\t'))
  return rows.filter(([kind = '']) => kinds.includes(kind)).map((row) => row.at(-1)!)
}
