/*
 * Exercises the job history from saving to pruning, on real files in the folders of a fake host. A
 * test either saves jobs through the store or lays down the files an earlier start would have
 * left, then compares the answers with what is on the disk. The list is written, and folders are
 * pruned and measured, in the background, which is why several expectations poll. What
 * `handToJobs` sets is put back at the end of a test that used it.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { JobRecord } from '../../shared/jobs'
import { paths, useHost } from '../app'
import { jobDirFor, removerPasta } from './folders'
import { completeRecord } from './history'
import { digestLeft, recordLeft } from './left'
import { handToJobs } from './neighbours'
import { readRecord } from './record-file'
import { normalizarRegistro } from './records'
import { jobsStorageUsage, MAX_JOBS_BYTES_DEFAULT, pruneJobs } from './storage'
import { getJob, listJobs, removeJob, saveJob, updateJob } from './store'

/**
 * Resolved anew at each call, so it follows whichever host is in use by then.
 */
const inUserData = (name: string) => join(paths.userDataDir(), name)
const onDisk = () => JSON.parse(readFileSync(inUserData('jobs.json'), 'utf8'))

beforeEach(() => useHost(createFakeHost()))

/** A finished job; the greater its number, the newer. */
function job(number: number, fields: Partial<JobRecord> = {}): JobRecord {
  // The number counts seconds from the start of 2024: job(4) starts at 00:00:04 and is newer than
  // job(3).
  const startedAt = new Date(Date.UTC(2024, 0, 1) + number * 1000).toISOString()
  // `fields` come last, so they can replace the id and the start as well.
  return normalizarRegistro({ id: `job-${number}`, state: 'succeeded', startedAt, ...fields })!
}

/**
 * Lays down the list, and the sizes in bytes by job id. It has to run after `useHost` and before
 * the history is first asked for, since a history already in memory would not notice the files.
 */
function begin(stored: unknown[], sizes: Record<string, unknown> = {}): void {
  writeFileSync(inUserData('jobs.json'), JSON.stringify(stored))
  writeFileSync(inUserData('jobs-sizes.json'), JSON.stringify(sizes))
}

test('records from the file are brought into form, and jobs of an earlier start have failed', () => {
  // Each odd value meets a rule of its own: the heading 3 becomes '', `true` becomes 'TRUE', `{}`
  // becomes null, the row 'x' is dropped, and 9.5 is cut to 9.
  const table = { columns: ['a', 3], rows: [[1, true, {}], 'x', [null]], totalRows: 9.5 }
  // 'done' is no known state and ends as failed, and 250 is held down to 100. The artefact of type
  // '?', the record without an id and the bare string are dropped.
  begin([
    {
      id: 'a',
      state: 'done',
      progress: 250,
      params: { x: [1] },
      artifacts: [{ type: 'table', table }, { type: '?' }],
    },
    {
      id: 'b',
      state: 'running',
      startedAt: '2024-01-01T00:00:00Z',
      label: 7,
      scriptTitle: 'Título',
      extra: 1,
    },
    { state: 'succeeded' },
    'x',
  ])
  // `toMatchObject` compares the lengths of arrays too, so exactly two records and one artefact
  // may be left.
  expect(listJobs()).toMatchObject([
    {
      id: 'a',
      state: 'failed',
      progress: 100,
      label: 'Execução',
      params: { x: [1] },
      artifacts: [
        {
          title: 'Sem título',
          table: { columns: ['a', ''], rows: [[1, 'TRUE', null], [null]], totalRows: 9 },
        },
      ],
    },
    { id: 'b', state: 'failed', label: 'Título', error: expect.stringContaining('fechado') },
  ])
  expect(getJob('b')).not.toHaveProperty('durationMs') // until the next start it was not running
  expect(getJob('b')).not.toHaveProperty('extra')
})

test('changes are merged, checked, and written newest first', async () => {
  saveJob(job(2, { state: 'running' }))
  // Needs no polling: `saveJob` writes the job's own record before it returns, and only the list
  // follows later.
  expect(readRecord('job-2')?.state).toBe('running')
  saveJob(job(1))
  saveJob(job(3))
  // One that had to wait begins later than it was asked for.
  saveJob(job(0, { state: 'pending' }))
  // Moves job-0 from second 0 to second 4, ahead of job-3, so an update has to put the list in
  // order again.
  updateJob('job-0', { startedAt: job(4).startedAt })
  // The id asked for wins over the one in the patch, an unknown state becomes failed, and 1.2 is
  // cut to 1.
  expect(updateJob('job-2', { id: 'other', state: '?' as never, exitCode: 1.2 })).toMatchObject({
    id: 'job-2',
    state: 'failed',
    exitCode: 1,
  })
  expect(updateJob('unknown', {})).toBeNull()
  await removeJob('job-1')
  expect(listJobs().map(({ id }) => id)).toEqual(['job-0', 'job-3', 'job-2'])
  expect(listJobs(1)).toHaveLength(1)
  await expect
    .poll(() => readFileSync(inUserData('jobs.json'), 'utf8'))
    .toBe(`${JSON.stringify(listJobs(), null, 2)}\n`)
})

test('old jobs leave the history with their folders, by number and by size', async () => {
  // The first size belongs to job-9, the second to job-8, and so on down to job-6.
  const gigabytes = (sizes: number[]) =>
    Object.fromEntries(sizes.map((size, i) => [`job-${9 - i}`, size * 1024 ** 3]))
  // The cases fit a limit of at least 19 and less than 21 GB. 15 + 6 is too much, and job-7 goes
  // too although 15 + 1 would fit: once a job is over, the older ones follow. The newest stays
  // even with 25 GB of its own. In the last case 1 + 18 fits, and 2 more do not.
  const cases = [
    { sizes: gigabytes([15, 6, 1, 1]), kept: ['job-9'] },
    { sizes: gigabytes([25, 1, 1, 1]), kept: ['job-9'] },
    { sizes: gigabytes([1, 18, 2, 0]), kept: ['job-9', 'job-8'] },
  ]
  for (const { sizes, kept } of cases) {
    useHost(createFakeHost())
    begin([job(9), job(8), job(7), job(6)], sizes)
    // Only the oldest job gets a folder, which goes in all three cases.
    mkdirSync(join(jobDirFor('job-6'), 'out'), { recursive: true })
    await pruneJobs()
    // An earlier test's pruning may be the one that removes it.
    await expect.poll(() => existsSync(jobDirFor('job-6'))).toBe(false)
    expect(listJobs().map(({ id }) => id)).toEqual(kept)
  }

  useHost(createFakeHost())
  const many = Array.from({ length: 201 }, (_, i) => job(201 - i))
  begin(many, Object.fromEntries(many.map(({ id }) => [id, 1])))
  // Saving sets off the pruning by itself. With 202 jobs for 200 places, job-0 counts as the
  // newest by its start in 2025, so job-2 and job-1 have to go.
  saveJob(job(0, { state: 'pending', startedAt: '2025-01-01T00:00:00Z' }))
  // Asks for 1000, since the default limit of the list could hide jobs that are still stored.
  await expect.poll(() => listJobs(1000)).toHaveLength(200)
  expect([getJob('job-0')?.state, getJob('job-3')?.state, getJob('job-2')]).toEqual([
    'pending',
    'succeeded',
    null,
  ])
})

test('what somebody made or started from in an old job keeps it, and pushes out no other', async () => {
  const finishedAt = '2024-02-01T00:00:00.000Z'
  const map = join(jobDirFor('job-1'), 'out', 'map.nii')
  // Job-9 started from job-4, and job-4 from job-1, so the chain keeps both. Job-0 is kept for the
  // key among its artefacts. Job-2 started from another job, but nothing needs job-2 itself, so it
  // goes.
  const jobs = [
    job(9, { inputFiles: [join(jobDirFor('job-4'), 'out', 'a.nii')] }),
    job(8),
    job(7, { finishedAt }),
    job(6, { finishedAt }),
    job(5),
    job(4, { params: { mapa: map } }),
    job(3, {
      finishedAt,
      artifacts: [{ type: 'file', title: 'T', path: join(jobDirFor('job-3'), 'out', 'b', 'own.csv') }],
    }),
    job(2, { inputFiles: [join(jobDirFor('job-0'), 'out', 'a.nii')] }),
    job(1),
    job(0, { artifacts: [{ type: 'file', title: 'Chave', path: '/out/chave-da-fila.csv' }] }),
  ]
  // At 9 GB each, only job-9 and job-8 fit by size. Job-8 would go as well if the older jobs that
  // are kept for their work counted against the limit.
  begin(jobs, Object.fromEntries(jobs.map(({ id }) => [id, 9 * 1024 ** 3])))
  // Both files are written now, long after `finishedAt`. Only the one in job-3 is listed among its
  // job's artefacts, so only job-6 holds something made by hand.
  for (const [id, name] of [
    ['job-6', 'b/mask_revisada.nii.gz'],
    ['job-3', 'b/own.csv'],
  ] as const) {
    mkdirSync(join(jobDirFor(id), 'out', 'b'), { recursive: true })
    writeFileSync(join(jobDirFor(id), 'out', name), '')
  }
  handToJobs({ volumesWithUnsavedWork: async () => [join(jobDirFor('job-5'), 'out', 'a.nii')] })
  await pruneJobs()
  expect(listJobs().map(({ id }) => id)).toEqual([
    'job-9',
    'job-8',
    'job-6',
    'job-5',
    'job-4',
    'job-1',
    'job-0',
  ])
  // Put back to none, so that no later test finds a volume with unsaved work.
  handToJobs({ volumesWithUnsavedWork: async () => [] })
})

test('an old job stays while its folder holds anything but what it left there, whatever date that bears', async () => {
  const old = new Date('2020-01-01')
  // The first three leave nothing new behind: the same content with a new date, or a file less.
  // 'B' is as long as 'A', so the size cannot give the correction away. The last path climbs from
  // out/masks/mask.nii to the job's folder itself.
  const changes: [id: string, change: (mask: string) => void][] = [
    ['untouched', () => {}],
    ['restored', (mask) => utimesSync(mask, old, new Date())],
    ['deleted', (mask) => rmSync(mask)],
    ['corrected in place', (mask) => writeFileSync(mask, 'B')],
    ['corrected elsewhere', (mask) => writeFileSync(`${mask}.corrected`, 'A')],
    ['noted beside the outputs', (mask) => writeFileSync(join(mask, '../../../notes.txt'), 'A')],
  ]
  const jobs = changes.map(([id]) => job(1, { id, finishedAt: new Date().toISOString() }))
  for (const [i, [, change]] of changes.entries()) {
    const out = join(jobs[i]!.jobDir, 'out', 'masks')
    mkdirSync(out, { recursive: true })
    writeFileSync(join(out, 'mask.nii'), 'A')
    // What the job left has to be recorded and digested before the change, or the change would
    // pass for a result.
    await recordLeft(jobs[i]!)
    await digestLeft(jobs[i]!)
    change(join(out, 'mask.nii'))
    // From the fourth change on, the files among the masks get a date before the job ended, so the
    // date cannot tell that somebody worked on them.
    for (const name of readdirSync(out)) if (i > 2) utimesSync(join(out, name), old, old)
  }
  // An earlier test's pruning may have read the empty history.
  useHost(createFakeHost({ folders: { userData: paths.userDataDir() } }))
  begin(
    [job(9), ...jobs],
    Object.fromEntries(['job-9', ...jobs.map(({ id }) => id)].map((id) => [id, 15 * 1024 ** 3])),
  )
  await pruneJobs()
  expect(listJobs().map(({ id }) => id)).toEqual([
    'job-9',
    'corrected in place',
    'corrected elsewhere',
    'noted beside the outputs',
  ])
})

test('batches go whole, and they and the jobs of a person do not push each other out', async () => {
  // Numbers its jobs upwards from `from`, so a batch with a higher start is newer as a whole.
  const batch = (name: string, from: number, count: number) =>
    Array.from({ length: count }, (_, i) => job(from + i, { batchId: name }))
  const sizes = (gigabytes: number, jobs: JobRecord[]) => jobs.map(({ id }) => [id, gigabytes * 1024 ** 3])
  const old = batch('old', 1000, 300)
  const kept = batch('kept', 2000, 10)
  const running = batch('running', 3000, 30)
  const newest = batch('newest', 4000, 2)
  // A person's 199 jobs and the 42 of the three newer batches make 241, more than the 200 places,
  // yet all stay: the two kinds are counted apart. The 300 old ones are too many beside the newer
  // batches and go together.
  begin(
    [...Array.from({ length: 199 }, (_, i) => job(i)), ...old, ...kept, ...running, ...newest],
    Object.fromEntries([
      ...sizes(0.01, old),
      ...sizes(0.1, kept),
      ...sizes(0.6, running),
      ...sizes(0.1, newest),
    ]),
  )
  // Of the old one, a job stays whose mask somebody corrected, and one whose results are still wanted.
  const reviewed = join(jobDirFor('job-1007'), 'out', 'mask.nii')
  handToJobs({
    isBatchRunning: (id) => id === 'running',
    reusedJobs: () => ['job-1008'],
    volumesWithUnsavedWork: async () => [reviewed],
  })
  await pruneJobs()
  // Half of the 2000 places go to batches, which is room for all 342 of their jobs. Without a name
  // it counts the jobs that belong to no batch.
  const left = (name?: string) => listJobs(2000).filter(({ batchId }) => batchId === name).length
  expect(['newest', 'running', 'kept', 'old', undefined].map(left)).toEqual([2, 30, 10, 2, 199])
  for (const id of ['job-1007', 'job-1008']) expect(getJob(id)).not.toBeNull()
  // Half of the places are for a person's own.
  expect(listJobs(20).filter(({ batchId }) => batchId)).toHaveLength(10)
  handToJobs({ isBatchRunning: () => false, reusedJobs: () => [], volumesWithUnsavedWork: async () => [] })
})

test('folders are measured without their links, a few at once', async () => {
  const jobs = Array.from({ length: 20 }, (_, i) => job(1000 + i))
  begin(jobs)
  for (const { jobDir } of jobs) {
    mkdirSync(join(jobDir, 'out'), { recursive: true })
    writeFileSync(join(jobDir, 'out', 'a.bin'), new Uint8Array(1000))
    // Following the link would add the contents of a system folder to the size.
    symlinkSync('/usr/bin', join(jobDir, 'link'))
  }
  const usage = await jobsStorageUsage()
  // On a busy machine the others may be measured before this answer.
  expect(usage.totalBytes).toBeGreaterThanOrEqual(8000)
  // Of the 20 folders, 8 are measured before the answer and 12 are still to come, hence at least 8
  // × 1000 bytes above.
  expect(usage).toMatchObject({
    jobCount: 20,
    maxBytes: MAX_JOBS_BYTES_DEFAULT,
    maxJobs: 200,
    pendingMeasurements: 12,
  })
  // Exactly 20 × 1000 bytes: the links themselves add nothing either.
  await expect.poll(async () => (await jobsStorageUsage()).totalBytes).toBe(20_000)
})

test('nothing outside the jobs folder is removed, nor that folder itself', async () => {
  const outside = inUserData('modelos')
  mkdirSync(outside)
  mkdirSync(jobDirFor('a'), { recursive: true })
  // The path of this one lies within the jobs folder, but what it points to does not.
  symlinkSync(outside, jobDirFor('link'))
  for (const path of [
    outside,
    paths.jobsDir(),
    jobDirFor('a/..'),
    jobDirFor('../modelos'),
    jobDirFor('link'),
  ]) {
    await removerPasta(path)
  }
  // `existsSync` follows links, so the last `true` needs both the link and its target to be there
  // still.
  expect([outside, jobDirFor('a'), jobDirFor('link')].map(existsSync)).toEqual([true, true, true])
  await removeJob('a') // has no record
  expect(existsSync(jobDirFor('a'))).toBe(false)
})

test('in a profile that has moved, jobs are found with their results and what they started from', () => {
  const before = paths.userDataDir()
  const scan = join(jobDirFor('job-1'), 'out', 'a.nii')
  const artifacts = [{ type: 'file' as const, title: 'A', path: scan }]
  saveJob(job(1, { artifacts }))
  // Covers paths in a plain list and within a parameter; '/data/b.nii' lies outside the profile
  // and has to stay as it is.
  saveJob(job(2, { inputFiles: [scan, '/data/b.nii'], params: { máscara: [scan], limiar: 1 } }))
  const userData = `${before} elsewhere`
  // Taken before the move, so the list still carries the old paths.
  const listed = JSON.stringify(listJobs())
  renameSync(before, userData)
  // The first round reads the list with its old paths; the second finds it empty and has to bring
  // the jobs back from their own records.
  for (const list of [listed, '[]']) {
    writeFileSync(join(userData, 'jobs.json'), list)
    useHost(createFakeHost({ folders: { userData } }))
    const now = scan.replace(before, userData)
    expect(getJob('job-1')).toMatchObject({ jobDir: jobDirFor('job-1'), artifacts: [{ path: now }] })
    expect(getJob('job-2')).toMatchObject({
      inputFiles: [now, '/data/b.nii'],
      params: { máscara: [now], limiar: 1 },
    })
  }
})

test('of many changes on their way to the disk, the last one stays', async () => {
  const table = { columns: ['a'], rows: [[1.5]], totalRows: 1 }
  begin([job(1, { artifacts: [{ type: 'table', title: 'T', table }] })])
  saveJob(job(2, { state: 'running' }))
  for (let i = 0; i < 100; i++) {
    updateJob('job-2', { progress: i })
    // Gives the event loop a turn after each change, so that writes can begin while newer changes
    // are still arriving.
    await new Promise(setImmediate)
  }
  await expect.poll(onDisk).toMatchObject([
    { id: 'job-2', progress: 99 },
    { id: 'job-1', artifacts: [{ table }] },
  ])
})

test('a job is kept whole by its own record, whatever became of the list', async () => {
  const rows = Array.from({ length: 500 }, (_, i) => [i, 'x'])
  const artifacts = [
    { type: 'table' as const, title: 'T', table: { columns: ['a', 'b'], rows, totalRows: 900 } },
  ]
  // A list of before the records, and what a killed application left.
  begin([job(0), job(1, { artifacts }), job(2, { state: 'running' }), job(4)])
  for (const id of ['job-0', 'job-1']) mkdirSync(jobDirFor(id), { recursive: true })
  completeRecord('job-0')
  saveJob(job(3, { artifacts }))
  // The patch names no artefacts, so the stored ones must survive. `updateJob` starts from the
  // whole record, not from the listed one, whose tables are cut short.
  updateJob('job-3', { label: 'novo' })
  await removeJob('job-4')

  const userData = paths.userDataDir()
  // The list as it was written, one that knows job-2 only, and an empty one: each has to lead to
  // the same four jobs.
  const lists = [onDisk(), [job(2, { state: 'running' })], []]
  expect(lists[0].map(({ id }: JobRecord) => id)).not.toContain('job-4')
  for (const list of lists) {
    writeFileSync(inUserData('jobs.json'), JSON.stringify(list))
    useHost(createFakeHost({ folders: { userData } }))
    expect(listJobs().map(({ id, state }) => `${id} ${state}`)).toEqual([
      'job-3 succeeded',
      'job-2 failed',
      'job-1 succeeded',
      'job-0 succeeded',
    ])
    for (const id of ['job-1', 'job-3']) expect(getJob(id)?.artifacts).toEqual(artifacts)
    expect(listJobs()[0]).toMatchObject({ label: 'novo', artifacts: [{ table: { totalRows: 900 } }] })
    // The list carries the first 5 of the 500 rows, while `getJob` above answers all of them.
    expect(listJobs()[0]!.artifacts[0]!.table!.rows).toEqual(rows.slice(0, 5))
  }
})
