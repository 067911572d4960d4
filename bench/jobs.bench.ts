import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createFakeHost } from '../host/fake'
import { useHost } from '../main/app'
import { saveJob, updateJob } from '../main/jobs/store'
import type { JobRecord } from '../shared/jobs'
import { type Benchmark, longestWaitDuring } from './frame'

const host = createFakeHost()
useHost(host)

/** Two hundred jobs, each with a long table, as a history that is full has them. */
const rows = Array.from({ length: 500 }, (_, i) => Array.from({ length: 10 }, (_, k) => i / (k + 3)))
const table = { columns: rows[0]!.map(String), rows, totalRows: 500 }
const history = Array.from({ length: 200 }, (_, i) => ({
  id: `job-${i}`,
  state: 'succeeded',
  startedAt: new Date(Date.UTC(2024, 0, 1) + i * 1000).toISOString(),
  artifacts: [{ type: 'table', title: 'T', table }],
}))
const file = join(host.folder('userData'), 'jobs.json')
writeFileSync(file, JSON.stringify(history))
saveJob({ ...history[0], id: 'running', state: 'running', startedAt: '2025-01-01T00:00:00Z' } as JobRecord)

async function change(): Promise<void> {
  for (let progress = 0; progress < 100; progress++) {
    updateJob('running', { progress })
    await new Promise(setImmediate)
  }
}

export default [
  {
    name: 'A hundred changes to a job beside 200 long tables',
    ours: change,
    beside: 'writing the whole history as JSON once',
    theirs: () => writeFileSync(`${file}.plain`, JSON.stringify(history, null, 2)),
  },
  {
    name: 'Longest wait of other requests meanwhile',
    ours: () => longestWaitDuring(change),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
  },
] satisfies Benchmark[]
