import { pause } from '../../app'
import { fileOffset, type H5Context } from './context'
import { Cursor, hasSignature, UNDEFINED_ADDRESS } from './fields'

const MAX_BTREE_NODES = 500_000
/** Of a node: signature, version and type, and the checksum at its end. */
const NODE_EXTRA_BYTES = 10
const RECORDS_AT = 6

interface H5BTree2Header {
  nodeSize: number
  recordSize: number
  depth: number
  rootAddress: number
  rootRecords: number
  /** Bytes that the number of a child's own records takes. */
  maxNrecSize: number
  /** Bytes that the number of all records below a child takes, by the child's depth. */
  cumMaxNrecSize: number[]
}

/** The records of a tree: a node's own, then those of its children. `use` is the type that is expected. */
export async function* readBTree2(
  context: H5Context,
  address: number,
  use: { type: number; name: string },
): AsyncGenerator<Buffer> {
  const header = await readBTree2Header(context, address, use)
  const { nodeSize, recordSize } = header
  let visited = 0
  // The next one to visit at the end.
  const nodes = [{ address: header.rootAddress, count: header.rootRecords, depth: header.depth }]
  while (nodes.length) {
    const { address, count, depth } = nodes.pop()!
    if (address === UNDEFINED_ADDRESS || count === 0) continue
    if (++visited > MAX_BTREE_NODES) {
      throw new Error('B-tree v2 com nós demais (arquivo possivelmente corrompido).')
    }
    await pause.ifDue()
    const node = await context.reader.read(fileOffset(context, address), nodeSize)
    const expected = depth === 0 ? 'BTLF' : 'BTIN'
    if (!hasSignature(node, expected)) {
      const found = node.toString('latin1', 0, 4)
      throw new Error(`Nó de B-tree v2 sem a assinatura "${expected}" (encontrado "${found}").`)
    }
    const cursor = new Cursor(node, context, RECORDS_AT)
    for (let i = 0; i < count; i++) yield cursor.bytes(recordSize)
    if (depth === 0) continue
    const children = Array.from({ length: count + 1 }, () => {
      const child = { address: cursor.offset(), count: cursor.uvar(header.maxNrecSize), depth: depth - 1 }
      cursor.skip(header.cumMaxNrecSize[depth - 1]!)
      return child
    })
    nodes.push(...children.reverse())
  }
}

async function readBTree2Header(
  context: H5Context,
  address: number,
  use: { type: number; name: string },
): Promise<H5BTree2Header> {
  const { offsetSize, lengthSize, reader } = context
  const head = await reader.read(fileOffset(context, address), 22 + offsetSize + lengthSize)
  if (!hasSignature(head, 'BTHD')) {
    throw new Error('Cabeçalho de B-tree v2 do HDF5 sem a assinatura "BTHD".')
  }
  const cursor = new Cursor(head, context, 4)
  const version = cursor.u8()
  if (version !== 0) throw new Error(`B-tree v2 versão ${version} não é suportada (apenas a versão 0).`)
  const type = cursor.u8()
  if (type !== use.type) {
    throw new Error(`B-tree v2 de tipo ${type} encontrada onde se esperava ${use.name} (tipo ${use.type}).`)
  }
  const nodeSize = cursor.u32()
  const recordSize = cursor.u16()
  const depth = cursor.u16()
  if (nodeSize <= NODE_EXTRA_BYTES || recordSize === 0) {
    throw new Error('B-tree v2 com tamanho de nó ou de registro inválido.')
  }
  cursor.skip(2) // when nodes are split and merged
  const rootAddress = cursor.offset()
  const rootRecords = cursor.u16()
  const widths = countWidths(offsetSize, nodeSize, recordSize, depth)
  return { nodeSize, recordSize, depth, rootAddress, rootRecords, ...widths }
}

/** Counts take as many bytes as the largest possible one needs. */
function countWidths(
  offsetSize: number,
  nodeSize: number,
  recordSize: number,
  depth: number,
): Pick<H5BTree2Header, 'maxNrecSize' | 'cumMaxNrecSize'> {
  const room = nodeSize - NODE_EXTRA_BYTES
  let below = Math.floor(room / recordSize)
  const maxNrecSize = bytesFor(below)
  const cumMaxNrecSize = [0]
  for (let d = 1; d <= depth; d++) {
    const pointer = offsetSize + maxNrecSize + cumMaxNrecSize[d - 1]!
    const most = Math.floor((room - pointer) / (recordSize + pointer))
    if (!(most > 0)) {
      throw new Error('B-tree v2 com nós internos pequenos demais para o tamanho de registro declarado.')
    }
    below = (most + 1) * below + most
    cumMaxNrecSize.push(bytesFor(below))
  }
  return { maxNrecSize, cumMaxNrecSize }
}

function bytesFor(count: number): number {
  return Math.floor(log2Floor(count) / 8) + 1
}

export function log2Floor(value: number): number {
  return value > 0 ? Math.floor(Math.log2(value) + 1e-9) : 0
}
