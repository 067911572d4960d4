import { wordsFor } from './name-words'
import { plain } from './names'
import { isOwnWord } from './own-words'
import list from './usual-names.txt?raw'

/**
 * Whether a text holds a name that many people bear, as "ligar para Ana" and "score_Souza" do. One that is a word, too, counts only
 * beside another: "Rosa Campos" and "Hill, Grace", but neither "rosa" nor "Hill". Rare ones count behind a title, as in "Frau Knoblauch", and as
 * lists have them: "Zamparini, Primo".
 * @param isBesideAnother Whether a usual name stands in a text beside this one.
 */
export function hasUsualName(text: string, isBesideAnother = false): boolean {
  if (TITLED.test(text)) return true
  const [, family] = IN_LISTS.exec(text) ?? []
  if (family && !isOwnWord(family)) return true
  const others = text.replace(SAINT, '')
  // "anaSouza" and "JSouza".
  const parted = others.replace(/(?<=\p{Ll})(?=\p{Lu})|(?<=\p{Lu})(?=\p{Lu}\p{Ll})/gu, ' ')
  const words = parted.match(/[\p{L}\p{M}]{2,40}/gu) ?? []
  const pairs = others.matchAll(/(?<!\p{L})(\p{Lu}\p{L}{2,40})(?=,? (\p{Lu}\p{L}{2,40}))/gu)
  return (
    words.some((word) => isName(plain(word)) || (isBesideAnother && word.length > 3 && mayBeName(word))) ||
    [...pairs].some(([, ...pair]) => pair.every(mayBeName))
  )
}

/**
 * Whether a word is made of usual names, or of initials and one: "anasouza", "jpsouza". What this application's own texts say isn't, as
 * "normal" and "label".
 */
export function isMadeOfNames(word: string): boolean {
  if (hasUsualName(word)) return true
  if (word.length > LONGEST || isOwnWord(word)) return false
  const letters = plain(word)
  return Array.from(letters.slice(1), (_, i) => i + 1).some((cut) => {
    const [first, rest] = [letters.slice(0, cut), letters.slice(cut)]
    const areInitials = first.length < 3
    if (areInitials) return rest.length > 3 && isNameOrWord(rest)
    if (isName(first)) return isNameOrWord(rest) || isMadeOfNames(rest)
    return isNameOrWord(first) && isName(rest)
  })
}

/** The accounts in a text: "asouza" and "anasouza_pre". Shorter words are made of names by chance. */
export function accountsIn(text: string): string[] {
  return text.match(/(?<!\p{L})\p{Ll}{6,40}/gu)?.filter(isMadeOfNames) ?? []
}

/** Whether a word is a usual name, be it a word, too. */
export function mayBeName(word: string): boolean {
  return isNameOrWord(plain(word))
}

const TITLES = Array.from(wordsFor('title'), (title) => title[0]!.toUpperCase() + title.slice(1))
/** "Frau Knoblauch", "Dr. Souza" and "Sig.ra Accardo" */
const TITLED = new RegExp(`(?<!\\p{L})(M\\.|(${TITLES.join('|')})\\.?(ra|ssa)?\\.?)[ _]\\p{Lu}\\p{Ll}`, 'u')
const IN_LISTS = /^(\p{Lu}\p{L}+), \p{Lu}\p{L}+$/u
/** Towns and hospitals are called after saints. */
const SAINT = /(?<!\p{L})(s[ãa]o|san|sant[ao]|saint) \p{L}+/giu

const LISTED = new Set(list.replace(/^#.*/gm, '').split(/\s+/))
/** Of a word that may be made of names. */
const LONGEST = 40
/** Both of a plain word. */
const isName = (word: string) => LISTED.has(word)
const isNameOrWord = (word: string) => isName(word) || LISTED.has(`${word}+`)
