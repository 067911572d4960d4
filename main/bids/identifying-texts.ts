import { pause } from '../app'
import type { DicomText, SourcedSeries, WantedText } from '../imaging'
import {
  isPlaceholder,
  literaisProibidos,
  PERFIL,
  plain,
  spellingsOf,
  UNSPACED,
  varrerTexto,
  writingsOf,
} from '../privacy'
import { ORDINARY_WORDS } from './ordinary-words'

/** Words and numbers that are as long are no chance within others. */
const LONG = 5
/** Of so many parts is the longest number that people write: "+55 (11) 91234-5678" has five. */
const MAX_RUN = 6

const keyOf = (etiqueta: string) => `x${etiqueta.replace(/\W/g, '').toLowerCase()}`
const PROFILE = new Map(PERFIL.map((entry) => [keyOf(entry.etiqueta), entry]))

/** Sex, age, size and weight, whose words and numbers are everywhere; so are those of descriptions and codes. */
const EVERYWHERE = new Set(
  'x00100040 x00101010 x00101020 x00101030 x00080100 x00080102 x00080104 x00400007'.split(' '),
)

/** Hospital, department, service and ward: people write them by their initials. */
const PLACES = new Set('x00080080 x00081040 x00321033 x00380300'.split(' '))

/** Texts that de-identification takes away, and names wherever they stand. */
export const identifies: WantedText = (tag, vr, within) => {
  const entry = PROFILE.get(tag)
  if (EVERYWHERE.has(tag) || entry?.opcao === 'descricoes') return false
  if (entry) return entry.acao !== 'manter' && entry.acao !== 'marcar' && entry.vr !== 'UI'
  if (vr === 'UI' || vr === 'CS') return false
  return within || vr === 'PN' || tag.startsWith('x0010')
}

/** What the device says of itself: its maker and model. */
const DEVICE = new Set(['x00080070', 'x00081090'])
const OWN_TEXTS = new Set('x00100010 x00100020 x00101000 x00101001'.split(' '))

/** Fields of a sidecar that people type, by the elements that they come from. */
const TYPED: Record<string, string> = {
  SeriesDescription: 'x0008103e',
  ProtocolName: 'x00181030',
  PulseSequenceDetails: '',
}

/** Recognises the people of a DICOM folder in what its dataset would say. */
export class Recogniser {
  private readonly forbidden = literaisProibidos()

  private constructor(
    private readonly device: Set<string>,
    private readonly everybody: IdentifyingTexts,
  ) {}

  static async of(all: SourcedSeries[]): Promise<Recogniser> {
    const told = all.flatMap(({ tags }) => tags.filter(({ tag }) => DEVICE.has(tag)))
    const device = new Set(told.flatMap(({ value }) => lettersIn(value).map(plain)))
    const everybody = new IdentifyingTexts(device)
    for (const { source } of all) {
      for (const text of source.texts) {
        everybody.add(text)
        await pause.ifDue()
      }
    }
    return new Recogniser(device, everybody)
  }

  /** For the fields of a series' sidecar. */
  forSeries({ source, tags }: SourcedSeries): (field: string, text: string) => boolean {
    const own = new IdentifyingTexts(this.device, true)
    for (const text of source.texts) if (OWN_TEXTS.has(text.tag)) own.add(text)
    return (field, text) => {
      const typedAt = TYPED[field]
      if (varrerTexto(text, '', this.forbidden).length > 0) return true
      if (typedAt === undefined) return this.everybody.areInCode(text)
      // Who converted the series may have read its characters otherwise.
      const texts = [text, tags.find(({ tag }) => tag === typedAt)?.value ?? '']
      return texts.some((one) => this.everybody.areIn(one) || own.areIn(one))
    }
  }

  /** For labels, which may well be called as somebody or something is. */
  haveNumberIn(label: string): boolean {
    return this.everybody.haveNumberIn(label)
  }
}

/** Finds in what people typed at a scanner who was in it, where and when. */
class IdentifyingTexts {
  private readonly words = new Set<string>()
  /** By their first letters. */
  private readonly longWords = new Map<string, Set<string>>()
  /** Of scripts without blanks between words. */
  private readonly unspaced = new Set<string>()
  /** Letters and digits in turn: "hc|0048213". */
  private readonly numbers = new Set<string>()
  private readonly dates = new Set<string>()
  private readonly seen = new Set<string>()

  /**
   * `device` are words that the device says of itself. With `own`, the texts are about the person in the image: initials
   * and numbers of two digits count, too, which are everywhere in a folder of many people.
   */
  constructor(
    private readonly device: Set<string>,
    private readonly own = false,
  ) {}

  add({ tag, vr, text }: DicomText): void {
    // Most series of a folder say the same.
    if (this.seen.has(tag + text)) return
    this.seen.add(tag + text)
    const type = PROFILE.get(tag)?.vr ?? vr
    for (const part of text.split('\\')) {
      if (type === 'PN') this.addName(part, tag.startsWith('x0010'))
      else if (type === 'DA' || type === 'DT') this.addDate(part)
      else if (type === 'TM') this.addNumber(part.replace(/\D/g, '').slice(0, 6), 6)
      else this.addText(part, type === 'SH' || type === 'LO' ? 3 : 4)
      if (PLACES.has(tag)) this.addPlace(part)
    }
  }

  areIn(text: string): boolean {
    // What can't be read can't be judged.
    if (/[\p{Cc}\ufffd]/u.test(text) || /\d+(\.\d+){5}/.test(text)) return true
    return [...spellingsOf(text), ...spellingsOf(withBreaks(text))].some((one) => this.areInSpelling(one))
  }

  /** For what the device says of itself, where a short word or number is a code. */
  areInCode(text: string): boolean {
    // No code has other letters than these: somebody has typed that.
    if (/[^\P{L}A-Za-z]/u.test(text)) return this.areIn(text)
    return this.haveNumberIn(text) || spellingsOf(text).some((one) => this.holdsLongWord(one, this.device))
  }

  haveNumberIn(text: string): boolean {
    return numbersIn(text).some(
      (digits) => digits.length >= LONG && (this.numbers.has(digits) || this.dates.has(digits)),
    )
  }

  private areInSpelling(text: string): boolean {
    const tokens = tokensOf(text)
    return (
      tokens.some((token) => this.words.has(token)) ||
      this.holdsLongWord(text) ||
      [...this.unspaced].some((word) => text.includes(word)) ||
      numbersIn(text).some((digits) => this.numbers.has(digits)) ||
      runsOf(tokens, MAX_RUN).some((run) => this.numbers.has(run.join('|'))) ||
      datesIn(text).some((date) => this.dates.has(date))
    )
  }

  private holdsLongWord(text: string, except?: Set<string>): boolean {
    for (let i = 0; i + LONG <= text.length; i++) {
      for (const word of this.longWords.get(text.slice(i, i + LONG)) ?? []) {
        if (text.startsWith(word, i) && !except?.has(word)) return true
      }
    }
    return false
  }

  private addName(name: string, isPatient: boolean): void {
    for (const { family, given } of writingsOf(name)) {
      for (const word of [...family, ...given]) {
        // An operator may be called as the maker of the device, or "AP" for short.
        const isCommon = this.isOfDevice(word) || (word.length < 3 && this.isOrdinary(word))
        if (isPatient || !isCommon) this.addWord(word)
      }
      const [last = '', ...others] = family.map(plain).reverse()
      const [first = '', ...middle] = given.map(plain)
      if (!last || !first) continue
      for (const joined of [first + last, last + first, first[0] + last, last + first[0]])
        this.addWord(joined)
      if (!this.own) continue
      const [f, m, o, l] = [[first], middle, others.reverse(), [last]].map((words) =>
        words.map((word) => word[0]).join(''),
      )
      for (const initials of [f! + l, f! + m + l, f! + m + o + l, l! + f, l! + f + m, o! + l + f + m])
        this.addInitials(initials)
    }
    this.addNumbers(name, 3)
  }

  /** A number, a place or a comment. */
  private addText(text: string, fewestDigits: number): void {
    if (isPlaceholder(text)) return
    for (const word of lettersIn(text)) {
      if (word.length > 1 && !isPlaceholder(word) && !this.isOrdinary(word)) this.addWord(word)
    }
    for (const spelling of spellingsOf(text)) {
      const tokens = tokensOf(spelling)
      if (tokens.length > 1 && tokens.length <= MAX_RUN && /\d/.test(spelling))
        this.numbers.add(tokens.join('|'))
    }
    this.addNumbers(text, fewestDigits)
    for (const date of datesIn(text.toLowerCase())) if (date.length === 8) this.dates.add(date)
  }

  private addPlace(text: string): void {
    const words = lettersIn(text)
    if (words.length < 2) return
    for (const some of [
      words,
      words.filter((word) => word.length > 3),
      words.filter((word) => /^\p{Lu}/u.test(word)),
    ]) {
      this.addInitials(some.map((word) => plain(word)[0]).join(''))
    }
  }

  private addNumbers(text: string, shortest: number): void {
    for (const digits of numbersIn(text)) this.addNumber(digits, this.own ? Math.min(shortest, 2) : shortest)
  }

  private addNumber(digits: string, shortest: number): void {
    if (digits.length < shortest || /^0*$/.test(digits)) return
    this.numbers.add(digits)
    const significant = digits.replace(/^0+/, '')
    if (significant.length >= LONG) this.numbers.add(significant)
  }

  private addWord(word: string): void {
    for (const spelling of spellingsOf(word)) {
      if (UNSPACED_TEXT.test(spelling)) this.unspaced.add(spelling)
      else if (spelling.length < LONG) this.words.add(spelling)
      else {
        const start = spelling.slice(0, LONG)
        const alike = this.longWords.get(start) ?? new Set()
        this.longWords.set(start, alike.add(spelling))
      }
    }
  }

  private addInitials(letters: string): void {
    if (letters.length > 1 && !this.isOrdinary(letters)) this.words.add(letters)
  }

  private isOrdinary(word: string): boolean {
    return ORDINARY_WORDS.has(plain(word)) || this.isOfDevice(word)
  }

  private isOfDevice(word: string): boolean {
    return this.device.has(plain(word))
  }

  /** As people write it: with two digits of the year, the month first, or without the day or the year. */
  private addDate(text: string): void {
    const [, year, month, day] = /^(\d{4})\D?(\d\d)\D?(\d\d)/.exec(text) ?? []
    if (!year) return
    for (const y of [year, year.slice(2)]) {
      for (const date of [day + month! + y, month! + day + y, y + month + day]) this.dates.add(date)
    }
    for (const date of [month! + year, year + month, day! + month, month! + day]) this.dates.add(date)
    this.dates.add(NAMED + month + year.slice(2))
  }
}

const UNSPACED_TEXT = new RegExp(UNSPACED, 'u')
const TOKENS = new RegExp(`\\d+|${UNSPACED}+|(?:(?!${UNSPACED})\\p{L})+`, 'gu')

/** Runs of letters and of digits. */
function tokensOf(text: string): string[] {
  return text.match(TOKENS) ?? []
}

function lettersIn(text: string): string[] {
  return text.split(/[^\p{L}\p{M}]+/u).filter(Boolean)
}

/** "SouzaAna" holds two words. */
function withBreaks(text: string): string {
  return text.replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ')
}

function runsOf<T>(items: T[], longest: number): T[][] {
  return items.flatMap((_, i) =>
    Array.from({ length: Math.min(longest, items.length - i) }, (_, n) => items.slice(i, i + n + 1)),
  )
}

/** Runs of digits, also those that marks part, as in "48.213" and "(11) 91234-5678". */
function numbersIn(text: string): string[] {
  const found = (text.match(/\d+(?:[^\p{L}\p{N}]{1,2}\d+)*/gu) ?? []).flatMap((group) =>
    runsOf(group.match(/\d+/g)!, MAX_RUN).map((run) => ({ parts: run.length, digits: run.join('') })),
  )
  return found
    .filter(({ parts, digits }) => parts === 1 || digits.length >= LONG)
    .flatMap(({ digits }) => [digits, digits.replace(/^0+(?=\d{5})/, '')])
}

const MONTHS = [
  'jan ene janeiro enero january',
  'feb fev fevereiro febrero february',
  'mar marco marzo march',
  'apr abr abril april',
  'may mai maio mayo',
  'jun junho junio june',
  'jul julho julio july',
  'aug ago agosto august',
  'sep set sept setembro septiembre setiembre september',
  'oct out outubro octubre october',
  'nov novembro noviembre november',
  'dec dez dic dezembro diciembre december',
]
const MONTH_DIGITS = new Map(
  MONTHS.flatMap((names, i) =>
    names.split(' ').map((name) => [name, String(i + 1).padStart(2, '0')] as const),
  ),
)

/** Before a month that is written out, as in "jun21": without it, these are a month and a day. */
const NAMED = 'named '

/** Dates as digits: 5.1.70 gives "050170". */
function datesIn(text: string): string[] {
  const parts = [...text.matchAll(/(\d+)|(\p{L}+)|([^\p{L}\p{N}]+)/gu)].flatMap(([part, digits, word]) => {
    if (digits) return [{ digits: digits.padStart(2, '0'), named: false }]
    const month = word && MONTH_DIGITS.get(word)
    if (month) return [{ digits: month, named: true }]
    return word === 'de' || (!word && part.length <= 3) ? [] : [null]
  })
  return runsOf(parts, 3).flatMap((run) => {
    if (run.includes(null)) return []
    const digits = run.map((part) => part!.digits).join('')
    if (run.length === 2 && run[0]!.named) return [digits, NAMED + digits]
    // "1.25 mm" is no day of January.
    if (run.length === 2 && digits.length === 4 && !run[1]!.named && !text.includes('/')) return []
    // Behind a date without marks may come a time.
    return run.length === 1 && /^\d{12,14}$/.test(digits) ? [digits.slice(0, 8)] : [digits]
  })
}
