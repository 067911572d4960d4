/*
 * Reads the samples that window plans ask for, scales them to physical values and pushes them into
 * each plan's decimator, where the results stay. One scratch array serves all parts in turn.
 */
import type { FileHandle } from 'node:fs/promises'
import type { WindowPlan } from '../source'
import type { EdfHeader, EdfSignal } from './header'
import { readRanges } from './records'

export async function readSamples(file: FileHandle, header: EdfHeader, plans: WindowPlan[]): Promise<void> {
  const ranges = plans.map(({ index, startSample, count, decimator }) => {
    return { signal: header.signals[index]!, startSample, count, decimator }
  })
  const toPhysical = header.bytesPerSample === 2 ? fromInt16 : fromInt24
  // One for all parts: as many new ones would take longer than everything else.
  let memory = new Float64Array()
  for await (const parts of readRanges(file, header, ranges)) {
    for (const { range, bytes } of parts) {
      // A part cut short by the end of the file may stop inside a sample: 7 bytes of BDF give 2
      // values.
      const count = Math.floor(bytes.length / header.bytesPerSample)
      if (count > memory.length) memory = new Float64Array(count)
      const values = memory.subarray(0, count)
      toPhysical(bytes, range.signal, values)
      range.decimator.pushRun(values)
    }
  }
}

function fromInt16(bytes: Buffer, { scale, offset }: EdfSignal, values: Float64Array): void {
  // The view needs an even byteOffset, which holds because `readRanges` cuts its memory at whole
  // samples.
  const samples = new Int16Array(bytes.buffer, bytes.byteOffset, values.length)
  for (let i = 0; i < values.length; i++) values[i] = samples[i]! * scale + offset
}

/**
 * Bytes come lowest first: FE FF FF becomes -65536 | 65280 | 254, which is -2.
 */
function fromInt24(bytes: Buffer, { scale, offset }: EdfSignal, values: Float64Array): void {
  for (let i = 0, at = 0; i < values.length; i++, at += 3) {
    // The highest byte brings the sign.
    const sample = ((bytes[at + 2]! << 24) >> 8) | (bytes[at + 1]! << 8) | bytes[at]!
    values[i] = sample * scale + offset
  }
}
