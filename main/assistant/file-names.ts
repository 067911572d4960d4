import { basename } from 'node:path/posix'
import { type AssistantContext, MAX_PROMPT_ASSISTENTE } from '../../shared/assistant'
import { withoutEnding } from '../../shared/files'
import { hasUsualName, isOurs, spellingsOf } from '../privacy'

/** A day such as "12-03-1961", a telephone, digits, or a word, also of "AnaSouza". */
const PART =
  /(?:\d{4}([-._])\d\d\1\d\d|\d\d([-._])\d\d\2\d{4})(?!\d)|\d(?:[\s().-]*\d){8,}|\d+|(?:\p{Lu}\p{M}*)?(?:\p{Ll}\p{M}*)+|(?:\p{Lu}\p{M}*)+(?![\p{Ll}\p{M}])|(?:\p{Lo}\p{M}*)+/gu
/** Records and days, but not "IM00012". */
const LONG_NUMBER = /^0*[1-9]\d{4}/
/** Of a recording. Who was born on such a day is a child. */
const RECENT_DAY = /^20\d\d(0\d|1[0-2])[0-3]\d$|^[0-3]\d(0\d|1[0-2])20\d\d$/
/** But not "ses" and "WAIS". */
const WORD = /\p{L}{5}|\p{Ll}{4}|\p{Lu}\p{Ll}{2}|\p{Lo}/u

/** "nback" in "sub-01_task-nback_bold.nii" */
const TASK = /(?<=_task-)[a-z\d]+/gi
/** A word of a request, a path or an address, without the marks around it. */
const TYPED = /[\p{L}\p{N}_](?:[^\s,;:!?()"'“”«»]*[\p{L}\p{M}\p{N}_])?/u

/**
 * Paths as they may leave: "exam_Ackroyd2.csv" as "exam_‹1›2.csv", and what stays here, the first as "‹1›". Of words only those leave that our
 * own texts, the headings or tasks use, and of numbers those of up to four digits. A recording's day leaves, too, if all words beside it do.
 */
export function tellPaths(paths: string[], headings: string[]) {
  const tasks = paths.flatMap((path) => path.match(TASK) ?? [])
  const known = new Set([...headings, ...tasks].flatMap((text) => text.match(PART) ?? []).map(plain))
  const isKnown = (part: string) => known.has(plain(part)) || isOurs(part.normalize('NFC'))
  const staysWord = (part: string) => (WORD.test(part) || hasUsualName(part)) && !isKnown(part)
  const hidden = new Map<string, string>()
  const tellName = (name: string) => {
    const mayBeBirth = name.match(PART)?.some(staysWord)
    return name.replace(PART, (part) => {
      const digits = part.replace(/[\s().-]/g, '')
      const staysNumber = LONG_NUMBER.test(digits) && (mayBeBirth || !RECENT_DAY.test(digits))
      if (!staysNumber && !staysWord(part)) return part
      const number = hidden.get(part) ?? numbered(hidden.size)
      hidden.set(part, number)
      return number
    })
  }
  const told = new Map<string, string>()
  for (const path of paths) {
    const stem = withoutEnding(path, '[a-z]\\w{0,6}')
    const ending = path.slice(stem.length)
    const isTold = !hasUsualName(ending)
    told.set(path, (isTold ? stem : path).split('/').map(tellName).join('/') + (isTold ? ending : ''))
  }
  return { told, ocultos: [...hidden.keys()] }
}

function plain(word: string): string {
  return spellingsOf(word)[0]!
}

function numbered(index: number): string {
  return `‹${index + 1}›`
}

function numbersOf({ ocultos }: AssistantContext, spell: (word: string) => string): Map<string, string> {
  return new Map(ocultos?.map((word, i) => [spell(word), numbered(i)]))
}

/** What comes back, with the names that the person knows: else its code would find no file. */
export function withPeople(text: string, ocultos: string[] = []): string {
  return text.replace(/‹(\d+)›/g, (told, n) => ocultos[n - 1] ?? told)
}

/** The same code as it may leave again: its texts and comments call files as they are told. */
export function codeWithoutPeople(code: string, context: AssistantContext | null): string {
  if (!context) return code
  const files = filesOf(context)
  const hidden = numbersOf(context, String)
  return code.replace(/"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|#[^\n]*/gs, (text) =>
    callAsTold(text, files, PART, (part) => hidden.get(part) ?? part),
  )
}

/**
 * A request calls files as they are told. Behind other words that their names hold back stands how those are told, as in "Friedman (‹3›)": the
 * person may mean a file or a test.
 */
export function promptWithoutPeople(prompt: string, context: AssistantContext | null): string {
  if (!context) return prompt
  const files = filesOf(context)
  const exactly = numbersOf(context, String)
  const nearly = numbersOf(context, plain)
  const explained = callAsTold(prompt, files, TYPED, (word) => {
    const asTold = word.replace(PART, (part) => exactly.get(part) ?? nearly.get(plain(part)) ?? part)
    return asTold === word ? word : `${word} (${asTold})`
  })
  return explained.length > MAX_PROMPT_ASSISTENTE ? callAsTold(prompt, files, TYPED, String) : explained
}

/** How each file is told that a text may call by its path or by its name alone. */
function filesOf({ files, ocultos }: AssistantContext): Map<string, string> {
  const paths = files.flatMap(({ relPath }) => [relPath, basename(relPath)])
  return new Map(paths.map((path) => [withPeople(path, ocultos), path]))
}

/** With the files that a text names as they are told, and the rest of it by `tell`. */
function callAsTold(
  text: string,
  files: Map<string, string>,
  rest: RegExp,
  tell: (part: string) => string,
): string {
  const named = [...files.keys()]
    .filter((name) => /\.\w+$/.test(name) && text.includes(name))
    .sort((a, b) => b.length - a.length)
    .map((name) => `(?<![\\p{L}\\p{N}])${name.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')}(?![\\p{L}\\p{N}])`)
  return text.replace(
    new RegExp([...named, rest.source].join('|'), 'gu'),
    (part) => files.get(part) ?? tell(part),
  )
}
