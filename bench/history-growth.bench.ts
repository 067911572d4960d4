/*
 * Shows whether the application slows down as its history grows. Two profiles are made through the
 * application's own storing functions, one well used and one with hardly anything in it. Each is
 * then measured twice: by launching the application on its folder until the dashboard has rows,
 * and by saving and ending 500 runs in this process. The profiles share the one host that
 * `useHost` sets, so whoever works on a profile has to set its host first.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { createFakeHost } from '../host/fake'
import { dataOf, paths, useHost } from '../main/app'
import { gravarLote } from '../main/batches/store'
import { getJob, jobDirFor, jobEnd, listJobs, runJob, saveJob, updateJob } from '../main/jobs'
import { keepTask } from '../main/openneuro/download-list'
import { createProject } from '../main/workspace'
import type { JobRecord } from '../shared/jobs'
import { launch } from '../tools/launch'
import { attachSignedIn } from '../tools/request/page'
import type { Benchmark } from './frame'

const RUNS_OF_A_BATCH = 400
const DOWNLOAD_ENDINGS = ['done', 'error', 'canceled'] as const

interface Amounts {
  batches: number
  downloads: number
  projects: number
}

/** What somebody has after so much work, as the application itself writes it. */
async function makeProfile({ batches, downloads, projects }: Amounts) {
  const userData = mkdtempSync(join(tmpdir(), 'bench profile '))
  // Until the very end there may be something to write.
  process.once('exit', () => rmSync(userData, { recursive: true, force: true }))
  // The host has to be in place before anything is stored, since the calls below write to the
  // folders it names.
  const host = createFakeHost({ folders: { userData, resources: resolve('.'), app: resolve('.') } })
  useHost(host)
  paths.setWorkspaceDir(join(userData, 'workspace'))
  const clinic = resolve('examples/clinica.tsv')
  const request = { scriptId: 'template', code: readFileSync('r-library/template.R', 'utf8'), params: {} }
  // One real run gives a record and a folder with true results; the runs of all batches are copies
  // of it.
  const first = dataOf(await runJob({ ...request, inputFiles: [clinic] }))
  await jobEnd(first.id)
  const run = getJob(first.id)!
  if (run.state !== 'succeeded') throw new Error(run.error)

  for (let i = 0; i < batches; i++) {
    const id = `batch-${i}`
    const itens = Array.from({ length: RUNS_OF_A_BATCH }, (_, person) => {
      const jobId = `${id}-run-${person}`
      cpSync(run.jobDir, jobDirFor(jobId), { recursive: true })
      // Replacing the id in the JSON text also changes it where it is part of a longer string,
      // such as the path of the run's folder. Changing `id` alone would leave such places pointing
      // at the first run.
      const copy: JobRecord = JSON.parse(JSON.stringify(run).replaceAll(run.id, jobId))
      saveJob({ ...copy, batchId: id })
      return { participanteId: `sub-${person}`, sessaoId: null, estado: 'ok' as const, jobId }
    })
    const card = { scriptId: run.scriptId, scriptTitulo: run.scriptTitle, params: {} }
    const cohort = { cohortId: 'cohort', cohortNome: 'Estudo' }
    gravarLote({ id, ...cohort, ...card, criadoEm: run.startedAt, estado: 'concluido', itens })
  }
  for (let i = 0; i < downloads; i++) {
    const filename = `sub-${i}/anat/sub-${i}_T1w.nii.gz`
    const url = `https://s3.amazonaws.com/openneuro.org/ds000001/${filename}`
    const place = { datasetId: 'ds000001', filename, url, destPath: join(userData, filename) }
    const bytes = { receivedBytes: 1000, totalBytes: 1000 }
    // The endings take turns: 200 downloads give 67 done, 67 with an error and 66 canceled.
    const state = DOWNLOAD_ENDINGS[i % DOWNLOAD_ENDINGS.length]!
    keepTask({ id: `download-${i}`, ...place, ...bytes, state, startedAt: run.startedAt })
  }
  for (let i = 0; i < projects; i++) {
    const rootPath = join(userData, 'studies', `study-${i}`)
    mkdirSync(rootPath, { recursive: true })
    dataOf(await createProject({ name: `Estudo ${i}`, rootPath }))
  }
  // They are written in the background.
  for (const [file, last] of [
    ['jobs.json', listJobs()[0]!.id],
    ['downloads.json', `download-${downloads - 1}"`],
  ] as const) {
    const path = join(userData, file)
    // Without this wait the application could be launched on files that lack the last entries. It
    // ends only when the last download is found, so `downloads` must be at least 1.
    while (!existsSync(path) || !readFileSync(path, 'utf8').includes(last)) await pause(100)
  }
  return { userData, host, run }
}

type Profile = Awaited<ReturnType<typeof makeProfile>>

/** Waits until each of the dashboard's lists has rows: runs, downloads and analyses. */
const LISTS_STAND = `new Promise((stand) => {
  const look = () => {
    const lists = [...document.querySelectorAll('.dashboard .three:last-of-type > section')]
    const isThere = lists.length === 3 && lists.every((list) => list.querySelector('.entry'))
    if (isThere) stand()
    else requestAnimationFrame(look)
  }
  look()
})`

/** Milliseconds from the start of the application until the first screen shows what there is. */
async function firstScreen({ userData }: Profile): Promise<number> {
  const app = await launch({ LUMACREST_USER_DATA: userData })
  try {
    const page = await attachSignedIn(app)
    await page.evaluate(LISTS_STAND)
    // Wall-clock time, to match `startedAt`. Attaching and signing in are part of the figure,
    // closing is not.
    return Date.now() - app.startedAt
  } finally {
    await app.close()
  }
}

/** Five hundred runs that begin and end. */
async function workOn({ host, run }: Profile): Promise<number> {
  // The profile made last has left its own host in place, so without this line both measures would
  // work on the same history.
  useHost(host)
  // Called before the clock starts, so that a first reading of the history isn't counted with the
  // runs.
  listJobs()
  const start = performance.now()
  for (let i = 0; i < 500; i++) {
    const id = `new-${i}`
    saveJob({ ...run, id, jobDir: jobDirFor(id), batchId: 'new', state: 'running' })
    // Gives the event loop a turn between beginning and end, so writing in the background gets its
    // chance as it would in real use.
    await new Promise(setImmediate)
    updateJob(id, { state: 'succeeded' })
  }
  return performance.now() - start
}

/**
 * 5 batches of 400 runs make the 2,000, and the real run they are copied from comes on top.
 */
const used = await makeProfile({ batches: 5, downloads: 200, projects: 50 })
/**
 * No batch is needed here, as the first run is already in the list. One download and one project
 * are the least possible: `LISTS_STAND` waits for a row in each of the three lists and would never
 * end with an empty one.
 */
const fresh = await makeProfile({ batches: 0, downloads: 1, projects: 1 })

export default [
  {
    name: 'Start, to the first screen with 2,000 runs, 200 downloads and 50 projects',
    ours: () => firstScreen(used),
    beside: 'the same with one of each',
    theirs: () => firstScreen(fresh),
  },
  {
    name: 'Five hundred runs more',
    ours: () => workOn(used),
    beside: 'the same after one run',
    theirs: () => workOn(fresh),
  },
] satisfies Benchmark[]
