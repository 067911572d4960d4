import { readdirSync } from 'node:fs'
import { runnerImport } from 'vite'

/** One hot path, measured beside something independent that does the same work. */
export interface Benchmark {
  name: string
  ours: Measured
  /** What `theirs` is, like "plain loopback download". */
  beside: string
  theirs: Measured
  /** Bytes that each run moves: then the speed is shown too. */
  bytes?: number
  /** What the numbers that `ours` and `theirs` answer count, if not milliseconds. */
  unit?: string
  /** How often each is measured, in turn; the median counts. */
  runs?: number
  /** Frees what the runs share. */
  end?(): Promise<void> | void
}

/** Does the work once. A number it answers is taken as the milliseconds, when not all of the call counts. */
type Measured = () => unknown

/** How long the event loop was busy at a stretch: so long does another request wait for its answer. */
export async function longestWaitDuring(work: () => Promise<unknown>): Promise<number> {
  let longest = 0
  let last = performance.now()
  const others = setInterval(() => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }, 1)
  await work()
  clearInterval(others)
  return longest
}

/** Runs the files of bench/ whose names hold one of the words, and prints one table. */
export async function runBenchmarks(words: string[]): Promise<boolean> {
  const files = readdirSync('bench').filter(
    (file) => file.endsWith('.bench.ts') && (!words.length || words.some((word) => file.includes(word))),
  )
  if (!files.length) console.error('No file of bench/ has such a name.')
  const rows = [['', 'ours', 'beside', 'ratio', '']]
  let ok = files.length > 0
  for (const file of files) {
    console.error(`${file} …`)
    try {
      const { module } = await runnerImport<{ default: Benchmark[] }>(`./bench/${file}`)
      for (const benchmark of module.default) rows.push(await measure(benchmark))
    } catch (error) {
      console.error(error)
      rows.push([file, 'failed', '', '', ''])
      ok = false
    }
  }
  const widths = rows[0]!.map((_, column) => Math.max(...rows.map((row) => row[column]!.length)))
  const lines = rows.map((row) =>
    row
      .map((cell, column) => cell.padEnd(widths[column]!))
      .join('  ')
      .trimEnd(),
  )
  console.log(lines.join('\n'))
  return ok
}

async function measure(benchmark: Benchmark): Promise<string[]> {
  const { name, ours, theirs, beside, bytes, unit, runs = 7, end } = benchmark
  const times = { ours: [] as number[], theirs: [] as number[] }
  try {
    // The first round only warms up.
    for (let run = 0; run <= runs; run++) {
      const pair = { ours: await time(ours), theirs: await time(theirs) }
      if (run === 0) continue
      times.ours.push(pair.ours)
      times.theirs.push(pair.theirs)
    }
  } finally {
    await end?.()
  }
  const mine = median(times.ours)
  const other = median(times.theirs)
  // What is counted may be nothing at all, beside which no ratio stands.
  if (unit) return [name, `${mine.toFixed(1)} ${unit}`, other.toFixed(1), '', beside]
  return [name, show(mine, bytes), show(other, bytes), (mine / other).toFixed(2), beside]
}

async function time(work: Measured): Promise<number> {
  const start = performance.now()
  const answer = await work()
  return typeof answer === 'number' ? answer : performance.now() - start
}

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[values.length >> 1]!
}

function show(ms: number, bytes?: number): string {
  const duration = `${ms < 100 ? ms.toPrecision(3) : Math.round(ms)} ms`
  return bytes ? `${duration} (${Math.round(bytes / 1e3 / ms)} MB/s)` : duration
}
