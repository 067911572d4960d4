/*
 * Parses a dataspace message of version 1 or 2 into the sizes of its dimensions and whether it
 * holds a scalar.
 */
import type { H5Context } from './context'
import { Cursor } from './fields'

export const MAX_RANK = 32

export interface H5Dataspace {
  /** The slowest-varying first; the single dimension 0 when there are no values at all. */
  dims: number[]
  /** One value by itself. */
  scalar: boolean
}

export function parseDataspace(context: H5Context, body: Buffer): H5Dataspace {
  const cursor = new Cursor(body, context)
  const version = cursor.u8()
  if (version !== 1 && version !== 2) {
    throw new Error(`Mensagem Dataspace versão ${version} não é suportada (aceitas: 1 e 2).`)
  }
  const rank = cursor.u8()
  const flags = cursor.u8()
  // Version 2 states the kind: 0 scalar, 1 simple, 2 null. Version 1 has no such field, so rank 0
  // gives 0 and a higher rank gives 1.
  const kind = version === 2 ? cursor.u8() : rank && 1
  if (version === 1) cursor.skip(5)
  if (rank > MAX_RANK) {
    throw new Error(`Conjunto de dados com ${rank} dimensões: acima do limite de ${MAX_RANK}.`)
  }
  if (kind === 2) return { dims: [0], scalar: false }
  // Maximum sizes may follow these in the message; they are left unread.
  const dims = Array.from({ length: rank }, () => cursor.length())
  if (flags & 2) throw new Error('Dataspace com índices de permutação não é suportado.')
  return { dims, scalar: kind === 0 }
}
