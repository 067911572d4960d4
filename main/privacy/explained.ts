import { isHeadingOfPeople, speaksOfPeople } from './headings'
import { spellingsOf } from './names'
import { GENE, INITIAL, isFullName, isParticle, isSurelyNamed, lettersOf, wordsOf } from './possible-names'
import {
  isOfTest,
  isOnlyOfTest,
  isRatherName,
  isRatherOfTest,
  kindsOf,
  kindsShownBy,
  mayBeName,
} from './single-words'

/** What is measured of somebody, and when. */
const MEASURED = `score escore pontuacao puntaje pontos puntos points nota note rating avaliacao evaluacion puntuacion
  leitura lectura lecture reading befund wert peso weight gewicht poids altura height idade age edad alter dor pain
  dolor schmerz fc hr pa bp tempo time tiempo kg cm ms min bpm pre pos post antes depois before after despues vor nach
  avant apres basal baseline final rt tr total mean media mittelwert errors erros errores fehler hits acertos aciertos treffer sum soma suma
  response resposta respuesta session sessao sesion punkte`
const MEASURES = new Set(MEASURED.split(/\s+/))

/** Whether a heading says no more than a name: "Rose", "peso Rose", "Rose pré" and "score_rose", but not "price" and "Rose water". */
export function isNameAlone(text: string): boolean {
  const word = ownWordOf(text)
  // "FC max" is no Max's.
  const isWord = word !== text && kindsShownBy(word).length > 0
  return isRatherName(word) && !isWord && !isHeadingOfPeople(text) && !speaksOfPeople(text)
}

/** The word that a heading is or has besides measures, particles and single letters; empty where it has several. */
function ownWordOf(text: string): string {
  const words = lettersOf(text.replace(GENE, '')).filter((word) => word.length > 1 && !isParticle(word))
  const others = words.filter((word) => !MEASURES.has(spellingsOf(word)[0]!))
  return words.length === 1 ? words[0]! : others.length === 1 ? others[0]! : ''
}

/** Nobody has a "class". */
const GRADED =
  /(?<!\p{L})(classe?|clase|grade|gra[ud]o?|scale|escala|[íi]ndice|index|stage|est[áa]dio|effect|efe[ci]to|maze|ct)(?!\p{L})/iu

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
  const isGraded = (text: string) => GRADED.test(text) && mayNameTest(text)
  return headings.filter((text, i) => !INITIAL.test(text) && (isGraded(text) || words[i]!.some(isExplained)))
}

/** Whether a text may name a test, a scale or a marker, as "Simon" and "Kellgren-Lawrence", and nobody besides. */
export function mayNameTest(text: string): boolean {
  const words = wordsOf(text)
  return (
    words.some(isOfTest) &&
    !isSurelyNamed(text) &&
    !isFullName(text) &&
    words.every((word) => isOfTest(word) || !mayBeName(word))
  )
}
