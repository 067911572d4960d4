import { homedir } from 'node:os'
import { isAbsolute, join, relative, resolve, sep } from 'node:path'
import { currentHost } from './platform'

const userDataDir = () => currentHost().folder('userData')
const workspaceDir = () => join(homedir(), 'Trevalion Lumacrest')
const inUserData = (name: string) => () => join(userDataDir(), name)

export const modelsDir = inUserData('modelos')

export const paths = {
  userDataDir,
  workspaceDir,
  jobsDir: inUserData('jobs'),
  scriptsUserDir: inUserData('scripts'),
  rUserLibDir: inUserData('r-packages'),
  cacheDir: inUserData('cache'),
  logsDir: inUserData('logs'),
  downloadsDir: () => join(workspaceDir(), 'downloads'),
  projectsFile: inUserData('projects.json'),
  rLibraryDir: () => join(currentHost().folder('resources'), 'r-library'),
}

export function safeResolve(value: unknown): string | null {
  return typeof value === 'string' && value.trim() ? resolve(value.trim()) : null
}

export function isPathInside(child: unknown, parent: unknown): boolean {
  const inner = safeResolve(child)
  const outer = safeResolve(parent)
  if (!inner || !outer) return false
  const path = relative(outer, inner)
  return path !== '..' && !path.startsWith(`..${sep}`) && !isAbsolute(path)
}
