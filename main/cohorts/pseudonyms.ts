import { createHmac, randomBytes } from 'node:crypto'
import { pause } from '../app'
import type { CohortState } from './state'

const BYTES_DO_SAL = 24
const DIGITOS = 10

/** By salt and participant: a salt belongs to one cohort, where pseudonyms last as long as the journal. */
const known = new Map<string, Map<string, string>>()

export function novoSal(): string {
  return randomBytes(BYTES_DO_SAL).toString('hex')
}

/** The pseudonym of every participant. Without the salt, nobody can tell whose it is. */
export async function pseudonimosDe({ sal, participantes }: CohortState): Promise<Record<string, string>> {
  const given = known.get(sal) ?? new Map<string, string>()
  known.set(sal, given)
  for (const { id } of participantes) {
    if (given.has(id)) continue
    given.set(id, derivarPseudonimo(sal, id))
    await pause.ifDue()
  }
  return Object.fromEntries(given)
}

function derivarPseudonimo(sal: string, participanteId: string): string {
  return `P${createHmac('sha256', sal).update(participanteId).digest('hex').slice(0, DIGITOS).toUpperCase()}`
}
