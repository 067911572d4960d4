/*
 * Turns ordered electrodes into bipolar pairs, either from each contact and the next or from what
 * a person typed. Both ways rely on the order of contatos that the shaft brings. Each non-empty
 * typed item ends up as an accepted pair or as a refusal with its reason, so one bad item does not
 * spoil the others.
 */
import { distancia, type ElectrodeShaft } from './shafts'

/** The difference between two contacts of one electrode. */
export interface BipolarPair {
  par: string
  eletrodo: string
  vizinhos: boolean
  distancia: number
}

export type PairRefusal = { par: string } & (
  | { tipo: 'formato' | 'mesmo_contato' }
  | { tipo: 'inexistente'; contato: string }
  | { tipo: 'eixos_diferentes'; a: string; b: string }
)

export function montarBipolarPorEixo(shafts: readonly ElectrodeShaft[]): BipolarPair[] {
  return shafts.flatMap(({ nome: eletrodo, contatos }) =>
    contatos.slice(1).map((b, i) => {
      // The slice shifts the index by one: at i = 0, b is the second contact and a the first. A
      // lone contact gives no pair.
      const a = contatos[i]!
      return { par: `${a.nome}-${b.nome}`, eletrodo, vizinhos: true, distancia: distancia(a, b) }
    }),
  )
}

/** What a person typed, like "HE1-HE2, HE2-HE4". */
export function conferirPares(text: string, shafts: readonly ElectrodeShaft[]) {
  // Upper-case keys let "he1" find HE1. If two contacts share a key, the later one wins.
  const known = new Map(
    shafts.flatMap(({ nome: eletrodo, contatos }) =>
      contatos.map((contact, place) => [contact.nome.toUpperCase(), { contact, eletrodo, place }] as const),
    ),
  )
  const aceitos: BipolarPair[] = []
  const recusados: PairRefusal[] = []
  for (const par of text.split(',').flatMap((item) => item.trim() || [])) {
    const names = par.split('-').flatMap((name) => name.trim() || [])
    const missing = names.find((name) => !known.has(name.toUpperCase()))
    const [a, b] = names.map((name) => known.get(name.toUpperCase()))
    // The count must be tested first, or "HE1-HE2-HE4" would pass as HE1-HE2.
    if (names.length !== 2) recusados.push({ par, tipo: 'formato' })
    else if (missing || !a || !b) recusados.push({ par, tipo: 'inexistente', contato: missing ?? par })
    else if (a === b) recusados.push({ par, tipo: 'mesmo_contato' })
    else if (a.eletrodo !== b.eletrodo) {
      recusados.push({ par, tipo: 'eixos_diferentes', a: a.eletrodo, b: b.eletrodo })
    } else {
      const numbers = [a.contact.numero, b.contact.numero]
      // One missing number switches both sides to places, as a number and a place cannot be
      // compared. Numbers 2 and 4 are no neighbours, even if they stand side by side.
      const [from, to] = numbers.includes(null) ? [a.place, b.place] : numbers
      aceitos.push({
        par: `${a.contact.nome}-${b.contact.nome}`,
        eletrodo: a.eletrodo,
        vizinhos: Math.abs(from! - to!) === 1,
        distancia: distancia(a.contact, b.contact),
      })
    }
  }
  return { aceitos, recusados }
}
