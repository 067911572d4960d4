import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { messageOf } from '../../shared/result'
import { isPathInside, log, paths, safeResolve } from '../app'

export { JOB_INPUT_FILE, JOB_OUT_DIR, JOB_RESULTS_FILE, JOB_SCRIPT_FILE } from '../r'

/** What a job's folder holds besides the files that the script knows. */
export const JOB_CONSOLE_FILE = 'console.txt'
export const JOB_REPORT_FILE = 'relatorio.html'

export function jobDirFor(id: string): string {
  return join(paths.jobsDir(), id)
}

/**
 * For what a job's programs write in passing, cleared when it has ended. It isn't in the job's folder: that path has a
 * blank, which many scripts don't expect there, and is too long for the sockets of Python's workers.
 */
export function jobTempDir(id: string): string {
  return join(tmpdir(), `lumacrest-${id.replace(/\W/g, '').slice(0, 8)}`)
}

export async function clearJobTempDir(id: string): Promise<void> {
  try {
    // A program that is being stopped may still write its last file.
    await rm(jobTempDir(id), { recursive: true, force: true, maxRetries: 5 })
  } catch (error) {
    log.warn('[jobs] Não foi possível apagar os arquivos temporários da execução:', messageOf(error))
  }
}

/** Removes a job's folder with all it holds; nothing outside the jobs folder, and never that itself. */
export async function removerPasta(path: string): Promise<void> {
  const folder = safeResolve(path)
  const jobs = paths.jobsDir()
  if (!folder) return
  if (!isPathInside(folder, jobs) || isPathInside(jobs, folder)) {
    log.warn('[jobs] Remoção recusada — caminho fora da pasta de execuções:', path)
    return
  }
  try {
    await rm(folder, { recursive: true, force: true })
  } catch (error) {
    log.warn('[jobs] Não foi possível apagar', folder, messageOf(error))
  }
}
