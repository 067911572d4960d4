/*
 * Measures what a full history of runs costs, in this process and in the launched application. The
 * store here is filled first, and `fill` copies it into the profile of each application that
 * should have a history. Changes to a run are timed directly against the store, while lists and a
 * small analysis go through the page. One application, `app`, stays open for several entries; the
 * entries about starting launch their own.
 */
import { cpSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { createFakeHost } from '../host/fake'
import { paths, useHost } from '../main/app'
import { listJobs, saveJob, updateJob } from '../main/jobs/store'
import type { JobRecord } from '../shared/jobs'
import { runCard } from '../tools/card-runner'
import type { Card } from '../tools/cards.mjs'
import { launch } from '../tools/launch'
import { attachToPage } from '../tools/request/page'
import { type Benchmark, longestWaitDuring } from './frame'

useHost(createFakeHost())

/** With the one that goes on, two hundred runs with two long tables each, as a history that is full has them. */
const rows = Array.from({ length: 500 }, (_, i) => Array.from({ length: 10 }, (_, k) => i / (k + 3)))
/**
 * Two of these in each of 199 records make 199 × 2 × 500 × 10 = 1,990,000 numbers, most of them
 * with long decimals.
 */
const table = { type: 'table', title: 'T', table: { columns: rows[0]!.map(String), rows, totalRows: 500 } }
const history = Array.from({ length: 199 }, (_, i) => ({
  id: `job-${i}`,
  state: 'succeeded',
  startedAt: new Date(Date.UTC(2024, 0, 1) + i * 1000).toISOString(),
  artifacts: [table, table],
}))
for (const job of history) saveJob(job as JobRecord)

function fill(profile: string): void {
  cpSync(paths.jobsDir(), join(profile, 'jobs'), { recursive: true })
  // The index is written from the list in memory, so it doesn't matter whether the store has
  // already written its own.
  writeFileSync(join(profile, 'jobs.json'), JSON.stringify(listJobs(), null, 2))
}

async function signedIn(fillProfile?: typeof fill) {
  const app = await launch({}, fillProfile)
  const page = await attachToPage(app.debugAddress)
  // The account goes into the expression as a JSON literal, which keeps quotes in it from breaking
  // the code.
  await page.evaluate(`lumacrest.auth.login(${JSON.stringify({ ...app.account, remember: false })})`)
  return { ...app, page }
}

/** Milliseconds from the start of the application until the page has its first list of runs. */
async function firstList(fillProfile?: typeof fill): Promise<number> {
  const { page, startedAt, close } = await signedIn(fillProfile)
  // Answering 0 keeps the long list in the page; otherwise its way back to this process would be
  // measured too.
  await page.evaluate('lumacrest.jobs.list(200).then(() => 0)')
  const ms = Date.now() - startedAt
  await close()
  return ms
}

const app = await signedIn(fill)
/**
 * The page times itself, so the way of the expression there and back isn't part of the figure.
 */
const listInPage = `(async () => {
  const start = performance.now()
  await lumacrest.jobs.list(200)
  return performance.now() - start
})()`

const code = readFileSync('r-library/template.R', 'utf8')
const inputFiles = [resolve('examples/clinica.tsv')]
const request = { scriptId: 'template', inputFiles, params: {}, code }
/**
 * Listens before it asks for the run, and passes over events of other runs. The run counts as over
 * when its record has `finishedAt`; `stop` then removes the listener, so repeated measures don't
 * pile them up.
 */
const runInPage = `new Promise(async (ended, refused) => {
  let started
  const stop = lumacrest.jobs.onEvent(({ jobId, state, record }) => {
    if (jobId !== started?.data.id || !record?.finishedAt) return
    stop()
    if (state === 'succeeded') ended()
    else refused(new Error(record.error))
  })
  started = await lumacrest.jobs.run(${JSON.stringify(request)})
  if (!started.ok) refused(new Error(started.error))
})`

// Saved only after `app` was launched, so that application has the 199 finished runs, while those
// launched later by `firstList(fill)` get this one too.
saveJob({ ...history[0], id: 'running', state: 'running', startedAt: '2025-01-01T00:00:00Z' } as JobRecord)
async function change(): Promise<void> {
  for (let progress = 0; progress < 100; progress++) {
    updateJob('running', { progress })
    // Lets other work in between two changes. Without it the hundred would be one unbroken block,
    // and the longest wait would be the whole of it.
    await new Promise(setImmediate)
  }
}

export default [
  {
    name: 'A hundred changes to a run with two long tables, beside 200 others',
    ours: change,
    beside: 'writing the whole history as JSON once',
    theirs: () => writeFileSync(join(paths.userDataDir(), 'plain.json'), JSON.stringify(history, null, 2)),
  },
  {
    name: 'Longest wait of other requests meanwhile',
    ours: () => longestWaitDuring(change),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
  },
  {
    name: 'A small analysis, until the page has its results',
    ours: () => app.page.evaluate(runInPage),
    beside: 'the same card without the application',
    // The card is given only an id and no parameters, because `code` brings the script itself.
    theirs: () =>
      runCard({ card: { id: 'template', params: [] as Card['params'] } as Card, code, files: inputFiles }),
  },
  {
    name: 'The list of these runs, as the page waits for it',
    // The last entry that needs `app`, so it also closes it.
    ours: () => app.page.evaluate(listInPage),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
    end: app.close,
  },
  {
    name: 'Start, to the first list of these runs',
    ours: () => firstList(fill),
    beside: 'the same with an empty history',
    theirs: () => firstList(),
    runs: 5,
  },
] satisfies Benchmark[]
