import { basename } from 'node:path/posix'
import { MAX_PROMPT_ASSISTENTE } from '../../shared/assistant'
import { withoutEnding } from '../../shared/files'
import { HELD_BACK, hasUsualName, isOurs, spellingsOf } from '../privacy'

/** The words and numbers of names that leave by a number: "…1" is the first. */
const numbers = new Map<string, number>()

/** A day such as "12-03-1961"; a telephone; a word, also of "AnaSouza", with the digits behind it; or digits. */
const PART =
  /(?:\d{4}([-._])\d\d\1\d\d|\d\d([-._])\d\d\2\d{4})(?!\d)|\d(?:[\s().-]*\d){8,}|(?:\p{Lu}?[\p{Ll}\p{M}]+|\p{Lu}+(?!\p{Ll})|\p{Lo}+)\d*|\d+/gu
/** Records and days, but not "IM00012". */
const LONG_NUMBER = /(?<!\d)0*[1-9]\d{4}/
/** Of a recording. Who was born on such a day is a child. */
const RECENT_DAY = /^20\d\d(0\d|1[0-2])[0-3]\d$|^[0-3]\d(0\d|1[0-2])20\d\d$/
/** But not "ses" and "WAIS". */
const WORD = /\p{L}{5}|\p{Ll}{4}|\p{Lu}\p{Ll}{2}|\p{Lo}/u

/**
 * Gives paths as they may leave: "exam_Ackroyd_T1w.nii" as "exam_…1_T1w.nii". Of words only those leave that our own texts or these headings use,
 * and of numbers those of up to four digits. A recording's day leaves, too, if all words beside it do.
 */
export function pathTellerOf(headings: string[]): (path: string) => string {
  const told = new Set(headings.flatMap((heading) => heading.match(PART) ?? []).map(plain))
  const staysWord = (part: string) =>
    (WORD.test(part) || hasUsualName(part)) && !isOurs(part.replace(/\d+$/, '')) && !told.has(plain(part))
  const tellName = (name: string) => {
    const mayBeBirth = name.match(PART)?.some(staysWord)
    return name.replace(PART, (part) => {
      const digits = part.replace(/[\s().-]/g, '')
      const staysNumber = LONG_NUMBER.test(digits) && (mayBeBirth || !RECENT_DAY.test(digits))
      return staysNumber || staysWord(part) ? byNumber(part) : part
    })
  }
  return (path) => {
    const stem = withoutEnding(path, '\\w{1,7}')
    const ending = path.slice(stem.length)
    const [names, rest] = hasUsualName(ending) ? [path, ''] : [stem, ending]
    return names.split('/').map(tellName).join('/') + rest
  }
}

function plain(word: string): string {
  return spellingsOf(word)[0]!
}

function byNumber(part: string): string {
  if (!numbers.has(part)) numbers.set(part, numbers.size + 1)
  return `${HELD_BACK}${numbers.get(part)}`
}

/** What comes back, with the names that the person knows: else its code would find no file. */
export function withPeople(text: string): string {
  const hidden = [...numbers.keys()]
  return text.replace(/…(\d+)/g, (told, n) => hidden[n - 1] ?? told)
}

/** The same code as it may leave again. */
export function codeWithoutPeople(code: string): string {
  return code.replace(/"[^"\n]*"|'[^'\n]*'/g, (quoted) =>
    quoted.replace(PART, (part) => (numbers.has(part) ? byNumber(part) : part)),
  )
}

/**
 * A request calls files as they are told. Behind other words that their names hold back stands how those are told, as in "Friedman (…3)": the
 * person may mean a file or a test.
 */
export function promptWithoutPeople(prompt: string, told: string[]): string {
  const called = told.reduce((text, path) => {
    const name = basename(withPeople(path)).replace(/\W/g, '\\$&')
    return text.replace(new RegExp(`(?<![\\wÀ-ÿ])${name}(?![\\wÀ-ÿ])`, 'g'), () => basename(path))
  }, prompt)
  const hidden = new Map<string, string>()
  for (const number of told.join(' ').match(/…\d+/g) ?? []) {
    const word = withPeople(number)
    if (!hidden.has(plain(word))) hidden.set(plain(word), number)
    hidden.set(word, number)
  }
  const explained = called.replace(/(?<!…\d*)[\p{L}\p{M}\d_-]+/gu, (word) => {
    const asTold = word.replace(PART, (part) => hidden.get(part) ?? hidden.get(plain(part)) ?? part)
    return asTold === word ? word : `${word} (${asTold})`
  })
  return explained.length > MAX_PROMPT_ASSISTENTE ? called : explained
}
