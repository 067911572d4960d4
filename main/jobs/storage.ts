import { lstatSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { JobRecord, JobStorageUsage } from '../../shared/jobs'
import { createStore, log, numero, pause, safeResolve, t, tn } from '../app'
import { removerPasta } from './folders'
import { allJobs, findJob, keepJobs } from './history'
import { removeRecord } from './record-file'
import { isFinal } from './records'

export const JOB_SIZES_FILE = 'jobs-sizes.json'
export const MAX_JOBS_DEFAULT = 200
export const MAX_JOBS_BYTES_DEFAULT = 20 * 1024 ** 3

const LIMITE_MEDICOES = 8
const LIMITE_ENTRADAS_MEDICAO = 200_000
const PROFUNDIDADE_MAXIMA_MEDICAO = 32
const ATRASO_MEDICAO_MS = 250

export interface JobGroup {
  owns: (job: JobRecord) => boolean
  maxJobs: number
  maxBytes: number
}

const groups: JobGroup[] = []

/**
 * For a capability that starts jobs by the hundred: its jobs are counted and pruned apart, by limits of
 * their own, so that neither they nor a person's own jobs push the others out of the history.
 */
export function countJobsApart(group: JobGroup): void {
  groups.push(group)
}

/** Removes the oldest jobs beyond the limits, with their folders. Answers how many. */
export function pruneJobs(maxJobs = MAX_JOBS_DEFAULT, maxBytes = MAX_JOBS_BYTES_DEFAULT): number {
  for (const job of allJobs()) if (isFinal(job.state) && storedSize(job) === null) measureLater(job)
  const own: JobGroup = { owns: () => true, maxJobs, maxBytes }
  const groupOf = (job: JobRecord) => groups.find((group) => group.owns(job)) ?? own
  const cut = [...groups, own].flatMap((group) =>
    beyondLimits(
      allJobs().filter((job) => groupOf(job) === group),
      group,
    ),
  )
  if (cut.length === 0) return 0
  const freed = totalSize(cut)
  for (const { id } of cut) removeRecord(id)
  const gone = new Set(cut)
  keepJobs(allJobs().filter((job) => !gone.has(job)))
  for (const job of cut) removerPasta(job.jobDir)
  log.info(`[jobs] ${cut.length} execução(ões) antiga(s) removida(s) do histórico.`)
  const values = { liberado: size(freed), ocupado: size(totalSize(allJobs())), teto: size(maxBytes) }
  log.info(`[jobs] ${tn('historico.limpeza.resumo', cut.length, values)}`)
  forgetSizes()
  return cut.length
}

export async function jobsStorageUsage(): Promise<JobStorageUsage> {
  const ended = allJobs().filter((job) => isFinal(job.state))
  const unknown = ended.filter((job) => storedSize(job) === null)
  for (const job of unknown.slice(0, LIMITE_MEDICOES)) await measure(job)
  for (const job of unknown.slice(LIMITE_MEDICOES)) measureLater(job)
  return {
    totalBytes: totalSize(allJobs()),
    jobCount: allJobs().length,
    maxBytes: MAX_JOBS_BYTES_DEFAULT,
    maxJobs: MAX_JOBS_DEFAULT,
    pendingMeasurements: Math.max(0, unknown.length - LIMITE_MEDICOES),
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
    pruneJobs()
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
  if (findJob(job.id)) sizes.set({ ...sizes.get(), [job.id]: bytes })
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
 * From the first job that doesn't fit on, all older ones go, however small. The newest job and those that
 * have not ended always stay.
 */
function beyondLimits(newestFirst: JobRecord[], { maxJobs, maxBytes }: JobGroup): JobRecord[] {
  const cut: JobRecord[] = []
  let count = 0
  let bytes = 0
  for (const [i, job] of newestFirst.entries()) {
    const jobBytes = storedSize(job) ?? 0
    const isProtected = i === 0 || !isFinal(job.state)
    if (!isProtected && (cut.length > 0 || count >= maxJobs || bytes + jobBytes > maxBytes)) {
      cut.push(job)
      continue
    }
    count++
    bytes += jobBytes
    if (i === 0 && bytes > maxBytes) {
      const values = { tamanho: size(bytes), teto: size(maxBytes) }
      log.warn(`[jobs] ${t('historico.limpeza.acima_do_teto', values)}`)
    }
  }
  return cut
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
