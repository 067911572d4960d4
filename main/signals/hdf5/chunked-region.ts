/*
 * Fills `memory` with a run of rows from a dataset stored in chunks. It takes from the chunk index
 * the chunks that overlap those rows, decodes them in batches through the cache in
 * `context.decoded`, and hands each to placeChunk. Decoding reads the stored bytes, undoes the
 * filters and then puts the numbers in the machine's byte order.
 */
import { swapForeignOrder } from './byte-order'
import { type Chunk, type ChunkedInfo, chunkBytesOf, readChunkIndex } from './chunk-index'
import { fileOffset, type H5Context } from './context'
import type { Region } from './dataset-info'
import { undoFilter } from './filters'
import { placeChunk } from './place-chunk'

export const MAX_BYTES_PER_READ = 1_200_000_000
/** Of the chunks that are decoded at the same time. */
const MOST_AT_ONCE = 32
const BYTES_AT_ONCE = 16 * 1024 * 1024

export async function readChunkedRegion(
  context: H5Context,
  info: ChunkedInfo,
  region: Region,
  memory: Uint8Array,
): Promise<void> {
  const { chunkDims } = info.layout
  const { path, firstRow, rows, shape } = region
  // An array type adds its own dimensions to `shape`, so unequal lengths give it away.
  if (chunkDims.length !== shape.length) {
    throw new Error(
      `O conjunto "${path}" combina layout fragmentado com tipo de arranjo, combinação que este leitor HDF5 não interpreta.`,
    )
  }
  const chunkBytes = chunkBytesOf(info)
  const refuseAbove = (bytes: number) => {
    if (bytes > MAX_BYTES_PER_READ) {
      throw new Error(`Bloco (chunk) de ${bytes} bytes em "${path}" excede o limite deste leitor.`)
    }
  }
  refuseAbove(chunkBytes)
  const endRow = firstRow + rows
  const endOf = ({ place }: Chunk) => place[0]! + chunkDims[0]!
  const chunks = (await readChunkIndex(context, info)).filter(
    (chunk) => chunk.place[0]! < endRow && endOf(chunk) > firstRow,
  )
  // Counts the chunks that reach past the last row, which a read going on from endRow needs again:
  // with chunks of 100 rows, rows 0 to 249 count those that start at row 200.
  context.decoded.makeRoomFor(chunks.filter((chunk) => endOf(chunk) > endRow).length * chunkBytes)

  const decode = (chunk: Chunk) => {
    refuseAbove(chunk.storedBytes)
    return context.decoded.get(chunk, chunkBytes, () => decodeChunk(context, info, chunk, chunkBytes))
  }
  // Chunks of 1 MiB go 16 at a time, small ones at most 32, and rounding up leaves at least one
  // however large the chunk.
  const atOnce = Math.min(MOST_AT_ONCE, Math.ceil(BYTES_AT_ONCE / chunkBytes))
  for (let next = 0; next < chunks.length; next += atOnce) {
    const some = chunks.slice(next, next + atOnce)
    const decoded = await Promise.all(some.map(decode))
    for (const [i, { place }] of some.entries()) {
      await placeChunk(decoded[i]!, { place, chunkDims, elementSize: info.type.size }, region, memory)
    }
  }
}

async function decodeChunk(
  context: H5Context,
  { filters, type }: ChunkedInfo,
  { address, storedBytes, filterMask }: Chunk,
  chunkBytes: number,
): Promise<Buffer> {
  let bytes = await context.reader.read(fileOffset(context, address), storedBytes)
  // Undone last to first, against the order of writing. The pairs are made before the reversal, so
  // `i` still matches the mask: a mask of 2 skips filter 1.
  for (const [i, filter] of [...filters.entries()].reverse()) {
    if (!((filterMask >>> i) & 1)) bytes = await undoFilter(filter, bytes, type.size, chunkBytes)
  }
  // Comes last because the filters worked on bytes in the file's order.
  await swapForeignOrder(bytes, type)
  return bytes
}
