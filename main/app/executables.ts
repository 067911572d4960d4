import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, isAbsolute, join, normalize } from 'node:path'
import { MAX_CAMINHO } from './containment'
import { isSilent } from './mounts'

/** A regular file that this process may run. */
export function isExecutableFile(path: string): boolean {
  try {
    if (isSilent(path) || !statSync(path).isFile()) return false
    if (process.platform !== 'win32') accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** What a person gave as the place of a program, perhaps pasted in double quotes. Null for no absolute path. */
export function normalizeExecutablePath(value: unknown): string | null {
  if (typeof value !== 'string') return null
  const path = value.trim().replace(/^"(.*)"$/s, '$1')
  if (!path || /[\0\r\n]/.test(path) || path.length > MAX_CAMINHO || !isAbsolute(path)) return null
  return normalize(path)
}

/** The program of that name that the search path leads to, never one in the current folder. */
export function findOnPath(name: string): string | null {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const path = join(folder, name)
    if (isAbsolute(folder) && isExecutableFile(path)) return normalize(path)
  }
  return null
}

/** A tool of the operating system by its full path, so that no program of the same name takes its place. */
export function systemTool(name: 'ps' | 'reg' | 'taskkill'): string {
  if (process.platform !== 'win32') return `/bin/${name}`
  return join(process.env.SystemRoot || 'C:\\Windows', 'System32', `${name}.exe`)
}
