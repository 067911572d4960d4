import { isBeforeNames, isHeadingOfPeople, speaksOfPeople } from './headings'
import { wordsFor } from './name-words'
import { spellingsOf } from './names'
import {
  isCapitalized,
  isGivenName,
  isHeadingWord,
  isName,
  isOfTest,
  isOnlyOfTest,
  isRatherName,
  isRatherOfTest,
  isUsualName,
  kindsOf,
  kindsShownBy,
  mayBeName,
} from './single-words'

const PARTICLES = wordsFor('particle')
const TITLES = new Set([...wordsFor('title'), 'profa', 'dona', 'nurse', 'lic'])

/** But "Eva" and "黃" are written as names are. */
const SHORT = /^\p{Lu}{1,3}$/u
/** "F. Day". */
const INITIAL = /(?<!\p{L})\p{Lu}\.(?!\p{L}{2})/u
/** "ABHD11" and "GATA3". */
const GENE = /(?<!\p{L})\p{Lu}{2,}\d[\p{Lu}\d]*(?!\p{L})/gu
/** "Rosa Campos", but not "Leaf 2". */
const FULL_NAME = /^[\p{L}\p{M}.'’-]+(\s[\p{L}\p{M}.'’-]+)+$/u

/** Mail addresses and telephone numbers. */
const CONTACT =
  /\S@\S|(\(\d{2,3}\)|\+\d{2})\s?\d{3}|(?<!\d)(\d{5}[ -]\d{4}|\d{2,3}([ -]\d{3,4}){2}|\d{2,3}( \d\d){3,4})|\s\d{10,11}(?!\d)/

/** Whether a text may name somebody: by a name, by a word that tables aren't headed with and that reads like one, or by initials. */
export function mayNameSomebody(text: string): boolean {
  if ((isHeadingOfPeople(text) && !hasInitial(text)) || isSpecies(text)) return false
  // Who writes a sentence begins a name with a capital.
  const isOne = isSentence(text) ? (word: string) => isCapitalized(word) && mayBeName(word) : mayBeName
  return (
    hasUsualName(text) ||
    hasWord(text.replace(GENE, ''), isOne) ||
    isSurelyNamed(text) ||
    isFullName(text) ||
    pairsIn(text).some(areStrange)
  )
}

/** "Harpalus rufipes", of which neither word is known. */
function isSpecies(text: string): boolean {
  const areKnown = lettersOf(text).some((word) => isName(word) || isWordOfTables(word))
  return /^\p{Lu}\p{Ll}+ \p{Ll}{4,}$/u.test(text) && !areKnown
}

/** What is measured of somebody, and when. */
const MEASURED = `score escore pontuacao puntaje pontos puntos points nota note rating avaliacao evaluacion puntuacion
  leitura lectura lecture reading befund wert peso weight gewicht poids altura height idade age edad alter dor pain
  dolor schmerz fc hr pa bp tempo time tiempo kg cm ms min bpm pre pos post antes depois before after despues vor nach
  avant apres basal baseline final`
const MEASURES = new Set(MEASURED.split(/\s+/))

/** Whether a heading says no more than a name: "Rose", "peso Rose", "Rose pré" and "score_rose", but not "price" and "Rose water". */
export function isNameAlone(text: string): boolean {
  const word = ownWordOf(text)
  return isRatherName(word) && !isHeadingOfPeople(text) && !speaksOfPeople(text)
}

/** The word that a heading is or has besides measures, particles and single letters; empty where it has several. */
function ownWordOf(text: string): string {
  const words = lettersOf(text.replace(GENE, '')).filter((word) => word.length > 1 && !isParticle(word))
  const others = words.filter((word) => !MEASURES.has(spellingsOf(word)[0]!))
  return words.length === 1 ? words[0]! : others.length === 1 ? others[0]! : ''
}

/** The headings that others or their own words show to be words or tests: "Green" beside "red", and "Simon" beside "Stroop". */
export function explainedAmong(headings: string[]): string[] {
  const words = headings.map((text) => (mayNameTest(text) ? wordsOf(text) : [ownWordOf(text)]))
  const all = [...new Set(words.flat())]
  // Nobody is called "Roland-Morris", nor "Beck" beside "Hamilton".
  const pairs = [...words, all.filter(isRatherOfTest)].filter(
    (some) => some.length > 1 && some.every(isOfTest),
  )
  const tests = new Set([...all.filter(isOnlyOfTest), ...pairs.flat()])
  const explains = (other: string, word: string) =>
    (isOfTest(word) && tests.has(other)) || kindsOf(word).some((kind) => kindsShownBy(other).includes(kind))
  const isExplained = (word: string) => all.some((other) => other !== word && explains(other, word))
  return headings.filter((_, i) => words[i]!.some(isExplained))
}

/** Whether a text names somebody by a usual name, whatever else it says. */
export function hasUsualName(text: string): boolean {
  return hasWord(text, isUsualName)
}

/** Whether a text is written as only people are: "Dr. Leão", "M. Goikoetxea", "Tari's rating" and "rater Deion". */
function isSurelyNamed(text: string): boolean {
  const owners = Array.from(
    text.matchAll(/(?<!\p{L})(\p{Lu}\p{Ll}{2,})['’]s(?!\p{L})/gu),
    ([, word]) => word!,
  )
  const words = lettersOf(text).filter((word) => !isParticle(word))
  // "Juge Riou", but not "el profesor llega puntual".
  const isShort = lettersOf(text).length < 4
  const isCalledSo = (word: string) => isName(word) || (isShort && !isWordOfTables(word))
  const others = speaksOfPeople(text) ? words.slice(1).filter(isCapitalized) : []
  return (
    hasTitle(text) ||
    hasInitial(text) ||
    words.some((word, i) => isBeforeNames(words[i - 1] ?? '') && isCalledSo(word)) ||
    [...owners, ...others].some((word) => !isWordOfTables(word) && !isOfTest(word))
  )
}

/** Whether a text names somebody in passing, as "ligar para Ana" and "联系王芳" do, or tells how to reach one. */
export function speaksOfSomebody(text: string): boolean {
  const isRemark = /\s/.test(text)
  const isWritten = (word: string, i: number) =>
    // The first word of a remark has a capital anyway.
    /^\p{Lo}/u.test(word) || (isRemark && isCapitalized(word) && (i > 0 || isName(word)))
  return (
    CONTACT.test(text) ||
    isSurelyNamed(text) ||
    lettersOf(text).some((word, i) => isWritten(word, i) && mayBeName(word)) ||
    pairsIn(text).some((pair) => pair.every(isName) || areStrange(pair))
  )
}

/** Two words in a row with capitals, as in "ligar para Ana do Prado". */
function pairsIn(text: string): string[][] {
  const pairs = text.matchAll(/(?<!\p{L})(\p{Lu}\p{Ll}+)(?=\s+(?:d[aeo]s?\s+)?(\p{Lu}\p{Ll}+))/gu)
  return Array.from(pairs, ([, ...pair]) => pair)
}

/** "Mareen Oyelaran": tables are headed with neither. */
function areStrange(words: string[]): boolean {
  return words.length > 1 && !words.some(isWordOfTables)
}

/** "J. NASCIMENTO", "clark k." and "MILLER C". */
const SIGNED = /(?<![\p{L}.])\p{L}\.[\s_]*(\p{L}{3,})(?!\p{L})|(?<!\p{L})(\p{L}{3,})[\s_]\p{L}(\.|$)/u

/** "H. Carrizo", "A. Beck", "O'Hora" and "McKevitt", but neither "P. Sistólica" nor "Índice de O'Leary". */
function hasInitial(text: string): boolean {
  const [, before = '', signed = before] = SIGNED.exec(text) ?? []
  if (isName(signed) && !isOfTest(signed) && (text.includes('.') || !isHeadingWord(signed))) return true
  const [, word = ''] =
    /(?<!\p{L})(?:\p{Lu}\.\s*|O['’]|(?=Ma?c\p{Lu}))((?:Ma?c)?\p{Lu}\p{Ll}+)/u.exec(text) ?? []
  return word !== '' && (!isWordOfTables(word) || (isName(word) && (!isOfTest(word) || INITIAL.test(text))))
}

function hasWord(text: string, isSome: (word: string) => boolean): boolean {
  const words = wordsOf(text)
  // "Dor (EVA)" speaks of a scale.
  return words.some((word) => isSome(word) && (words.length === 1 || !SHORT.test(word)))
}

/** Whether a text has no word that tables are headed with, as "JPR", "mchen" and "Varroa". */
export function isUnknown(text: string): boolean {
  const words = wordsOf(text)
  return words.length > 0 && !isHeadingOfPeople(text) && !/[\d_]/.test(text) && !words.some(isWordOfTables)
}

/** Whether tables are headed with each word of a text, and nobody is called so: "Idade", but neither "Rosa" nor "Raven". */
export function isOrdinary(text: string): boolean {
  const words = wordsOf(text)
  const isOne = (word: string) => isWordOfTables(word) && !isName(word) && !isOfTest(word)
  return words.length > 0 && words.every(isOne) && !INITIAL.test(text)
}

function isWordOfTables(word: string): boolean {
  return [word, word.replace(/s$/, ''), word.replace(/es$/, '')].some(isHeadingWord)
}

/** Whether a text is written as some people are who stand beside others: "Rose", "Green", "D. Kaplan". */
export function canBeName(text: string): boolean {
  const words = wordsOf(text)
  return words.length > 0 && (words.every(isName) || INITIAL.test(text))
}

/** Whether a text that is written as somebody's name beside it names somebody, too: "Beck", "F. Day", "Sol Barco" and "score_tamsin". */
export function canBeNamesake(text: string): boolean {
  const words = wordsOf(text)
  return (
    INITIAL.test(text) || words.some((word) => isName(word) || (words.length > 1 && !isWordOfTables(word)))
  )
}

/** Whether a text may name a test, a scale or a marker, as "Simon" and "Kellgren-Lawrence", and nobody besides. */
export function mayNameTest(text: string): boolean {
  const words = wordsOf(text)
  return (
    words.some(isOfTest) &&
    !isFullName(text) &&
    !isSurelyNamed(text) &&
    words.every((word) => isOfTest(word) || !mayBeName(word))
  )
}

/**
 * "Rosa Campos" is somebody, "Rosa" and "Campos" may be flowers and fields, "Mata ciliar" is written as nobody is, and nobody's
 * family is called "power" as in "beta power".
 */
function isFullName(text: string): boolean {
  // "Campos, Rosa", as devices write it.
  const inOrder = text.replace(/^([^,]+),\s*([^,]+)$/, '$2 $1')
  const words = wordsOf(inOrder)
  const [given = '', ...family] = words
  const isPhrase = /^\p{Lu}/u.test(text) && words.some((word) => /^\p{Ll}/u.test(word))
  const isFamily = family.some((word) => isName(word) || !isWordOfTables(word))
  return isFamily && !isPhrase && FULL_NAME.test(inOrder) && isGivenName(given)
}

/** "Which lobe holds V1?", but not "peso yorrana". */
function isSentence(text: string): boolean {
  return (
    /^[¿¡"\d.\s]*\p{Lu}/u.test(text) && lettersOf(text).filter((word) => /^\p{Ll}/u.test(word)).length > 2
  )
}

/** "Dr. Leão" and "Dra. da Luz", but not "MS", which is a disease. */
function hasTitle(text: string): boolean {
  const words = lettersOf(text).filter((word) => !isParticle(word))
  return words.some(
    (word, i) => isCapitalized(word) && TITLES.has(word.toLowerCase()) && /^\p{Lu}/u.test(words[i + 1] ?? ''),
  )
}

/** Without particles, and what only abbreviates in longer texts. */
function wordsOf(text: string): string[] {
  const telling = lettersOf(text).filter((word) => !isParticle(word))
  const long = telling.filter((word) => word.length > 2 || /\p{Lo}/u.test(word))
  return long.length ? long : telling
}

/** Runs of letters; "nomeCompleto" is two, and "McAllister" one. Endless ones, as of genomes, come in parts. */
export function lettersOf(text: string): string[] {
  return (
    text.replace(/[ºª]|(?<!(?<!\p{L})Ma?c)(?<=\p{Ll})(?=\p{Lu})/gu, ' ').match(/[\p{L}\p{M}]{1,40}/gu) ?? []
  )
}

function isParticle(word: string): boolean {
  return PARTICLES.has(word.toLowerCase())
}
