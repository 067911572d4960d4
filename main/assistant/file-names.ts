import { basename } from 'node:path/posix'
import { MAX_PROMPT_ASSISTENTE } from '../../shared/assistant'
import { withoutEnding } from '../../shared/files'
import { hasUsualName, isOurs, plain } from '../privacy'

/** What names are made of: a day as "12-03-1961", a telephone, other digits, or a word. "AnaSouza" has two. */
const PART =
  /(?:\d{4}([-._])\d\d\1\d\d|\d\d([-._])\d\d\2\d{4})(?!\d)|\d(?:[\s().-]*\d){8,}|\d+|(?:\p{Lu}\p{M}*)?(?:\p{Ll}\p{M}*)+|(?:\p{Lu}\p{M}*)+(?![\p{Ll}\p{M}])|(?:\p{Lo}\p{M}*)+/gu
/** Of five digits or more, as records and days have. The zeros of "IM00012" don't count. */
const LONG_NUMBER = /^0*[1-9]\d{4}/
/** Since 2000: a recording's, or a child's birth. */
const RECENT_DAY = /^20\d\d(0\d|1[0-2])[0-3]\d$|^[0-3]\d(0\d|1[0-2])20\d\d$/
/** As long as a name: "lima", "Ana" and "SOUZA", but not "ses" and "WAIS". */
const LONG_WORD = /\p{Ll}{4}|\p{Lu}\p{Ll}{2}|\p{Lu}{5}|\p{Lo}/u

/** With one, "Koch" is a name, though it is a word, too. */
const CAPITAL = /^\p{Lu}/u
/** "nback" and "preproc" in "sub-01_task-nback_desc-preproc_bold.nii" */
const LABEL = /(?<=_(?:task|acq|space|desc)-)[a-z\d]+/gi
/** A word of a request, a path or an address, without the marks around it. */
const TYPED = /[\p{L}\p{N}_](?:[^\s,;:!?()"'“”«»]*[\p{L}\p{M}\p{N}_])?/u

/**
 * Paths as they may leave, "exam_Ackroyd2.csv" as "exam_‹1›2.csv", and what "‹1›", "‹2›" and so on stand for.
 * - A word leaves if it is short and no usual name, or if the headings, BIDS labels or our own texts use it.
 * - A number leaves if it has up to four digits. A day since 2000 does, too, if all words beside it do.
 * - A file's ending leaves, unless it is a usual name. Folders have none: their paths end in "/".
 */
export function tellPaths(paths: string[], headings: string[]) {
  const labels = paths.flatMap((path) => path.match(LABEL) ?? [])
  const known = new Set([...headings, ...labels].flatMap((text) => text.match(PART) ?? []).map(plain))
  const staysWord = (part: string) => {
    // Some systems write "é" as two characters.
    const word = part.normalize('NFC')
    return (
      (LONG_WORD.test(word) || hasUsualName(word, CAPITAL.test(word))) &&
      !known.has(plain(word)) &&
      !isOurs(word)
    )
  }
  const hidden = new Map<string, string>()
  const tellName = (name: string) => {
    const mayBeBirth = name.match(PART)?.some(staysWord)
    return name.replace(PART, (part) => {
      const digits = part.replace(/\D/g, '')
      const staysNumber = LONG_NUMBER.test(digits) && (mayBeBirth || !RECENT_DAY.test(digits))
      if (!staysNumber && !staysWord(part)) return part
      const number = hidden.get(part) ?? numbered(hidden.size)
      hidden.set(part, number)
      return number
    })
  }
  const tellPath = (path: string) => {
    const stem = withoutEnding(path, '[a-z]\\w{0,6}')
    const ending = path.slice(stem.length)
    const tell = (names: string) => names.replace(/[^/]+/g, tellName)
    return hasUsualName(ending) ? tell(path) : tell(stem) + ending
  }
  const told = new Map(paths.map((path) => [path, tellPath(path)]))
  return { told, ocultos: [...hidden.keys()] }
}

function numbered(index: number): string {
  return `‹${index + 1}›`
}

function numbersOf(ocultos: string[], spell: (word: string) => string): Map<string, string> {
  return new Map(ocultos.map((word, i) => [spell(word), numbered(i)]))
}

/** What comes back, with the names that the person knows: else its code would find no file. */
export function withPeople(text: string, ocultos: string[]): string {
  return text.replace(/‹(\d+)›/g, (told, n) => ocultos[n - 1] ?? told)
}

/** The same code as it may leave again: its texts and comments call files as they are told. */
export function codeWithoutPeople(code: string, told: string[], ocultos: string[]): string {
  const files = filesOf(told, ocultos)
  const hidden = numbersOf(ocultos, String)
  return code.replace(/"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|#[^\n]*/gs, (text) =>
    callAsTold(text, files, PART, (part) => hidden.get(part) ?? part),
  )
}

/**
 * A request calls files as they are told. Any other word stays, and if a file's name hides it, its number follows, as in "Friedman (‹3›)": the
 * person may mean the file or the test.
 */
export function promptWithoutPeople(prompt: string, told: string[], ocultos: string[]): string {
  const files = filesOf(told, ocultos)
  const exactly = numbersOf(ocultos, String)
  const nearly = numbersOf(ocultos, plain)
  const explained = callAsTold(prompt, files, TYPED, (word) => {
    const asTold = word.replace(PART, (part) => exactly.get(part) ?? nearly.get(plain(part)) ?? part)
    return asTold === word ? word : `${word} (${asTold})`
  })
  return explained.length > MAX_PROMPT_ASSISTENTE ? callAsTold(prompt, files, TYPED, String) : explained
}

/** How each file is told that a text may call by its path or by its name alone. */
function filesOf(told: string[], ocultos: string[]): Map<string, string> {
  const paths = told.flatMap((path) => [path, basename(path)])
  return new Map(paths.map((path) => [withPeople(path, ocultos), path]))
}

/** A text that calls files as they are told; what `rest` finds besides them is told by `tell`. */
function callAsTold(
  text: string,
  files: Map<string, string>,
  rest: RegExp,
  tell: (part: string) => string,
): string {
  const named = [...files.keys()]
    .filter((name) => /\.\w+$/.test(name) && text.includes(name))
    .sort((a, b) => b.length - a.length)
    .map((name) => name.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'))
  return text.replace(
    new RegExp([...named, rest.source].join('|'), 'gu'),
    (part) => files.get(part) ?? tell(part),
  )
}
