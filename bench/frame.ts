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

const ENDING = '.bench.ts'
/** Of the columns but the last; the longest names fit. */
const WIDTHS = [54, 21, 21, 6]

/** Runs the files of bench/ whose names hold one of the words, and prints each row once it is measured. */
export async function runBenchmarks(words: string[]): Promise<boolean> {
  const all = readdirSync('bench').filter((file) => file.endsWith(ENDING))
  const names = all.map((file) => file.slice(0, -ENDING.length)).sort()
  const unknown = words.filter((word) => !names.some((name) => name.includes(word)))
  if (unknown.length) {
    console.log(`There is no benchmark called ${unknown.join(', ')}. There are: ${names.join(', ')}`)
    return false
  }
  const chosen = words.length ? names.filter((name) => words.some((word) => name.includes(word))) : names
  // What is measured writes its log there, between the rows.
  for (const level of ['info', 'warn', 'error'] as const) console[level] = () => {}

  console.log(`About ${chosen.length === 1 ? 'a minute' : `${chosen.length} minutes`}: ${chosen.join(', ')}.
A ratio below 1 says that we are faster than the tool at the end of the row.
`)
  printRow(['', 'ours', 'the other', 'ratio', 'the other tool'])
  let ok = true
  const variables = new Set(Object.keys(process.env))
  for (const name of chosen) {
    try {
      const { module } = await runnerImport<{ default: Benchmark[] }>(`./bench/${name}${ENDING}`)
      for (const benchmark of module.default) printRow(await measure(benchmark))
    } catch (error) {
      console.log(`${name} failed:`, error)
      ok = false
    } finally {
      // What one file sets, like the address of its services, isn't for the next.
      for (const set of Object.keys(process.env)) if (!variables.has(set)) delete process.env[set]
    }
  }
  return ok
}

function printRow(cells: string[]): void {
  console.log(cells.map((cell, column) => cell.padEnd(WIDTHS[column] ?? 0)).join('  '))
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
