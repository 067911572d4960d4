import { pause } from '../../app'
import { type Chunk, type ChunkedInfo, chunkBytesOf, readChunkIndex } from './chunk-index'
import { fileOffset, type H5Context } from './context'
import { toHostOrder } from './datatype'
import { undoFilter } from './filters'
import type { Region } from './region'

export const MAX_BYTES_PER_READ = 1_200_000_000
/** Of the chunks that are decoded at the same time. */
const MOST_AT_ONCE = 32
const BYTES_AT_ONCE = 16 * 1024 * 1024

/** Copied before others get their turn. */
const BYTES_PER_TURN = 1024 * 1024
/** Measured: shorter runs are copied faster word by word than as a block. */
const SHORT_RUN_BYTES = 256

export async function readChunkedRegion(
  context: H5Context,
  info: ChunkedInfo,
  region: Region,
  memory: Uint8Array,
): Promise<void> {
  const { chunkDims } = info.layout
  const { path, firstRow, rows, shape } = region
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
  const lastRowOf = ({ place }: Chunk) => place[0]! + chunkDims[0]!
  const chunks = (await readChunkIndex(context, info)).filter(
    (chunk) => chunk.place[0]! < endRow && lastRowOf(chunk) > firstRow,
  )
  context.decoded.makeRoomFor(chunks.filter((chunk) => lastRowOf(chunk) > endRow).length * chunkBytes)

  const decode = (chunk: Chunk) => {
    refuseAbove(chunk.storedBytes)
    return context.decoded.get(chunk, chunkBytes, () => decodeChunk(context, info, chunk, chunkBytes))
  }
  const atOnce = Math.min(MOST_AT_ONCE, Math.ceil(BYTES_AT_ONCE / chunkBytes))
  for (let next = 0; next < chunks.length; next += atOnce) {
    const some = chunks.slice(next, next + atOnce)
    const decoded = await Promise.all(some.map(decode))
    for (const [i, { place }] of some.entries()) {
      await placeChunk(decoded[i]!, place, chunkDims, info.type.size, region, memory)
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
  for (const [i, filter] of [...filters.entries()].reverse()) {
    if (!((filterMask >>> i) & 1)) bytes = await undoFilter(filter, bytes, type.size, chunkBytes)
  }
  await toHostOrder(bytes, type)
  return bytes
}

/** Copies what a chunk holds of the rows to its place among them. */
async function placeChunk(
  bytes: Buffer,
  place: number[],
  chunkDims: number[],
  elementSize: number,
  { firstRow, rows, shape }: Region,
  memory: Uint8Array,
): Promise<void> {
  const from = place.map((at, k) => (k === 0 ? Math.max(0, firstRow - at) : 0))
  const to = place.map((at, k) => Math.min(chunkDims[k]!, (k === 0 ? firstRow + rows : shape[k]!) - at))
  if (to.some((end, k) => end <= from[k]!)) return
  const inChunk = stridesOf(chunkDims, elementSize)
  const inRows = stridesOf(shape, elementSize)

  const copy = async (k: number, sourceAt: number, targetAt: number): Promise<void> => {
    const source = { at: sourceAt + from[k]! * inChunk[k]!, stride: inChunk[k]! }
    const target = { at: targetAt + (place[k]! + from[k]!) * inRows[k]!, stride: inRows[k]! }
    const count = to[k]! - from[k]!
    // The last dimension makes one run, or in a list runs of one element.
    const isLast = k === place.length - 1
    if (isLast || k === place.length - 2) {
      const run = isLast ? elementSize : to[k + 1]! * elementSize
      if (!isLast) target.at += place[k + 1]! * elementSize
      return copyRuns(bytes, source, memory, target, run, count, elementSize)
    }
    for (let i = 0; i < count; i++) {
      await copy(k + 1, source.at + i * source.stride, target.at + i * target.stride)
    }
  }
  await copy(0, 0, -firstRow * inRows[0]!)
}

/** How many bytes lie between neighbours along each dimension. */
function stridesOf(dims: number[], elementSize: number): number[] {
  const strides = dims.map(() => elementSize)
  for (let k = dims.length - 2; k >= 0; k--) strides[k] = strides[k + 1]! * dims[k + 1]!
  return strides
}

interface Runs {
  at: number
  stride: number
}

async function copyRuns(
  from: Buffer,
  source: Runs,
  to: Uint8Array,
  target: Runs,
  run: number,
  runs: number,
  elementSize: number,
): Promise<void> {
  // A damaged chunk may be shorter than it should be.
  const stored = Math.min(runs, Math.floor((from.length - source.at - run) / source.stride) + 1)
  const isOnePiece = run === source.stride && run === target.stride
  const perTurn = Math.ceil(BYTES_PER_TURN / run)
  for (let first = 0; first < stored; first += perTurn) {
    await pause.ifDue()
    const count = Math.min(perTurn, stored - first)
    const sourceAt = source.at + first * source.stride
    const targetAt = target.at + first * target.stride
    if (isOnePiece) {
      to.set(from.subarray(sourceAt, sourceAt + count * run), targetAt)
    } else if (run > SHORT_RUN_BYTES) {
      for (let i = 0; i < count; i++) {
        const at = sourceAt + i * source.stride
        to.set(from.subarray(at, at + run), targetAt + i * target.stride)
      }
    } else {
      const isInWords = elementSize % 4 === 0
      const unit = isInWords ? 4 : 1
      const view = (bytes: Uint8Array) =>
        isInWords ? new Int32Array(bytes.buffer, bytes.byteOffset, bytes.length >> 2) : bytes
      copyShortRuns(
        view(from),
        { at: sourceAt / unit, stride: source.stride / unit },
        view(to),
        { at: targetAt / unit, stride: target.stride / unit },
        run / unit,
        count,
      )
    }
  }
}

function copyShortRuns(
  from: Int32Array | Uint8Array,
  source: Runs,
  to: Int32Array | Uint8Array,
  target: Runs,
  run: number,
  runs: number,
) {
  for (let i = 0, a = source.at, b = target.at; i < runs; i++, a += source.stride, b += target.stride) {
    for (let j = 0; j < run; j++) to[b + j] = from[a + j]!
  }
}
