import { isRecord, lista } from '../../shared/values'
import {
  asksBirthOfAnimals,
  identifiesPeople,
  speaksOfKinds,
  speaksOfPeople,
  speaksOfPlaces,
} from './headings'
import { hasUsualName, isOrdinary, mayNameSomebody } from './possible-names'
import { isPhrase, SAINT } from './remarks'

/** Whether a column's heading asks who a row is about, and what stands below may tell it. `names` are the table's headings. */
export function asksWho(
  { nome, tipo, faixa, niveis }: { nome: string; tipo?: unknown; faixa?: unknown; niveis?: unknown },
  names: unknown[],
  linhas: unknown,
): boolean {
  const isOfThings =
    nome === 'name' && BESIDE_THINGS.some((beside) => beside.every((one) => names.includes(one)))
  const isOfAnimals = asksBirthOfAnimals(nome, names)
  const levels = lista(niveis).filter((level) => typeof level === 'string')
  const doRepeat = levels.length > 0 && typeof linhas === 'number' && levels.length * 3 < linhas
  // "Possui telefone" has "Sim" and "Não".
  const areWords = doRepeat && levels.every((level) => isOrdinary(level) && !/\d/.test(level))
  return (
    identifiesPeople(nome) && !isOfThings && !isOfAnimals && !areWords && !onlyCounts(tipo, faixa, linhas)
  )
}

/** What stands beside "name" in the tables in which BIDS lists regions, channels and electrodes. */
const BESIDE_THINGS = [['index'], ['type', 'units'], ['x', 'y', 'z']]

/** Whether a column numbers the rows or their people from one on, as REDCap's "record_id" does. */
function onlyCounts(tipo: unknown, faixa: unknown, linhas: unknown): boolean {
  if (tipo !== 'numero' || !isRecord(faixa) || typeof linhas !== 'number') return false
  const { min, max } = faixa as { min: number; max: number }
  // Some of them may be gone.
  return (min === 0 || min === 1) && max <= 1.5 * linhas + 1
}

/** Whether names stand below a heading that doesn't ask for them. */
export function namePeople(heading: string, values: unknown): boolean {
  return !speaksOfPlaces(heading) && !speaksOfKinds(heading) && areNames(values, speaksOfPeople(heading))
}

/**
 * Whether some values are names, whatever their column is called: more than a third hold a usual one, as not everybody's is known.
 * Of people also unusual ones are.
 */
export function areNames(values: unknown, areOfPeople = false): boolean {
  const texts = lista(values).filter((text) => typeof text === 'string')
  return namesAmong(texts, areOfPeople).length * 3 > texts.length
}

export function namesAmong(texts: string[], areOfPeople: boolean): string[] {
  return texts.filter((text) => {
    // Schools, farms and boats are called after saints.
    const rest = text.replace(SAINT, '')
    // "Veio com Ana" and "Não respondeu" aren't written as names, "maria souza" is.
    if (isPhrase(text)) return !/\p{Lu}/u.test(text) && hasUsualName(rest)
    return areOfPeople ? mayNameSomebody(rest) : hasUsualName(rest)
  })
}
