import { lstatSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, isAbsolute, join, normalize, sep } from 'node:path'
import { ARQUIVO_DA_CHAVE } from '../../shared/cohorts'
import type { JobRecord } from '../../shared/jobs'
import { pause } from '../app'
import { JOB_OUT_DIR } from './folders'
import { allJobs, findJob } from './history'
import { neighbours } from './neighbours'
import { readRecord } from './record-file'

/** The jobs whose files this one started from. */
export function jobsBehind({ id, inputFiles, params }: JobRecord): string[] {
  return jobsIn([...inputFiles, ...Object.values(params).flat()]).filter((other) => other !== id)
}

/**
 * The jobs that hold what a person made after they had ended, or has not saved yet, and those without which nobody would
 * know any more whom a blind review judged.
 */
export async function jobsWithWork(): Promise<Set<string>> {
  const found = new Set(jobsIn(await neighbours.volumesWithUnsavedWork()))
  for (const job of allJobs())
    if (!found.has(job.id) && (holdsKey(job) || (await hasLaterFiles(job)))) found.add(job.id)
  return found
}

function holdsKey({ artifacts }: JobRecord): boolean {
  return artifacts.some(({ path }) => path && basename(path) === ARQUIVO_DA_CHAVE)
}

/** By the name of their folders, since there may be several roads to it. */
function jobsIn(values: unknown[]): string[] {
  const paths = values.filter((value) => typeof value === 'string' && isAbsolute(value)) as string[]
  return paths.flatMap((path) => path.split(sep).filter((name) => findJob(name)))
}

/** Files that were copied or restored are all younger than the job: those among its results are its own all the same. */
async function hasLaterFiles(job: JobRecord): Promise<boolean> {
  let own: Set<string> | null = null
  const ended = Date.parse(job.finishedAt ?? '')
  const open = [join(job.jobDir, JOB_OUT_DIR)]
  for (let folder = open.pop(); folder; folder = open.pop()) {
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) open.push(path)
      else if (entry.isFile()) {
        const changed = lstatSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0
        if (changed > ended) {
          own ??= resultsOf(job)
          if (!own.has(path)) return true
        }
      }
      await pause.ifDue()
    }
  }
  return false
}

/** The list lacks those of batches. */
function resultsOf(job: JobRecord): Set<string> {
  const { artifacts } = readRecord(job.id) ?? job
  return new Set(artifacts.flatMap(({ path }) => (path ? normalize(path) : [])))
}
