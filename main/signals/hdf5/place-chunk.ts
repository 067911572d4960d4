import { pause } from '../../app'
import type { Region } from './dataset-info'

/** Copied before others get their turn. */
const UNITS_PER_TURN = 256 * 1024
/** Measured: from there on, a run is copied faster as a block than unit by unit (30 ns against 2 ns for each). */
const LONG_RUN = 16

interface ChunkShape {
  /** Of its first element in the dataset. */
  place: number[]
  chunkDims: number[]
  elementSize: number
}

/** Equal runs of neighbours, from one place to another. */
interface Runs {
  from: Units
  fromAt: number
  fromStride: number
  to: Units
  toAt: number
  toStride: number
  length: number
  count: number
}

/** Words of four bytes where the elements are made of them. */
type Units = Int32Array | Uint8Array

/** Copies what a decoded chunk holds of the rows to its place among them. */
export async function placeChunk(
  bytes: Buffer,
  { place, chunkDims, elementSize }: ChunkShape,
  { firstRow, rows, shape }: Region,
  memory: Uint8Array,
): Promise<void> {
  // The part of the chunk to copy, along each dimension.
  const first = place.map((at, k) => (k === 0 ? Math.max(0, firstRow - at) : 0))
  const end = place.map((at, k) => Math.min(chunkDims[k]!, (k === 0 ? firstRow + rows : shape[k]!) - at))
  if (end.some((at, k) => at <= first[k]!)) return

  const isInWords = elementSize % 4 === 0
  const element = isInWords ? elementSize / 4 : elementSize
  const from = isInWords ? wordsOf(bytes) : bytes
  const to = isInWords ? wordsOf(memory) : memory
  const fromStrides = stridesOf(chunkDims, element)
  const toStrides = stridesOf(shape, element)
  // A list is a table with one column.
  const last = Math.max(1, place.length - 1)
  const length = (end[last] ?? 1) * element

  const copy = async (k: number, fromBase: number, toBase: number): Promise<void> => {
    const fromStride = fromStrides[k]!
    const toStride = toStrides[k]!
    const fromAt = fromBase + first[k]! * fromStride
    const toAt = toBase + first[k]! * toStride
    const count = end[k]! - first[k]!
    if (k === last - 1) return copyRuns({ from, fromAt, fromStride, to, toAt, toStride, length, count })
    for (let i = 0; i < count; i++) await copy(k + 1, fromAt + i * fromStride, toAt + i * toStride)
  }
  const start = place.reduce((sum, at, k) => sum + at * toStrides[k]!, -firstRow * toStrides[0]!)
  await copy(0, 0, start)
}

function wordsOf(bytes: Uint8Array): Int32Array {
  return new Int32Array(bytes.buffer, bytes.byteOffset, bytes.length >> 2)
}

/** How far neighbours along each dimension are apart. */
function stridesOf(dims: number[], element: number): number[] {
  const strides = dims.map(() => element)
  for (let k = dims.length - 2; k >= 0; k--) strides[k] = strides[k + 1]! * dims[k + 1]!
  return strides
}

async function copyRuns(runs: Runs): Promise<void> {
  const { from, fromAt, fromStride, toAt, toStride, length } = runs
  // A damaged chunk may be shorter than it should be.
  const count = Math.min(runs.count, Math.floor((from.length - fromAt - length) / fromStride) + 1)
  const isOnePiece = length === fromStride && length === toStride
  const perTurn = Math.ceil(UNITS_PER_TURN / length)
  for (let done = 0; done < count; done += perTurn) {
    await pause.ifDue()
    const some = Math.min(perTurn, count - done)
    const next = { ...runs, fromAt: fromAt + done * fromStride, toAt: toAt + done * toStride, count: some }
    if (isOnePiece) copyBlocks({ ...next, length: some * length, count: 1 })
    else if (length < LONG_RUN) copyUnits(next)
    else copyBlocks(next)
  }
}

function copyBlocks({ from, fromAt, fromStride, to, toAt, toStride, length, count }: Runs): void {
  for (let i = 0; i < count; i++) {
    const at = fromAt + i * fromStride
    to.set(from.subarray(at, at + length), toAt + i * toStride)
  }
}

function copyUnits({ from, fromAt, fromStride, to, toAt, toStride, length, count }: Runs): void {
  for (let i = 0, a = fromAt, b = toAt; i < count; i++, a += fromStride, b += toStride) {
    for (let j = 0; j < length; j++) to[b + j] = from[a + j]!
  }
}
