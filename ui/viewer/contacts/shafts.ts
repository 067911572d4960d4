import type { Triple } from '../../../shared/imaging'
import { decimalDaTela } from '../../shell'
import type { ContactRecord } from './table'

/** An electrode: its contacts in the order in which they stand on it, and how well they lie on one line. */
export interface ElectrodeShaft {
  nome: string
  contatos: ContactRecord[]
  /** Of each contact from the line through all of them, in mm. */
  desvios: number[]
  /** From the contact before, in mm. */
  passos: (number | null)[]
  /** Along the line, from where an even spacing would put each contact. Only from three contacts on. */
  desviosGrade: (number | null)[]
  /** Without numbers, the contacts stand in the order of their places. */
  ordemPorProjecao: boolean
}

/** Of the contacts that belong to an electrode, the largest electrodes first. */
export function agruparEmEletrodos(contacts: readonly ContactRecord[]): ElectrodeShaft[] {
  const groups = new Map<string, ContactRecord[]>()
  for (const contact of contacts) {
    if (!contact.eletrodo) continue
    const group = groups.get(contact.eletrodo)
    if (group) group.push(contact)
    else groups.set(contact.eletrodo, [contact])
  }
  return [...groups]
    .map(([nome, group]) => shaftOf(nome, group))
    .sort((a, b) => b.contatos.length - a.contatos.length || a.nome.localeCompare(b.nome))
}

function shaftOf(nome: string, group: ContactRecord[]): ElectrodeShaft {
  const line = ajustarReta(group.map(({ x, y, z }) => [x, y, z]))
  const along = new Map(group.map((contact, i) => [contact, line.s[i]!]))
  const ordemPorProjecao = group.some(({ numero }) => numero === null)
  const orderOf = (contact: ContactRecord) => (ordemPorProjecao ? along.get(contact)! : contact.numero!)
  const contatos = [...group].sort((a, b) => orderOf(a) - orderOf(b))
  return {
    nome,
    contatos,
    ordemPorProjecao,
    desvios: contatos.map(({ x, y, z }) => distanciaPerpendicular([x, y, z], line)),
    passos: contatos.map((contact, i) => (i === 0 ? null : distancia(contact, contatos[i - 1]!))),
    desviosGrade: gridDeviations(contatos.map((contact) => along.get(contact)!)),
  }
}

/** From the straight line that fits places against ranks best. */
function gridDeviations(places: number[]): (number | null)[] {
  const count = places.length
  if (count < 3) return places.map(() => null)
  const middle = (count - 1) / 2
  const mean = places.reduce((sum, place) => sum + place, 0) / count
  let products = 0
  let squares = 0
  for (const [rank, place] of places.entries()) {
    products += (rank - middle) * (place - mean)
    squares += (rank - middle) ** 2
  }
  return places.map((place, rank) => place - mean - (products / squares) * (rank - middle))
}

interface LineFit {
  centro: Triple
  /** A unit vector whose largest part is positive. */
  eixo: Triple
  /** Where each point lies along it, from the centre. */
  s: number[]
}

function ajustarReta(points: Triple[]): LineFit {
  const centro = [0, 1, 2].map((axis) => points.reduce((sum, point) => sum + point[axis]!, 0) / points.length)
  const apart = points.map((point) => point.map((part, axis) => part - centro[axis]!))
  const scatter = [0, 1, 2].map((a) =>
    [0, 1, 2].map((b) => apart.reduce((sum, point) => sum + point[a]! * point[b]!, 0)),
  )
  const eixo = autovetorPrincipal(scatter)
  return {
    centro: centro as Triple,
    eixo,
    s: apart.map((point) => point.reduce((sum, part, axis) => sum + part * eixo[axis]!, 0)),
  }
}

/** Of a symmetric matrix, by Jacobi's rotations. */
function autovetorPrincipal(matrix: number[][]): Triple {
  const a = matrix.map((row) => [...row])
  const v = [0, 1, 2].map((row) => [0, 1, 2].map((column) => Number(row === column)))
  for (let sweep = 0; sweep < 60; sweep++) {
    if (a[0]![1]! ** 2 + a[0]![2]! ** 2 + a[1]![2]! ** 2 < 1e-30) break
    for (const [p, q] of [
      [0, 1],
      [0, 2],
      [1, 2],
    ] as const) {
      const apart = a[p]![q]!
      if (Math.abs(apart) < 1e-300) continue
      const theta = (a[q]![q]! - a[p]![p]!) / (2 * apart)
      const t = (theta < 0 ? -1 : 1) / (Math.abs(theta) + Math.sqrt(theta * theta + 1))
      const c = 1 / Math.sqrt(t * t + 1)
      const s = t * c
      const turn = (rows: number[][], first: [number, number], second: [number, number]) => {
        const [x, y] = [rows[first[0]]![first[1]]!, rows[second[0]]![second[1]]!]
        rows[first[0]]![first[1]] = c * x - s * y
        rows[second[0]]![second[1]] = s * x + c * y
      }
      for (let k = 0; k < 3; k++) turn(a, [p, k], [q, k])
      for (let k = 0; k < 3; k++) turn(a, [k, p], [k, q])
      for (let k = 0; k < 3; k++) turn(v, [k, p], [k, q])
    }
  }
  const sizes = [a[0]![0]!, a[1]![1]!, a[2]![2]!]
  const best = sizes.indexOf(Math.max(...sizes))
  const found = v.map((row) => row[best]!)
  const length = Math.hypot(...found)
  if (!(length > 0 && length < Infinity)) return [1, 0, 0]
  const parts = found.map(Math.abs)
  const sign = found[parts.indexOf(Math.max(...parts))]! < 0 ? -1 : 1
  return found.map((part) => (sign * part) / length) as Triple
}

function distanciaPerpendicular(point: Triple, { centro, eixo }: LineFit): number {
  const apart = point.map((part, axis) => part - centro[axis]!)
  const along = apart.reduce((sum, part, axis) => sum + part * eixo[axis]!, 0)
  return Math.sqrt(Math.max(0, apart.reduce((sum, part) => sum + part * part, 0) - along * along))
}

export function distancia(a: ContactRecord, b: ContactRecord): number {
  return Math.hypot(a.x - b.x, a.y - b.y, a.z - b.z)
}

/** The usual distance between neighbours, over all electrodes. */
export function espacamentoMediano(shafts: readonly ElectrodeShaft[]): number | null {
  const steps = shafts
    .flatMap(({ passos }) => passos)
    .filter((step) => step !== null)
    .sort((a, b) => a - b)
  if (!steps.length) return null
  return (steps[(steps.length - 1) >> 1]! + steps[steps.length >> 1]!) / 2
}

/** A reason to look at a contact, with what its sentence names. */
export type ScreeningReason =
  | { chave: 'fora_do_eixo' | 'grade'; valores: { desvio: string; metade: string } }
  | { chave: 'espacamento'; valores: { passo: string; referencia: string } }
  | { chave: 'eletrodo_curto'; valores: { n: number } }

/** Of each contact that is odd, why. */
export function criteriosDaTela(
  shafts: readonly ElectrodeShaft[],
  toleranciaMm: number,
  referencia: number | null,
): Map<string, ScreeningReason[]> {
  const found = new Map<string, ScreeningReason[]>()
  const mm = (value: number) => decimalDaTela(value.toFixed(2))
  for (const { contatos, desvios, passos, desviosGrade } of shafts) {
    for (const [i, { nome }] of contatos.entries()) {
      const reasons: ScreeningReason[] = []
      const desvio = desvios[i]!
      if (desvio > toleranciaMm / 2) {
        reasons.push({ chave: 'fora_do_eixo', valores: { desvio: mm(desvio), metade: mm(toleranciaMm / 2) } })
      }
      const [passo, grade] = [passos[i]!, desviosGrade[i]!]
      if (referencia && passo !== null && Math.abs(passo - referencia) > 0.3 * referencia) {
        reasons.push({ chave: 'espacamento', valores: { passo: mm(passo), referencia: mm(referencia) } })
      }
      if (referencia && grade !== null && Math.abs(grade) > referencia / 2) {
        reasons.push({ chave: 'grade', valores: { desvio: mm(Math.abs(grade)), metade: mm(referencia / 2) } })
      }
      if (contatos.length < 2) reasons.push({ chave: 'eletrodo_curto', valores: { n: contatos.length } })
      if (reasons.length) found.set(nome, reasons)
    }
  }
  return found
}
