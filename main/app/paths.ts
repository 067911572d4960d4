import { mkdirSync, readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { messageOf } from '../../shared/result'
import { isPathInside, safeResolve } from './containment'
import { isSilent } from './mounts'
import { currentHost, hostFolder, perHost } from './platform'
import { writeFileAtomic } from './write-file-atomic'

const WORKSPACE_POINTER_FILE = 'workspace-path.json'
const WORKSPACE_FOLDER_NAME = 'Trevalion Lumacrest'
const DOWNLOADS = 'downloads'
const FALLBACK_APP_FOLDER = 'trevalion-lumacrest'

/** The user-data folder holds what the application owns, the workspace what the researcher works with. */
export function userDataDir(): string {
  return hostFolder('userData') ?? fallbackUserDataDir()
}

export const jobsDir = inUserData('jobs')
export const scriptsUserDir = inUserData('scripts')
export const rUserLibDir = inUserData('r-packages')
export const modelsDir = inUserData('modelos')
export const cacheDir = inUserData('cache')
export const logsDir = inUserData('logs')
export const projectsFile = inUserData('projects.json')

export function documentsDir(): string {
  return hostFolder('documents') ?? join(homedir(), 'Documents')
}

export function defaultWorkspaceDir(): string {
  return join(documentsDir(), WORKSPACE_FOLDER_NAME)
}

const workspace = perHost(() => ({ dir: readWorkspacePointer() ?? defaultWorkspaceDir() }))

/** May not exist yet. */
export function workspaceDir(): string {
  return workspace().dir
}

export function downloadsDir(): string {
  return join(workspaceDir(), DOWNLOADS)
}

/**
 * Makes a folder the workspace, creates it, and remembers it for the next start. Throws, and keeps the one in use,
 * when that fails.
 */
export function setWorkspaceDir(path: string): void {
  const dir = safeResolve(path)
  if (!dir) {
    console.warn('[paths] Caminho de pasta de trabalho inválido — alteração ignorada.')
    return
  }
  mkdirSync(join(dir, DOWNLOADS), { recursive: true })
  writeFileAtomic(workspacePointer(), `${JSON.stringify({ path: dir }, null, 2)}\n`)
  workspace().dir = dir
}

/** Creates the standard folders, as far as the disk allows. */
export function ensureDirs(): void {
  for (const dir of [userDataDir(), logsDir(), jobsDir(), scriptsUserDir(), rUserLibDir(), cacheDir()]) {
    attempt(dir, () => mkdirSync(dir, { recursive: true }))
  }
  const dir = workspaceDir()
  // The first start brings the default one. Later it may be gone with its drive, and a new one below the empty
  // mount point would take its place unnoticed.
  if (!readWorkspacePointer()) attempt(dir, () => setWorkspaceDir(dir))
  else if (isFolder(dir)) attempt(dir, () => mkdirSync(downloadsDir(), { recursive: true }))
}

function attempt(dir: string, create: () => void): void {
  try {
    create()
  } catch (error) {
    console.error(`[paths] Falha ao criar a pasta "${dir}":`, messageOf(error))
  }
}

/** The R support library: among the resources of an installed application, else in the source tree. */
export function rLibraryDir(): string {
  const installed = hostFolder('resources')
  const candidates = [
    ...(installed ? [join(installed, 'r-library')] : []),
    join(hostFolder('app') ?? process.cwd(), 'r-library'),
  ]
  if (!isPackaged()) candidates.reverse()
  return candidates.find(isFolder) ?? candidates[0]!
}

/** The folders, for callers that look them up at run time. */
export const paths = Object.freeze({
  userDataDir,
  documentsDir,
  defaultWorkspaceDir,
  workspaceDir,
  setWorkspaceDir,
  jobsDir,
  scriptsUserDir,
  rUserLibDir,
  cacheDir,
  logsDir,
  downloadsDir,
  projectsFile,
  rLibraryDir,
  ensureDirs,
  safeResolve,
  isPathInside,
})

function inUserData(name: string): () => string {
  return () => join(userDataDir(), name)
}

function fallbackUserDataDir(): string {
  if (process.platform === 'darwin') {
    return join(homedir(), 'Library', 'Application Support', FALLBACK_APP_FOLDER)
  }
  const base =
    process.platform === 'win32'
      ? process.env.APPDATA || join(homedir(), 'AppData', 'Roaming')
      : process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
  return join(base, FALLBACK_APP_FOLDER)
}

function workspacePointer(): string {
  return join(userDataDir(), WORKSPACE_POINTER_FILE)
}

function readWorkspacePointer(): string | null {
  try {
    const pointer: unknown = JSON.parse(readFileSync(workspacePointer(), 'utf8'))
    return safeResolve((pointer as { path?: unknown } | null)?.path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      console.warn('[paths] Ponteiro da pasta de trabalho ilegível:', messageOf(error))
    }
    return null
  }
}

function isPackaged(): boolean {
  try {
    return currentHost().facts().packaged
  } catch {
    return false
  }
}

/** One in another person's home, or on a drive that fails, can't even be asked for. */
function isFolder(path: string): boolean {
  if (isSilent(path)) return false
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}
