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

export function knownPeople(ids: string[]): KnownPeople {
  return {
    ids,
    spelled: new Map(ids.map((id, i) => [spellingOf(id), i])),
    whole: placesBy(ids, (id) => formsOf(id).slice(0, 1)),
    any: placesBy(ids, formsOf),
  }
}

/**
 * An identifier fits with or without letters and zeros in front: "LMC 017", "P17" and "17" are sub-017, but C04 isn't sub-P04.
 * One that fits two people means neither.
 */
export async function findMeant(texts: Iterable<string>, people: KnownPeople): Promise<Meant> {
  const claims = new Map<number, Map<string, string[]>>()
  const exact = new Set<number>()
  for (const text of texts) {
    await pause.ifDue()
    const spelling = spellingOf(text)
    const known = people.spelled.get(spelling)
    const person = known ?? onlyFitting(text, people)
    if (person === undefined) continue
    if (known !== undefined && !/^[1-9]\d*$/.test(text)) exact.add(person)
    const claim = claims.get(person) ?? new Map<string, string[]>()
    claims.set(person, claim.set(spelling, [...(claim.get(spelling) ?? []), text]))
  }
  const person = new Map<string, number>()
  const alike: Meant['alike'] = []
  for (const [one, claim] of claims) {
    const texts = [...claim.values()]
    if (texts.length > 1) alike.push({ person: one, texts: texts.map(([text]) => text!) })
    else for (const text of texts[0]!) person.set(text, one)
  }
  return { person, alike, exact: exact.size }
}

function onlyFitting(text: string, { whole, any }: KnownPeople): number | undefined {
  const [own = '', ...shorter] = formsOf(text)
  const fitting = new Set([...(any.get(own) ?? []), ...shorter.flatMap((form) => whole.get(form) ?? [])])
  return fitting.size === 1 ? [...fitting][0] : undefined
}

function placesBy(people: string[], keysOf: (id: string) => string[]): Map<string, number[]> {
  const places = new Map<string, number[]>()
  people.forEach((id, i) => {
    for (const key of new Set(keysOf(id))) {
      const known = places.get(key)
      if (known) known.push(i)
      else places.set(key, [i])
    }
  })
  return places
}
