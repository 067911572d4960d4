import type { FileHandle } from 'node:fs/promises'
import { pause, readAt } from '../../app'
import type { EdfHeader, EdfSignal } from './header'

/** A read of its own costs as much as this much more in a longer one. */
const READ_COST_BYTES = 64 * 1024
const LONG_READ_BYTES = 1024 * 1024
const READS_IN_FLIGHT = 16
const BYTES_IN_FLIGHT = 16 * 1024 * 1024

/** Neighbouring samples of one signal. */
export interface SampleRange {
  signal: EdfSignal
  startSample: number
  count: number
}

/** Those of a range's samples that lie in one record: fewer bytes where the file ends. */
interface Part<R extends SampleRange> {
  range: R
  /** Good until the next parts are read. */
  bytes: Buffer
}

interface Place<R extends SampleRange> {
  range: R
  position: number
  length: number
}

/** Of the last reading, for the next one: the system takes a while to find new memory. */
let spare = Buffer.alloc(0)

/** Reads the samples of the ranges, many parts at a time: record by record, and in each in the order of the ranges. */
export async function* readRanges<R extends SampleRange>(
  file: FileHandle,
  header: EdfHeader,
  ranges: R[],
): AsyncGenerator<Part<R>[]> {
  const { recordBytes, dataOffset } = header
  const wanted = ranges.filter(({ count }) => count > 0)
  const first = Math.min(...wanted.map((range) => recordOf(range, range.startSample)))
  const end = 1 + Math.max(...wanted.map((range) => recordOf(range, range.startSample + range.count - 1)))

  const isDense = recordBytes <= wanted.length * READ_COST_BYTES
  const recordsAtOnce = isDense
    ? LONG_READ_BYTES / recordBytes
    : Math.min(READS_IN_FLIGHT / wanted.length, BYTES_IN_FLIGHT / recordBytes)
  const step = Math.max(1, Math.floor(recordsAtOnce))
  const needed = isDense ? Math.min(step, end - first) * recordBytes : 0
  const memory = spare.length >= needed ? spare : Buffer.allocUnsafeSlow(needed)
  spare = Buffer.alloc(0)

  for (let record = first; record < end; record += step) {
    const until = Math.min(end, record + step)
    const places = placesIn(header, wanted, record, until)
    if (isDense) {
      const start = dataOffset + record * recordBytes
      const bytes = await readAt(file, start, memory.subarray(0, (until - record) * recordBytes))
      yield places.map(({ range, position, length }) => {
        return { range, bytes: bytes.subarray(position - start, position - start + length) }
      })
    } else {
      const read = async ({ range, position, length }: Place<R>) => {
        return { range, bytes: await readAt(file, position, Buffer.allocUnsafeSlow(length)) }
      }
      yield await Promise.all(places.map(read))
    }
    await pause.ifDue()
  }
  if (memory.length <= LONG_READ_BYTES) spare = memory
}

function recordOf({ signal }: SampleRange, sample: number): number {
  return Math.floor(sample / signal.samplesPerRecord)
}

function placesIn<R extends SampleRange>(
  { dataOffset, recordBytes, bytesPerSample }: EdfHeader,
  ranges: R[],
  first: number,
  end: number,
): Place<R>[] {
  const places: Place<R>[] = []
  for (let record = first; record < end; record++) {
    for (const range of ranges) {
      const { samplesPerRecord, byteOffsetInRecord } = range.signal
      const from = Math.max(0, range.startSample - record * samplesPerRecord)
      const to = Math.min(samplesPerRecord, range.startSample + range.count - record * samplesPerRecord)
      if (from >= to) continue
      const position = dataOffset + record * recordBytes + byteOffsetInRecord + from * bytesPerSample
      places.push({ range, position, length: (to - from) * bytesPerSample })
    }
  }
  return places
}
