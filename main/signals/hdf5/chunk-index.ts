import { pause } from '../../app'
import { readBTree1, type TreeUse } from './btree1'
import { fileOffset, type H5Context, oncePerFile } from './context'
import type { H5DatasetInfo } from './dataset-info'
import { Cursor, UNDEFINED_ADDRESS } from './fields'
import type { ChunkedLayout } from './layout'

export interface Chunk {
  /** Of its first element, a number per dimension. */
  place: number[]
  address: number
  storedBytes: number
  /** Bit i: the chunk did not go through filter i. */
  filterMask: number
}

/** A dataset in chunks. */
export interface ChunkedInfo extends H5DatasetInfo {
  layout: ChunkedLayout
}

export function isChunked(info: H5DatasetInfo): info is ChunkedInfo {
  return info.layout.kind === 'fragmentado'
}

/** Of a whole chunk, also where it reaches past the dataset. */
export function chunkBytesOf({ layout, type }: ChunkedInfo): number {
  return layout.chunkDims.reduce((product, size) => product * size, type.size)
}

/** The stored chunks of a dataset. */
export const readChunkIndex = oncePerFile(async (context, info: ChunkedInfo): Promise<Chunk[]> => {
  const { layout, dims } = info
  if (layout.address === UNDEFINED_ADDRESS) return []
  if (layout.index === 'btree1') return readTree(context, layout.address, dims.length)
  if (layout.index === 'implicito') return countOff(context, info)
  const { address, singleSize: storedBytes = chunkBytesOf(info), singleFilterMask: filterMask = 0 } = layout
  return [{ place: dims.map(() => 0), address, storedBytes, filterMask }]
})

async function readTree(context: H5Context, address: number, rank: number): Promise<Chunk[]> {
  const use: TreeUse = {
    type: 1,
    // Its size, its mask, its place, and a place within an element.
    keyBytes: 8 + 8 * (rank + 1),
    tooManyNodes: 'B-tree v1 de blocos com nós demais (arquivo possivelmente corrompido).',
    noSignature: 'Índice de blocos do HDF5 sem a assinatura "TREE".',
    wrongType: (type) => `Índice de blocos do HDF5 com nó do tipo ${type} (esperado 1).`,
  }
  const chunks: Chunk[] = []
  for await (const entries of readBTree1(context, address, use)) {
    for (const { key, child } of entries) {
      if (child === UNDEFINED_ADDRESS) continue
      const cursor = new Cursor(key, context)
      const storedBytes = cursor.u32()
      const filterMask = cursor.u32()
      const place = Array.from({ length: rank }, () => cursor.uvar(8))
      chunks.push({ place, address: child, storedBytes, filterMask })
    }
  }
  return chunks
}

/** Chunks that lie one after the other, all of them stored. */
async function countOff(context: H5Context, info: ChunkedInfo): Promise<Chunk[]> {
  const { dims, layout } = info
  const { address, chunkDims } = layout
  const storedBytes = chunkBytesOf(info)
  const total = dims.reduce((product, size, k) => product * Math.ceil(size / chunkDims[k]!), 1)
  context.reader.check(fileOffset(context, address), total * storedBytes)
  const chunks: Chunk[] = []
  const place = dims.map(() => 0)
  for (let n = 0; n < total; n++) {
    await pause.ifDue()
    chunks.push({ place: [...place], address: address + n * storedBytes, storedBytes, filterMask: 0 })
    for (let k = dims.length - 1; k >= 0; k--) {
      place[k]! += chunkDims[k]!
      if (place[k]! < dims[k]!) break
      place[k] = 0
    }
  }
  return chunks
}
