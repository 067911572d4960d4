import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { paths } from '../../app'
import { mesmoDiretorio, type PyProbe, sondar } from './interpreter'

const MANAGED_ENV_DIR_NAME = 'python-env'

/** The Python environment that belongs to the application. */
export function managedEnvDir(): string {
  return join(paths.userDataDir(), MANAGED_ENV_DIR_NAME)
}

export function managedPythonPath(): string {
  return process.platform === 'win32'
    ? join(managedEnvDir(), 'Scripts', 'python.exe')
    : join(managedEnvDir(), 'bin', 'python')
}

/** Its interpreter; null while it is not whole. */
export async function probeManagedEnv(): Promise<PyProbe | null> {
  if (existsSync(unfinishedMark()) || !existsSync(managedPythonPath())) return null
  const probe = await sondar(managedPythonPath())
  // Without its configuration file, the interpreter takes itself for the one that it was made from.
  return probe && mesmoDiretorio(probe.prefix, managedEnvDir()) ? probe : null
}

/**
 * From the start of its creation until it has the basic packages. An interpreter is there long before, and stays when
 * the rest fails or the application ends: without packages it would take the place of one that analyses can use.
 */
export function markUnfinished(): void {
  writeFileSync(unfinishedMark(), '')
}

export function markFinished(): void {
  rmSync(unfinishedMark(), { force: true })
}

/** Beside the folder, which is emptied when the creation begins. */
function unfinishedMark(): string {
  return `${managedEnvDir()}.unfinished`
}
