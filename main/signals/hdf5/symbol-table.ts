/*
 * Lists the links of a group stored in the old way, as a B-tree whose leaves point to symbol table
 * nodes. The nodes hold only offsets for names, so the group's local heap is located first and
 * passed along to each node. All nodes fill the same map, in which a repeated name keeps its last
 * link.
 */
import { pause } from '../../app'
import { readBTree1, type TreeUse } from './btree1'
import { fileOffset, type H5Context } from './context'
import { Cursor, hasSignature, textOf, UNDEFINED_ADDRESS } from './fields'
import { type H5Link, MAX_LINKS_PER_GROUP } from './link'

const CACHE_TYPE_SOFT_LINK = 2
const MAX_NAME_BYTES = 1024

interface LocalHeap {
  dataAddress: number
  dataSize: number
}

/** The links of an old-style group, by name. */
export async function readSymbolTableLinks(
  context: H5Context,
  treeAddress: number,
  heapAddress: number,
): Promise<Map<string, H5Link>> {
  const links = new Map<string, H5Link>()
  // A group without a tree has no links, and its heap isn't looked at.
  if (treeAddress === UNDEFINED_ADDRESS) return links
  const heap = await readLocalHeap(context, heapAddress)
  const use: TreeUse = {
    type: 0,
    keyBytes: context.lengthSize,
    tooManyNodes: 'B-tree v1 de grupo com nós demais (arquivo possivelmente corrompido).',
    noSignature: 'Nó de B-tree v1 do HDF5 sem a assinatura "TREE".',
    wrongType: (type) => `Nó de B-tree v1 do tipo ${type} encontrado onde se esperava um nó de grupo.`,
  }
  for await (const entries of readBTree1(context, treeAddress, use)) {
    for (const { child } of entries) await collectSymbolTableNode(context, child, heap, links)
  }
  return links
}

async function collectSymbolTableNode(
  context: H5Context,
  address: number,
  heap: LocalHeap,
  links: Map<string, H5Link>,
): Promise<void> {
  if (address === UNDEFINED_ADDRESS) return
  const { offsetSize, lengthSize, reader } = context
  const start = fileOffset(context, address)
  const head = await reader.readUpTo(start, 8)
  if (!hasSignature(head, 'SNOD')) {
    throw new Error('Nó de tabela de símbolos do HDF5 sem a assinatura "SNOD".')
  }
  const count = new Cursor(head, context, 6).u16()
  // The offset of the name, the address of the object, then 4 bytes of cache type, 4 unused and 16
  // whose meaning depends on that type. With widths of 8 bytes, an entry takes 40.
  const entryBytes = lengthSize + offsetSize + 24
  const entries = await reader.read(start + 8, count * entryBytes)
  // The limit counts the links of the whole group, since the map is shared between nodes; once it
  // is reached, further entries are left out without an error.
  for (let at = 0; at < entries.length && links.size < MAX_LINKS_PER_GROUP; at += entryBytes) {
    await pause.ifDue()
    const cursor = new Cursor(entries, context, at)
    const name = await readHeapString(context, heap, cursor.length())
    // Also the case where the name's offset lies outside the heap.
    if (!name) continue
    const target = cursor.offset()
    const cacheType = cursor.u32()
    // Brings the cursor to the last 16 bytes, which for a soft link begin with the heap offset of
    // its target path.
    cursor.skip(4)
    links.set(
      name,
      cacheType === CACHE_TYPE_SOFT_LINK
        ? { kind: 'soft', target: await readHeapString(context, heap, cursor.u32()) }
        : { kind: 'hard', address: target },
    )
  }
}

async function readLocalHeap(context: H5Context, address: number): Promise<LocalHeap> {
  const { lengthSize, offsetSize, reader } = context
  const head = await reader.read(fileOffset(context, address), 8 + 2 * lengthSize + offsetSize)
  if (!hasSignature(head, 'HEAP')) {
    throw new Error('Estrutura "local heap" do HDF5 sem a assinatura "HEAP".')
  }
  const cursor = new Cursor(head, context, 8)
  const dataSize = cursor.length()
  // The start of the heap's free list, which reading doesn't need.
  cursor.skip(lengthSize)
  return { dataAddress: cursor.offset(), dataSize }
}

async function readHeapString(context: H5Context, heap: LocalHeap, offset: number): Promise<string> {
  if (offset >= heap.dataSize) return ''
  // A string's length isn't stored, so a full window is read, cut at the heap's end: at offset 80
  // of a heap of 88 bytes, only 8.
  const length = Math.min(MAX_NAME_BYTES, heap.dataSize - offset)
  return textOf(await context.reader.read(fileOffset(context, heap.dataAddress) + offset, length))
}
