import type { FileHandle } from 'node:fs/promises'
import { pause, readAt } from '../../app'
import type { WindowPlan } from '../source'
import type { BrainVisionHeader, StoredSamples } from './header'

const READ_CHUNK_BYTES = 1024 * 1024

/** `blockSamples` is how many samples a vectorized file has for each channel. */
export async function readSamples(
  file: FileHandle,
  header: BrainVisionHeader,
  blockSamples: number,
  plans: WindowPlan[],
): Promise<void> {
  const wanted = plans.filter(({ count }) => count > 0)
  if (!header.isVectorized) {
    const width = header.channels.length
    const first = (wanted[0]?.startSample ?? 0) * width
    return readFrames(file, header, { first, width, columnOf: ({ index }) => index }, wanted)
  }
  for (const plan of wanted) {
    const first = plan.index * blockSamples + plan.startSample
    await readFrames(file, header, { first, width: 1, columnOf: () => 0 }, [plan])
  }
}

/** Where the samples lie: from the first one on, frames of so many, in each of which a channel has its column. */
interface Layout {
  first: number
  width: number
  columnOf(plan: WindowPlan): number
}

async function readFrames(
  file: FileHandle,
  { SampleType, isBigEndian, channels }: BrainVisionHeader,
  { first, width, columnOf }: Layout,
  plans: WindowPlan[],
): Promise<void> {
  const sampleBytes = SampleType.BYTES_PER_ELEMENT
  const frameBytes = width * sampleBytes
  // All channels have the same rate, and so the same samples in a window.
  const frames = plans[0]?.count ?? 0
  const framesAtOnce = Math.max(1, Math.floor(READ_CHUNK_BYTES / frameBytes))
  const memory = Buffer.allocUnsafeSlow(Math.min(framesAtOnce, frames) * frameBytes)
  const physical = new Float64Array(Math.min(framesAtOnce, frames))
  for (let done = 0; done < frames; done += framesAtOnce) {
    const wanted = memory.subarray(0, (frames - done) * frameBytes)
    const bytes = await readAt(file, first * sampleBytes + done * frameBytes, wanted)
    const complete = Math.floor(bytes.length / frameBytes)
    if (isBigEndian) swap(memory.subarray(0, complete * frameBytes), sampleBytes)
    const samples = new SampleType(memory.buffer, 0, complete * width)
    const values = physical.subarray(0, complete)
    for (const plan of plans) {
      toPhysical(samples, columnOf(plan), width, channels[plan.index]!.resolution, values)
      plan.decimator.pushRun(values)
    }
    if (bytes.length < wanted.length) return
    await pause.ifDue()
  }
}

function swap(bytes: Buffer, sampleBytes: number): void {
  if (sampleBytes === 2) bytes.swap16()
  else bytes.swap32()
}

function toPhysical(
  samples: StoredSamples,
  column: number,
  width: number,
  resolution: number,
  values: Float64Array,
): void {
  for (let i = 0, at = column; i < values.length; i++, at += width) values[i] = samples[at]! * resolution
}
