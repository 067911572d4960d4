import { isPlaceholder } from './placeholders'

/** Writing without blanks between words, in which one character can be a name. */
export const UNSPACED = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}]`

const PARTICLES = new Set(
  'da das de del den der des di do dos du e el la las le los of ter the van von y'.split(' '),
)
const TITLES = new Set('dr dra md mr mrs ms phd prof sr sra jr'.split(' '))

const LETTERS: Record<string, string> = {
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  ł: 'l',
  đ: 'd',
  ð: 'd',
  þ: 'th',
  ı: 'i',
}
const UMLAUTS: Record<string, string> = { ä: 'ae', ö: 'oe', ü: 'ue', å: 'aa', ø: 'oe' }

/** In lower case and without accents; "ü" also as "ue", where there is one. */
export function spellingsOf(text: string): string[] {
  const lower = text.normalize('NFKC').toLowerCase()
  const plain = (one: string) =>
    one
      .replace(/[ßæœøłđðþı]/g, (letter) => LETTERS[letter]!)
      .normalize('NFKD')
      .replace(/\p{M}/gu, '')
  return [...new Set([plain(lower), plain(lower.replace(/[äöüåø]/g, (letter) => UMLAUTS[letter]!))])]
}

/**
 * The words of a name as DICOM files write it, "Yamada^Tarou=山田^太郎", in each spelling: without particles, titles and
 * single letters, but for scripts in which one character is a name.
 */
export function wordsOfName(name: string): string[] {
  return writingsOf(name).flatMap(({ family, given }) => [...family, ...given].flatMap(spellingsOf))
}

export function writingsOf(name: string): { family: string[]; given: string[] }[] {
  return name.split(/[=\\]/).map((text) => {
    const writing = isPlaceholder(text) ? '' : text
    const [family = [], ...given] = writing.split('^').slice(0, 3).map(wordsOfPart)
    return { family, given: given.flat() }
  })
}

function wordsOfPart(part: string): string[] {
  const words = part.split(/[^\p{L}\p{M}]+/u).filter(isName)
  const own = words.filter((word) => !PARTICLES.has(word.toLowerCase()))
  // "de Souza" is called Souza, and "Le" is called Le.
  return own.length ? own : words
}

const UNSPACED_WORD = new RegExp(`^${UNSPACED}+$`, 'u')

/** Alone, "NA" says that there is no name; "Li^Na" is one. */
function isName(word: string): boolean {
  if (UNSPACED_WORD.test(word)) return true
  return word.length > 1 && !TITLES.has(word.toLowerCase()) && !(word.length > 3 && isPlaceholder(word))
}
