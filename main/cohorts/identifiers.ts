import { formsOf, spellingOf } from '../../shared/identifiers'
import { pause } from '../app'

/** Whom a table's identifiers mean, among people who are known by the names of their folders. */
export interface Meant {
  /** The place of each identifier's person among the people. */
  person: Map<string, number>
  /** Several that may mean one person: then nobody knows which does, and none counts. */
  alike: { person: number; texts: string[] }[]
  /** So many people are written as their folders are, and not as a mere number, which may be anything. */
  exact: number
}

/** People by all that may be left of their names. */
export interface KnownPeople {
  ids: string[]
  spelled: Map<string, number>
  whole: Map<string, number[]>
  any: Map<string, number[]>
}

interface Claim {
  text: string
  spelling: string
  hasSameLetters: boolean
}

export function knownPeople(ids: string[]): KnownPeople {
  return {
    ids,
    spelled: new Map(ids.map((id, i) => [spellingOf(id), i])),
    whole: placesBy(ids, (id) => formsOf(id).slice(0, 1)),
    any: placesBy(ids, formsOf),
  }
}

/**
 * An identifier fits with or without letters and zeros in front: "LMC 017", "P17" and "17" are sub-017, but C04 isn't sub-P04. Who has
 * the same letters comes before who fits without them. One that fits two people means neither.
 */
export async function findMeant(texts: Iterable<string>, people: KnownPeople): Promise<Meant> {
  const all = [...texts]
  const haveZeros = all.some((text) => /^0\d/.test(text))
  const claims = new Map<number, Claim[]>()
  const exact = new Set<number>()
  for (const text of all) {
    await pause.ifDue()
    const spelling = spelledAmong(people.spelled, spellingOf(text))
    const [whole = '', ...shorter] = formsOf(text)
    const same = people.whole.get(spelledAmong(people.whole, whole)) ?? []
    // Where numbers lost their zeros, 7 may be sub-07 as well as sub-7.
    const isDoubtful = same.length > 1 && !haveZeros && /^\d+$/.test(text)
    const known = isDoubtful ? undefined : people.spelled.get(spelling)
    // Who is left without letters in front, of the identifier or of the person.
    const without = [people.any.get(whole), ...shorter.map((form) => people.whole.get(form))]
    const fitting = new Set(same.length > 0 ? same : without.flatMap((some) => some ?? []))
    const person = known ?? (fitting.size === 1 ? [...fitting][0] : undefined)
    if (person === undefined) continue
    if (known !== undefined && !/^[1-9]\d*$/.test(text)) exact.add(person)
    const claim = { text, spelling, hasSameLetters: same.length > 0 }
    claims.set(person, [...(claims.get(person) ?? []), claim])
  }
  const person = new Map<string, number>()
  const alike: Meant['alike'] = []
  for (const [one, some] of claims) {
    const same = some.filter(({ hasSameLetters }) => hasSameLetters)
    const closest = same.length > 0 ? same : some
    const spelled = new Map(closest.map(({ spelling, text }) => [spelling, text]))
    if (spelled.size > 1) alike.push({ person: one, texts: [...spelled.values()] })
    else for (const { text } of closest) person.set(text, one)
  }
  return { person, alike, exact: exact.size }
}

/** "SubP4" is sub-P4. */
function spelledAmong(people: Map<string, unknown>, spelling: string): string {
  const bare = spelling.replace(/^sub/, '')
  return !people.has(spelling) && people.has(bare) ? bare : spelling
}

function placesBy(people: string[], keysOf: (id: string) => string[]): Map<string, number[]> {
  const places = new Map<string, number[]>()
  people.forEach((id, i) => {
    for (const key of new Set(keysOf(id))) {
      // Thousands may share one.
      if (!places.get(key)?.push(i)) places.set(key, [i])
    }
  })
  return places
}
