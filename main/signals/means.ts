import type { Decimator } from './source'

/** Thins one channel while it is read: each block of neighbours leaves its mean. Blocks of one keep every sample. */
export class MeanDecimator implements Decimator {
  private filled = 0
  private sum = 0
  private position = 0

  /** The means are written into memory that has room for all of them. */
  constructor(
    private readonly means: Float32Array,
    private readonly block: number,
  ) {}

  pushRun(values: Float64Array | Float32Array): void {
    if (this.block === 1) {
      this.means.set(values, this.filled)
      this.filled += values.length
      return
    }
    for (let first = 0; first < values.length; ) {
      const end = Math.min(values.length, first + this.block - this.position)
      this.sum += sumOf(values, first, end)
      this.position += end - first
      first = end
      if (this.position === this.block) this.flush()
    }
  }

  finish(): Float32Array {
    if (this.position > 0) this.flush()
    return this.means.subarray(0, this.filled)
  }

  private flush(): void {
    this.means[this.filled++] = this.sum / this.position
    this.sum = 0
    this.position = 0
  }
}

function sumOf(values: Float64Array | Float32Array, first: number, end: number): number {
  let sum = 0
  for (let i = first; i < end; i++) sum += values[i]!
  return sum
}

/** Neighbouring samples of a channel, from the first that one of its parts wants to the last. */
export class SharedRun implements Decimator {
  readonly start: number
  readonly count: number
  private position: number

  constructor(private readonly parts: { start: number; count: number; decimator: Decimator }[]) {
    const wanted = parts.filter(({ count }) => count > 0)
    this.start = this.position = wanted.length ? Math.min(...wanted.map(({ start }) => start)) : 0
    this.count = Math.max(0, ...wanted.map(({ start, count }) => start + count - this.start))
  }

  pushRun(values: Float64Array | Float32Array): void {
    for (const { start, count, decimator } of this.parts) {
      const from = Math.max(0, start - this.position)
      const to = Math.min(values.length, start + count - this.position)
      if (from < to) decimator.pushRun(to - from === values.length ? values : values.subarray(from, to))
    }
    this.position += values.length
  }
}
