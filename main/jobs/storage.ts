import { lstatSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { JobRecord, JobStorageUsage } from '../../shared/jobs'
import { createStore, createTurns, log, numero, pause, perHost, safeResolve, t, tn } from '../app'
import { removerPasta } from './folders'
import { allJobs, dropJobs, findJob } from './history'
import { neighbours } from './neighbours'
import { removeRecord } from './record-file'
import { isFinal } from './records'
import { jobsBehind, jobsWithWork } from './worth-keeping'

export const JOB_SIZES_FILE = 'jobs-sizes.json'
export const MAX_JOBS_DEFAULT = 200
export const MAX_JOBS_BYTES_DEFAULT = 20 * 1024 ** 3

/** Batches have limits of their own, so that neither they nor a person's own jobs push the others out. */
const MAX_BATCH_JOBS = 5000

const MAX_MEASURED = 8
const LIMITE_ENTRADAS_MEDICAO = 200_000
const PROFUNDIDADE_MAXIMA_MEDICAO = 32
const ATRASO_MEDICAO_MS = 250

/** How much of the time pruning may take while a batch runs: it may have to look into thousands of folders. */
const SHARE_FOR_PRUNING = 1 / 20

const state = perHost(() => ({
  inTurn: createTurns(),
  waiting: null as Promise<void> | null,
  /** Prunes as soon as it may. */
  timer: null as NodeJS.Timeout | null,
  mayPruneAt: 0,
}))

/** Calls `pruneJobs` in a while, however often it is asked to. */
export function pruneSoon(): void {
  const now = state()
  now.timer ??= setTimeout(async () => {
    const start = performance.now()
    try {
      await pruneJobs()
    } finally {
      const end = performance.now()
      now.mayPruneAt = end + (end - start) / SHARE_FOR_PRUNING
      now.timer = null
    }
  }, now.mayPruneAt - performance.now()).unref()
}

/**
 * Removes the oldest jobs beyond the limits, with their folders. Those that hold somebody's work, or what another one
 * started from, stay and count towards no limit: they would push out every new one.
 */
export function pruneJobs(): Promise<void> {
  const now = state()
  now.waiting ??= now.inTurn(async () => {
    now.waiting = null
    for (const job of allJobs()) if (isFinal(job.state) && storedSize(job) === null) measureLater(job)
    if (beyondLimits(new Set()).length === 0) return
    const withWork = await jobsWithWork()
    // The history is another one by now: a test has gone on to the next application.
    if (now !== state()) return
    const cut = beyondLimits(withWork)
    if (cut.length === 0) return
    const freed = totalSize(cut)
    for (const { id } of cut) removeRecord(id)
    dropJobs(new Set(cut.map(({ id }) => id)))
    log.info(`[jobs] ${cut.length} execução(ões) antiga(s) removida(s) do histórico.`)
    const teto = size(MAX_JOBS_BYTES_DEFAULT)
    const values = { liberado: size(freed), ocupado: size(totalSize(allJobs())), teto }
    log.info(`[jobs] ${tn('historico.limpeza.resumo', cut.length, values)}`)
    forgetSizes()
    for (const job of cut) await removerPasta(job.jobDir)
  })
  return now.waiting
}

export async function jobsStorageUsage(): Promise<JobStorageUsage> {
  const ended = allJobs().filter((job) => isFinal(job.state))
  const unknown = ended.filter((job) => storedSize(job) === null)
  for (const job of unknown.slice(0, MAX_MEASURED)) await measure(job)
  for (const job of unknown.slice(MAX_MEASURED)) measureLater(job)
  return {
    totalBytes: totalSize(allJobs()),
    jobCount: allJobs().length,
    maxBytes: MAX_JOBS_BYTES_DEFAULT,
    maxJobs: MAX_JOBS_DEFAULT,
    pendingMeasurements: Math.max(0, unknown.length - MAX_MEASURED),
  }
}

/** Measures the folder of a job that has ended, soon, and prunes by what was found. */
export function measureLater(job: JobRecord): void {
  if (scheduled.has(job.id)) return
  scheduled.add(job.id)
  const timer = setTimeout(async () => {
    scheduled.delete(job.id)
    const now = findJob(job.id)
    if (now) await measure(now)
    pruneSoon()
  }, ATRASO_MEDICAO_MS)
  timer.unref()
}

const scheduled = new Set<string>()

/** Drops the sizes of jobs that are no longer in the history. */
export function forgetSizes(): void {
  const entries = Object.entries(sizes.get())
  const known = entries.filter(([id]) => findJob(id))
  if (known.length < entries.length) sizes.set(Object.fromEntries(known))
}

const sizes = createStore<Record<string, unknown>>(JOB_SIZES_FILE, {}, { writeEveryMs: 500 })

async function measure(job: JobRecord): Promise<void> {
  const bytes = await medirPasta(job.jobDir)
  if (!findJob(job.id)) return
  const all = sizes.get()
  all[job.id] = bytes
  sizes.set(all)
}

function storedSize(job: JobRecord): number | null {
  const all = sizes.get()
  const size = Object.hasOwn(all, job.id) ? all[job.id] : null
  return typeof size === 'number' && size >= 0 && Number.isFinite(size) ? Math.floor(size) : null
}

function totalSize(jobs: readonly JobRecord[]): number {
  return jobs.reduce((sum, job) => sum + (storedSize(job) ?? 0), 0)
}

/**
 * From the first that doesn't fit on, all older ones go, however small: single jobs, and whole batches. The newest of
 * either and what has not ended always stay.
 */
function beyondLimits(withWork: ReadonlySet<string>): JobRecord[] {
  const own = { maxJobs: MAX_JOBS_DEFAULT, count: 0, bytes: 0, isFull: false }
  const batches = { maxJobs: MAX_BATCH_JOBS, count: 0, bytes: 0, isFull: false }
  /** Their files are inputs of jobs that stay; these are newer, but a batch is only judged at its oldest job. */
  const needed = new Set(allJobs().flatMap((job) => (job.batchId ? jobsBehind(job) : [])))
  for (const id of neighbours.reusedJobs()) needed.add(id)
  const isHeld = ({ id }: JobRecord) => withWork.has(id) || needed.has(id)
  return unitsOf(allJobs()).flatMap((jobs) => {
    const batch = jobs[0]!.batchId
    const total = batch ? batches : own
    const others = jobs.filter((job) => !isHeld(job))
    for (const id of jobs.filter(isHeld).flatMap(jobsBehind)) needed.add(id)
    if (others.length === 0) return []

    const bytes = total.bytes + totalSize(others)
    const isRunning = jobs.some((job) => !isFinal(job.state)) || (batch && neighbours.isBatchRunning(batch))
    const isProtected = total.count === 0 || isRunning
    const fits = total.count + others.length <= total.maxJobs && bytes <= MAX_JOBS_BYTES_DEFAULT
    total.isFull ||= !isProtected && !fits
    if (total.isFull && !isProtected) return others
    if (total.count === 0 && bytes > MAX_JOBS_BYTES_DEFAULT) {
      const values = { tamanho: size(bytes), teto: size(MAX_JOBS_BYTES_DEFAULT) }
      log.warn(`[jobs] ${t('historico.limpeza.acima_do_teto', values)}`)
    }
    total.count += others.length
    total.bytes = bytes
    for (const id of others.flatMap(jobsBehind)) needed.add(id)
    return []
  })
}

/** Each job by itself, and those of one batch together, at the place of the oldest. */
function unitsOf(jobs: readonly JobRecord[]): JobRecord[][] {
  const units = new Map<string, JobRecord[]>()
  for (const job of jobs) {
    const key = job.batchId ?? job.id
    const unit = units.get(key) ?? []
    unit.push(job)
    units.delete(key)
    units.set(key, unit)
  }
  return [...units.values()]
}

/** Such as "1,5 MB". */
function size(bytes: number): string {
  const units = ['B', 'kB', 'MB', 'GB', 'TB']
  let value = bytes
  let unit = 0
  for (; value >= 1024 && unit < units.length - 1; unit++) value /= 1024
  return `${numero(unit === 0 ? Math.round(value) : Math.round(value * 10) / 10)} ${units[unit]}`
}

/** The bytes of all regular files below a folder; links are not followed. */
export async function medirPasta(path: string): Promise<number> {
  const root = safeResolve(path)
  const open = root ? [{ folder: root, level: 0 }] : []
  let entries = 0
  let bytes = 0
  for (let next = open.pop(); next; next = open.pop()) {
    const { folder, level } = next
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (++entries > LIMITE_ENTRADAS_MEDICAO) {
        log.warn('[jobs] Medição interrompida — pasta grande demais:', root)
        return bytes
      }
      if (entry.isFile()) bytes += lstatSync(join(folder, entry.name), { throwIfNoEntry: false })?.size ?? 0
      else if (entry.isDirectory() && level < PROFUNDIDADE_MAXIMA_MEDICAO) {
        open.push({ folder: join(folder, entry.name), level: level + 1 })
      }
      await pause.ifDue()
    }
  }
  return bytes
}
