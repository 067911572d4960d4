import { createHmac, randomBytes } from 'node:crypto'
import { pause } from '../app'
import type { CohortState } from './state'

const SALT_BYTES = 24
const DIGITS = 10

/** By salt and participant: a salt belongs to one cohort, where pseudonyms last as long as the journal. */
const known = new Map<string, Map<string, string>>()

export function novoSal(): string {
  return randomBytes(SALT_BYTES).toString('hex')
}

/** The pseudonym of every participant. Without the salt, nobody can tell whose it is. */
export async function pseudonymsOf({ sal, participantes }: CohortState): Promise<Record<string, string>> {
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
  return `P${createHmac('sha256', sal).update(participanteId).digest('hex').slice(0, DIGITS).toUpperCase()}`
}
