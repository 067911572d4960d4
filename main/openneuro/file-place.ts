import { isAbsolute, resolve, sep } from 'node:path'
import { Refusal, t } from '../app'

const MAX_SEGMENTS = 24
const MAX_SEGMENT_LENGTH = 180
const INVALID_SEGMENT_RE = /[<>:"\\|?*\u0000-\u001f\u007f]/

/** The path below a folder that a remote name stands for; null for one that no disk should be given. */
export function safeRelativePath(name: string): string | null {
  const segments = name
    .split(/[\\/]/)
    .map((segment) => segment.trim())
    .filter(Boolean)
  const isSafe = segments.length >= 1 && segments.length <= MAX_SEGMENTS && segments.every(isSafeSegment)
  return isSafe ? segments.join(sep) : null
}

function isSafeSegment(segment: string): boolean {
  return (
    segment !== '.' &&
    segment !== '..' &&
    segment.length <= MAX_SEGMENT_LENGTH &&
    !INVALID_SEGMENT_RE.test(segment)
  )
}

/** The folder that was asked for, or else the usual one. */
export function destinationFolder(asked: string | undefined, usual: string): string {
  // Its name may end in a blank.
  const folder = asked?.trimStart()
  if (!folder) return resolve(usual)
  if (!isAbsolute(folder)) throw new Refusal('INVALID_DEST', t('erro.download.destino_relativo'))
  return resolve(folder)
}

/** Null when the path leads out of the folder. */
export function resolveInside(folder: string, relativePath: string): string | null {
  const place = resolve(folder, relativePath)
  // A drive's root ends with the separator already.
  return place.startsWith(folder.endsWith(sep) ? folder : folder + sep) ? place : null
}
