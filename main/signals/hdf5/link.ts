import type { H5Context } from './context'
import { Cursor } from './fields'

export const MAX_LINKS_PER_GROUP = 200_000

export type H5Link =
  | { kind: 'hard'; address: number }
  | { kind: 'soft'; target: string }
  /** Listed, but never followed. */
  | { kind: 'externo'; file: string; target: string }

/** A link as the newer forms of groups store it; null for a kind that is not followed. */
export function parseLinkMessage(context: H5Context, body: Buffer): { name: string; link: H5Link } | null {
  const cursor = new Cursor(body, context)
  const version = cursor.u8()
  if (version !== 1) throw new Error(`Mensagem Link versão ${version} não é suportada (apenas a versão 1).`)
  const flags = cursor.u8()
  const type = flags & 8 ? cursor.u8() : 0
  const hasCreationOrder = flags & 4
  const hasCharacterSet = flags & 16
  cursor.skip((hasCreationOrder ? 8 : 0) + (hasCharacterSet ? 1 : 0))
  const name = cursor.bytes(cursor.uvar(1 << (flags & 3))).toString('utf8')
  if (type === 0) return { name, link: { kind: 'hard', address: cursor.offset() } }
  if (type !== 1 && type !== 64) return null
  const value = cursor.bytes(cursor.u16())
  if (type === 1) return { name, link: { kind: 'soft', target: value.toString('utf8') } }
  // A byte of flags, then the file and the path in it, each ended by a NUL.
  const [file = '', target = '', ...rest] = value.toString('utf8', 1).split('\0')
  return { name, link: { kind: 'externo', file, target: rest.length ? target : '' } }
}
