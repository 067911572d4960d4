/*
 * Reads rows of a dataset into memory the caller provides, by way of its layout: chunked data is
 * handed on, while compact and contiguous data is copied from the first row's byte onwards. Bytes
 * are swapped only after they are in place, and only those that were stored.
 */
import { swapForeignOrder } from './byte-order'
import { isChunked } from './chunk-index'
import { readChunkedRegion } from './chunked-region'
import { fileOffset, type H5Context } from './context'
import type { H5DatasetInfo, Region } from './dataset-info'
import { UNDEFINED_ADDRESS } from './fields'

/** Fills the memory, which holds zeros, with what is stored of the rows: numbers in the machine's byte order. */
export async function readRegion(
  context: H5Context,
  info: H5DatasetInfo,
  region: Region,
  memory: Uint8Array,
): Promise<void> {
  if (isChunked(info)) return readChunkedRegion(context, info, region, memory)
  const { layout, type } = info
  const start = region.firstRow * region.rowBytes
  if (layout.kind === 'compacto') {
    // Past the end of the data this comes out shorter or empty, and the rest of the memory keeps
    // its zeros.
    const stored = layout.data.subarray(start, start + memory.length)
    memory.set(stored)
    await swapForeignOrder(memory.subarray(0, stored.length), type)
  } else if (layout.kind === 'contiguo' && layout.address !== UNDEFINED_ADDRESS) {
    // Without a stored size, the memory's length alone decides.
    const length = Math.min(memory.length, (layout.size ?? Infinity) - start)
    if (length <= 0) return
    const stored = memory.subarray(0, length)
    await context.reader.readInto(fileOffset(context, layout.address) + start, stored)
    await swapForeignOrder(stored, type)
  }
}
