import { readlinkSync, realpathSync } from 'node:fs'
import { basename, dirname, isAbsolute, join, normalize, relative, resolve, sep } from 'node:path'
import { isSilent } from './mounts'

/** The longest path that anybody may name. */
export const MAX_CAMINHO = 4096
const MAX_LINKS = 40

/** An absolute, normalised path, or null for what can't be one. The path need not exist; its name may end in a blank. */
export function safeResolve(value: unknown): string | null {
  return typeof value === 'string' ? absolutePath(value.trimStart()) : null
}

function absolutePath(path: string): string | null {
  if (!path.trim() || path.includes('\0') || path.length > MAX_CAMINHO) return null
  try {
    return resolve(path)
  } catch {
    return null // the working folder is gone
  }
}

/** Whether a path is a folder or lies below it, with every link followed. */
export function isPathInside(child: unknown, parent: unknown): boolean {
  const inner = comparablePath(child)
  const outer = comparablePath(parent)
  if (inner === null || outer === null) return false
  const path = relative(outer, inner)
  return path !== '..' && !path.startsWith(`..${sep}`) && !isAbsolute(path)
}

/**
 * The place that a path stands for, with every link followed; what it names need not exist. Null when the system won't
 * say, as for a network share that doesn't answer.
 */
export function realPlace(path: string): string | null {
  return isSilent(path) ? null : realPath(path, MAX_LINKS)
}

/** Names may begin and end with blanks: without them, another file would be judged. */
function comparablePath(value: unknown): string | null {
  const path = typeof value === 'string' ? absolutePath(value) : null
  const real = path && realPlace(path)
  if (!real) return null
  const normal = normalize(real)
  return process.platform === 'win32' || process.platform === 'darwin' ? normal.toLowerCase() : normal
}

/**
 * A link to something missing counts as its target, because writing to the link would create that. Null when the
 * system won't say.
 */
function realPath(path: string, linksLeft: number): string | null {
  try {
    return realpathSync.native(path)
  } catch (error) {
    if (!isMissing(error)) return null
  }
  const parent = dirname(path)
  if (parent === path) return path
  const realParent = realPath(parent, linksLeft)
  if (realParent === null) return null
  const here = join(realParent, basename(path))
  let target: string
  try {
    target = readlinkSync(here)
  } catch (error) {
    return isMissing(error) ? here : null
  }
  if (linksLeft === 0) return null
  // Not normalised: ".." behind another link means that link's own parent.
  return realPath(isAbsolute(target) ? target : realParent + sep + target, linksLeft - 1)
}

function isMissing(error: unknown): boolean {
  return (error as NodeJS.ErrnoException).code === 'ENOENT'
}
