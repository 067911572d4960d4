/*
 * Finds objects in a fractal heap, a space of its own addresses that is spread over blocks of the
 * file. Opening reads the header, walks the tree of indirect blocks and collects the direct ones,
 * sorted by their place in the heap. Reading then decodes an identifier into place and length,
 * looks up the block by binary search and reads just those bytes. Filtered heaps and huge objects
 * are refused.
 */
import { pause } from '../../app'
import { log2Floor } from './btree2'
import { fileOffset, type H5Context, oncePerFile } from './context'
import { Cursor, hasSignature, readUIntN, UNDEFINED_ADDRESS } from './fields'

/**
 * Counts indirect blocks as well as direct ones.
 */
const MAX_FRACTAL_BLOCKS = 100_000
const MAX_NESTING = 32

interface H5FractalHeap {
  maxManagedSize: number
  tableWidth: number
  startingBlockSize: number
  maxDirectBlockSize: number
  rootAddress: number
  /** Of the root block, which is a direct one when there are none. */
  currentRows: number
  /** Bytes that an object's place in the heap takes. */
  offsetSize: number
  /**
   * Bytes of the length in an identifier. With direct blocks up to 65536 and managed objects up to
   * 4096 bytes both bounds in `readFractalHeader` give 2.
   */
  lengthSizeInId: number
  /** What stands before the data of a direct block. */
  prefixBytes: number
}

interface H5DirectBlock {
  /** Its place in the heap, and its size with the prefix. */
  offset: number
  size: number
  /** Its place in the file. */
  position: number
}

/** Where groups and attributes of the newer form keep their messages. */
export interface ObjectHeap {
  read(id: Buffer): Promise<Buffer>
}

export const openFractalHeap = oncePerFile(async (context, address: number): Promise<ObjectHeap> => {
  const heap = await readFractalHeader(context, address)
  const blocks = await collectFractalBlocks(context, heap)
  // They come in order from a sound file; finding them by halves depends on it.
  blocks.sort((a, b) => a.offset - b.offset)
  return { read: (id) => readFractalObject(context, heap, blocks, id) }
})

async function readFractalHeader(context: H5Context, address: number): Promise<H5FractalHeap> {
  const { offsetSize: O, lengthSize: L, reader } = context
  // The sum of all fields read below: 142 bytes where addresses and lengths take 8. Near the end
  // of the file fewer may come, and then the cursor throws.
  const head = await reader.readUpTo(fileOffset(context, address), 22 + 3 * O + 12 * L)
  if (!hasSignature(head, 'FRHP')) {
    throw new Error('Estrutura "fractal heap" do HDF5 sem a assinatura "FRHP".')
  }
  const cursor = new Cursor(head, context, 4)
  const version = cursor.u8()
  if (version !== 0) throw new Error(`Fractal heap versão ${version} não é suportado (apenas a versão 0).`)
  cursor.skip(2) // length of the objects' identifiers
  if (cursor.u16() > 0) {
    throw new Error(
      'Fractal heap com filtros de E/S (blocos diretos comprimidos) não é suportado por este leitor.',
    )
  }
  const hasChecksums = cursor.u8() & 2
  const maxManagedSize = cursor.u32()
  // Huge objects, free space and statistics.
  cursor.skip(2 * O + 10 * L)
  const tableWidth = cursor.u16()
  const startingBlockSize = cursor.length()
  const maxDirectBlockSize = cursor.length()
  // Block sizes and row counts are derived from these three, so a zero would make the walk
  // meaningless.
  if (!tableWidth || !startingBlockSize || !maxDirectBlockSize) {
    throw new Error('Fractal heap com parâmetros inválidos na tabela de duplicação.')
  }
  // The header gives bits, identifiers hold whole bytes: 32 bits take 4, 33 would take 5.
  const offsetSize = Math.ceil(cursor.u16() / 8)
  cursor.skip(2) // rows that the root block began with
  // The order of these properties matters: the root's address must be read from the cursor before
  // the number of rows.
  return {
    maxManagedSize,
    tableWidth,
    startingBlockSize,
    maxDirectBlockSize,
    rootAddress: cursor.offset(),
    currentRows: cursor.u16(),
    offsetSize,
    lengthSizeInId: Math.min(
      Math.floor((log2Exact(maxDirectBlockSize) + 7) / 8),
      Math.floor(log2Floor(maxManagedSize) / 8) + 1,
    ),
    prefixBytes: 5 + O + offsetSize + (hasChecksums ? 4 : 0),
  }
}

async function collectFractalBlocks(context: H5Context, heap: H5FractalHeap): Promise<H5DirectBlock[]> {
  const { tableWidth, startingBlockSize, offsetSize } = heap
  // With blocks from 512 bytes and a table 4 wide, a row of the smallest blocks spans 2^11 bytes.
  // If direct blocks go up to 65536, there are 16 − 9 + 2 = 9 direct rows, since the first two
  // rows have the same size.
  const firstRowBits = log2Exact(startingBlockSize) + log2Exact(tableWidth)
  const directRows = log2Exact(heap.maxDirectBlockSize) - log2Exact(startingBlockSize) + 2
  const blocks: H5DirectBlock[] = []
  let visited = 0

  /** Damaged blocks may name each other in a circle. */
  const count = () => {
    if (++visited > MAX_FRACTAL_BLOCKS) {
      throw new Error('Fractal heap com blocos diretos demais (arquivo possivelmente corrompido).')
    }
  }
  const addDirect = (address: number, offset: number, size: number) => {
    // An absent block is left out, but the walk still advances past its range, so later blocks
    // keep their right places.
    if (address === UNDEFINED_ADDRESS) return
    count()
    if (size > heap.prefixBytes) blocks.push({ offset, size, position: fileOffset(context, address) })
  }
  const walkIndirect = async (address: number, rows: number, start: number, nesting: number) => {
    if (address === UNDEFINED_ADDRESS) return
    if (nesting > MAX_NESTING) throw new Error('Fractal heap com blocos indiretos aninhados demais.')
    count()
    await pause.ifDue()
    const headBytes = 5 + context.offsetSize + offsetSize
    // A damaged row count may ask for far too much; the reader refuses what goes beyond the file.
    const length = headBytes + rows * tableWidth * context.offsetSize + 4
    const block = await context.reader.read(fileOffset(context, address), length)
    if (!hasSignature(block, 'FHIB')) {
      throw new Error('Bloco indireto de fractal heap sem a assinatura "FHIB".')
    }
    const cursor = new Cursor(block, context, headBytes)
    let offset = start
    for (let row = 0; row < rows; row++) {
      // Rows 0 and 1 hold blocks of the starting size, and each later row doubles it: 512, 512,
      // 1024, 2048.
      const size = startingBlockSize * 2 ** Math.max(0, row - 1)
      for (let column = 0; column < tableWidth; column++, offset += size) {
        const child = cursor.offset()
        if (row < directRows) addDirect(child, offset, size)
        else await walkIndirect(child, log2Floor(size) - firstRowBits + 1, offset, nesting + 1)
      }
    }
  }

  // Without rows the root is itself a direct block, at place 0.
  if (heap.currentRows === 0) addDirect(heap.rootAddress, 0, startingBlockSize)
  else await walkIndirect(heap.rootAddress, heap.currentRows, 0, 0)
  return blocks
}

async function readFractalObject(
  context: H5Context,
  heap: H5FractalHeap,
  blocks: H5DirectBlock[],
  id: Buffer,
): Promise<Buffer> {
  if (!id.length) throw new Error('Identificador de objeto do fractal heap vazio.')
  // Bits 4 and 5 hold the type. For a tiny object the low four bits are its length less one: 0x23
  // is type 2 with 4 bytes after it.
  const type = (id[0]! >> 4) & 3
  // A tiny object stands in its identifier.
  if (type === 2) return id.subarray(1, 2 + (id[0]! & 15))
  if (type === 1) throw new Error('Objeto "huge" (fora do heap) do fractal heap não é suportado.')
  if (type === 3) throw new Error('Objeto de tipo 3 do fractal heap não é suportado.')
  const offset = readUIntN(id, 1, heap.offsetSize)
  const length = readUIntN(id, 1 + heap.offsetSize, heap.lengthSizeInId)
  const block = lastUpTo(blocks, offset)
  // Also catches places in the gap that an absent block leaves, where the search finds the block
  // before it.
  if (!block || offset + length > block.offset + block.size) {
    throw new Error(
      `Objeto do fractal heap no deslocamento ${offset} não está em nenhum bloco direto conhecido.`,
    )
  }
  // Places in the heap count the prefix too, so nothing is added for it, and a place inside it
  // cannot be an object's.
  const inBlock = offset - block.offset
  if (inBlock < heap.prefixBytes) {
    throw new Error('Objeto do fractal heap fora dos limites do bloco direto.')
  }
  return context.reader.read(block.position + inBlock, length)
}

/** The last block that begins at a place of the heap or before it. */
function lastUpTo(blocks: H5DirectBlock[], offset: number): H5DirectBlock | undefined {
  // In the end `low` is the number of blocks that begin at or before the place. With blocks at 0,
  // 512 and 1024, place 700 gives 2, so the block at 512. If it is 0, the answer is undefined.
  let low = 0
  let high = blocks.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (blocks[middle]!.offset <= offset) low = middle + 1
    else high = middle
  }
  return blocks[low - 1]
}

/**
 * Meant for powers of two, where rounding removes any error of the logarithm; 0 counts as 1 and
 * gives 0.
 */
function log2Exact(value: number): number {
  return Math.round(Math.log2(Math.max(1, value)))
}
