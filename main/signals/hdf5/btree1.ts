import { pause } from '../../app'
import { fileOffset, type H5Context } from './context'
import { Cursor, hasSignature, UNDEFINED_ADDRESS } from './fields'

const MAX_BTREE_NODES = 500_000

/** What a tree is for, and what is said of it when it is damaged. */
export interface TreeUse {
  type: number
  keyBytes: number
  tooManyNodes: string
  noSignature: string
  wrongType(type: number): string
}

/** What hangs on the lowest nodes of a tree, each with the key before it, a node at a time. */
export async function* readBTree1(
  context: H5Context,
  root: number,
  use: TreeUse,
): AsyncGenerator<{ key: Buffer; child: number }[]> {
  const { offsetSize, reader } = context
  const nodes = new Set([root])
  let visited = 0
  // A set goes on to what joins it during the walk, and takes each address once.
  for (const address of nodes) {
    if (address === UNDEFINED_ADDRESS) continue
    if (++visited > MAX_BTREE_NODES) throw new Error(use.tooManyNodes)
    await pause.ifDue()
    const start = fileOffset(context, address)
    const headBytes = 8 + 2 * offsetSize
    const head = await reader.readUpTo(start, headBytes)
    if (!hasSignature(head, 'TREE')) throw new Error(use.noSignature)
    const fields = new Cursor(head, context, 4)
    const type = fields.u8()
    if (type !== use.type) throw new Error(use.wrongType(type))
    const level = fields.u8()
    const count = fields.u16()
    const body = await reader.readUpTo(start + headBytes, count * (use.keyBytes + offsetSize) + use.keyBytes)
    const cursor = new Cursor(body, context)
    const entries = Array.from({ length: count }, () => ({
      key: cursor.bytes(use.keyBytes),
      child: cursor.offset(),
    }))
    if (level === 0) yield entries
    else for (const { child } of entries) nodes.add(child)
  }
}
