import { readdir } from 'node:fs/promises'
import { basename, isAbsolute, sep } from 'node:path'
import { ARQUIVO_DA_CHAVE } from '../../shared/cohorts'
import type { JobBelongings, JobRecord } from '../../shared/jobs'
import { allJobs, findJob } from './history'
import { filesLeft, type LeftFile } from './left'
import { neighbours } from './neighbours'
import { readRecord } from './record-file'
import { isOwnFile } from './strays'

/** The jobs whose files this one started from. */
export function jobsBehind({ id, inputFiles, params }: JobRecord): string[] {
  return jobsIn([...inputFiles, ...Object.values(params).flat()]).filter((other) => other !== id)
}

/**
 * The jobs that hold what a person made after they had ended, or has not saved yet, and those without which nobody would
 * know any more whom a blind review judged.
 */
export async function jobsWithWork(): Promise<Set<string>> {
  const found = new Set<string>()
  for (const job of allJobs()) if (holdsKey(job) || (await holdsMoreThanResults(job))) found.add(job.id)
  // Last, since somebody may have begun to draw while thousands of folders were looked through.
  for (const id of jobsIn(await neighbours.volumesWithUnsavedWork())) found.add(id)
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

/** What somebody should know before a job's folder is deleted. */
export async function belongings(id: string): Promise<JobBelongings> {
  // The list lacks the results of batches.
  const job = readRecord(id) ?? findJob(id)
  const files = job ? await filesLeft(job) : []
  return {
    byHand: [
      ...files.filter(isWork).map(({ relativo }) => relativo),
      ...(job ? await besideOutputs(job) : []),
    ],
    usedBy: allJobs().filter((other) => jobsBehind(other).includes(id)).length,
  }
}

const isWork = ({ state }: LeftFile) => state === 'later' || state === 'changed'

/** What somebody has put into the run's folder itself: its own strays went to the outputs when it ended. */
async function besideOutputs({ jobDir }: JobRecord): Promise<string[]> {
  const names = await readdir(jobDir).catch(() => [])
  return names.filter((name) => !isOwnFile(name) && !name.startsWith('.'))
}

async function holdsMoreThanResults(job: JobRecord): Promise<boolean> {
  if ((await besideOutputs(job)).length > 0) return true
  if (!(await filesLeft(job)).some(isWork)) return false
  // The list lacks the results of batches.
  return !job.batchId || (await filesLeft(readRecord(job.id) ?? job)).some(isWork)
}
