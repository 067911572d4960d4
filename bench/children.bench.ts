/*
 * Runs a shell command that prints one huge line and then a million short ones, and times how long
 * startChild takes to hand them over against Node's readline. Both sides put each line through
 * JSON, so the difference lies in the reading. The second benchmark repeats the work while a timer
 * looks for the longest stretch without a free event loop.
 */
import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { startChild } from '../main/app'
import { type Benchmark, longestWaitDuring } from './frame'

const LINES = 1_000_000
/** Three million characters without an end come first. */
const SCRIPT = `head -c 3000000 /dev/zero | tr '\\0' x; echo; yes abc | head -n ${LINES}`

async function readLines(): Promise<void> {
  let lines = 0
  const child = startChild('/bin/sh', ['-c', SCRIPT], {
    onStdoutLine: (line) => {
      // As much work as publishing each line.
      if (JSON.parse(JSON.stringify({ line })).line === 'abc') lines++
    },
  })
  await child.end
  // The long first line isn't 'abc' and goes uncounted, so a complete run counts exactly LINES.
  if (lines !== LINES) throw new Error('Lines are missing')
}

async function readLinesPlainly(): Promise<void> {
  const { stdout } = spawn('/bin/sh', ['-c', SCRIPT], { stdio: ['ignore', 'pipe', 'inherit'] })
  const lines = createInterface(stdout).on('line', (line) => JSON.parse(JSON.stringify({ line })))
  await new Promise((end) => lines.once('close', end))
}

export default [
  {
    name: 'A million lines of a program',
    ours: readLines,
    beside: "Node's readline",
    theirs: readLinesPlainly,
    runs: 3,
  },
  {
    name: 'Longest wait of other requests meanwhile',
    ours: () => longestWaitDuring(readLines),
    beside: 'the 100 ms allowed',
    // A number is taken as milliseconds, so a ratio below 1 means the wait stayed under 100 ms.
    theirs: () => 100,
    runs: 3,
  },
] satisfies Benchmark[]
