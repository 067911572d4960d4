/*
 * Turns the bodies of two header messages, the data layout and the filter pipeline, into plain
 * objects, without reading further from the file. The layout parser branches by message version,
 * then by storage class, and every chunked branch ends in the same check against the dataset's
 * rank. Each parser moves a single cursor forward, so the order of the reads is the order of the
 * fields in the file. Versions or classes outside the handled ones throw.
 */
import { t } from '../../app'
import type { H5Context } from './context'
import { Cursor, textOf } from './fields'

export type H5Layout =
  | { kind: 'compacto'; data: Buffer }
  /** The size is null where the file leaves it to the dimensions. */
  | { kind: 'contiguo'; address: number; size: number | null }
  | ChunkedLayout

/** In chunks of equal dimensions, the slowest-varying first. */
export interface ChunkedLayout {
  kind: 'fragmentado'
  /** Of the tree, of the only chunk, or of the first of a row of chunks. */
  address: number
  /**
   * As many as the dataset has dimensions, none of them zero; the element size stored after them
   * is already taken off.
   */
  chunkDims: number[]
  index: 'btree1' | 'unico' | 'implicito'
  /** Of an only chunk with filters. */
  singleSize?: number
  singleFilterMask?: number
}

export interface H5Filter {
  id: number
  name: string
  clientData: number[]
}

const COMPACT = 0
const CONTIGUOUS = 1
const CHUNKED = 2

const REFUSED_INDEXES: Record<number, string> = { 3: 'Fixed Array', 4: 'Extensible Array', 5: 'B-tree v2' }

export function parseLayout(context: H5Context, body: Buffer, rank: number): H5Layout {
  const cursor = new Cursor(body, context)
  const version = cursor.u8()
  if (version < 1 || version > 4) {
    throw new Error(`Mensagem Data Layout versão ${version} não é suportada (aceitas: 1 a 4).`)
  }
  // Versions 1 and 2 store the number of dimensions before the class, later ones the class first,
  // so the cursor can't be shared beyond this point.
  if (version <= 2) return parseOldLayout(cursor, version, rank)
  const cls = cursor.u8()
  if (cls === COMPACT) return { kind: 'compacto', data: cursor.bytes(cursor.u16()) }
  if (cls === CONTIGUOUS) return { kind: 'contiguo', address: cursor.offset(), size: cursor.length() }
  if (cls !== CHUNKED) throw unknownClass(cls, version)
  if (version === 4) return parseIndexedChunks(cursor, rank)
  const count = cursor.u8()
  const address = cursor.offset()
  return chunksInTree(address, sizes(cursor, count, 4), rank)
}

function parseOldLayout(cursor: Cursor, version: number, rank: number): H5Layout {
  const count = cursor.u8()
  const cls = cursor.u8()
  cursor.skip(5)
  // The dimensions that follow stay unread: with a null size, the reader goes by the rows asked
  // for.
  if (cls === CONTIGUOUS) return { kind: 'contiguo', address: cursor.offset(), size: null }
  if (cls === CHUNKED) {
    const address = cursor.offset()
    return chunksInTree(address, sizes(cursor, count, 4), rank)
  }
  if (cls !== COMPACT) throw unknownClass(cls, version)
  // The dimensions, four bytes each, stand between the class and the data's 32-bit length.
  cursor.skip(4 * count)
  return { kind: 'compacto', data: cursor.bytes(cursor.u32()) }
}

function refusedIndex(type: number): string {
  if (type === 0) return t('erro.hdf5.indice_arvore')
  const tipo = REFUSED_INDEXES[type]
  return tipo ? t('erro.hdf5.indice_blocos', { tipo }) : t('erro.hdf5.indice_tipo', { tipo: type })
}

function parseIndexedChunks(cursor: Cursor, rank: number): ChunkedLayout {
  const isSingleFiltered = cursor.u8() & 2
  const count = cursor.u8()
  // The inner read, the width of each size, happens before the sizes themselves. A table in chunks
  // of 100 by 50 elements of 8 bytes has a count of 3 and the sizes 100, 50 and 8, which leaves
  // [100, 50].
  const chunkDims = sizes(cursor, count, cursor.u8()).slice(0, -1)
  const type = cursor.u8()
  // These two need no index structure: the address is that of the only chunk, or of the first in a
  // row of chunks.
  if (type !== 1 && type !== 2) {
    throw new Error(t('erro.hdf5.indice', { indice: refusedIndex(type) }))
  }
  // Must be read before the address below, since the size and the mask precede it, and only where
  // the flag is set. Reading them otherwise would take the address for a size.
  const single =
    type === 1 && isSingleFiltered ? { singleSize: cursor.length(), singleFilterMask: cursor.u32() } : {}
  const index = type === 1 ? 'unico' : 'implicito'
  return checked({ kind: 'fragmentado', address: cursor.offset(), chunkDims, index, ...single }, rank)
}

/** The last of the stored sizes is that of an element. */
function chunksInTree(address: number, stored: number[], rank: number): ChunkedLayout {
  // Without this, an empty list would stay empty after the slice and pass the rank check of a
  // dataset with no dimensions.
  if (!stored.length) throw new Error('Layout fragmentado sem dimensões de bloco.')
  return checked({ kind: 'fragmentado', address, chunkDims: stored.slice(0, -1), index: 'btree1' }, rank)
}

function checked(layout: ChunkedLayout, rank: number): ChunkedLayout {
  const { chunkDims } = layout
  if (chunkDims.length !== rank) {
    throw new Error(
      `Layout fragmentado com ${chunkDims.length} dimensão(ões) de bloco para um conjunto de ${rank}.`,
    )
  }
  if (chunkDims.includes(0)) throw new Error('Layout fragmentado com dimensão de bloco igual a zero.')
  return layout
}

function sizes(cursor: Cursor, count: number, width: number): number[] {
  return Array.from({ length: count }, () => cursor.uvar(width))
}

function unknownClass(cls: number, version: number): Error {
  return new Error(`Classe de layout ${cls} desconhecida na mensagem Data Layout v${version}.`)
}

/** The filters that each chunk went through when it was written. */
export function parsePipeline(context: H5Context, body: Buffer): H5Filter[] {
  const cursor = new Cursor(body, context)
  const version = cursor.u8()
  if (version !== 1 && version !== 2) {
    throw new Error(`Mensagem Filter Pipeline versão ${version} não é suportada (aceitas: 1 e 2).`)
  }
  const count = cursor.u8()
  if (version === 1) cursor.skip(6)
  return Array.from({ length: count }, () => {
    const id = cursor.u16()
    // Version 2 leaves the name's length out for ids below 256; reading it there would shift all
    // fields after it.
    const nameBytes = version === 1 || id >= 256 ? cursor.u16() : 0
    cursor.skip(2) // whether it may be left out
    const values = cursor.u16()
    const name = textOf(cursor.bytes(nameBytes))
    const clientData = sizes(cursor, values, 4)
    // Version 1 fills an odd number of values up to a multiple of eight bytes: 3 values take 12
    // bytes and 4 of padding. The next filter starts after that.
    if (version === 1 && values % 2) cursor.skip(4)
    return { id, name, clientData }
  })
}
