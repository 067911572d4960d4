import { stat } from 'node:fs/promises'
import { join, resolve, sep } from 'node:path'
import type { DownloadedFile, DownloadedFileRequest } from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { envelope, paths, requireAnswers } from '../app'
import { acceptedId, isVersionTag } from './accepted'
import { resolveInside, safeRelativePath } from './file-place'
import { entryOf, registeredDigest } from './register'
import { holdsOwnWork, originOf } from './take-place'

/** Where a whole version goes when no folder is named. */
export function versionFolder(dataset: string, tag: string): string {
  return join(paths.downloadsDir(), dataset, tag)
}

/** Where a single file goes when no folder is named: to the other files of its version, if they are here. */
export function usualFolder(dataset: string, tag: string | undefined, path: string): string {
  if (tag && isVersionTag(tag)) {
    const folder = resolve(versionFolder(dataset, tag))
    const place = path.replaceAll(sep, '/')
    if (entryOf(folder)?.arquivos.some(({ caminho }) => caminho === place)) return folder
  }
  return join(paths.downloadsDir(), dataset)
}

/**
 * The copy of a published file that is on this computer: what a person has made of one, else one that holds what the
 * version holds.
 */
export function findDownloaded(request: DownloadedFileRequest): Promise<IpcResult<DownloadedFile | null>> {
  return envelope(async () => {
    const dataset = acceptedId(request.datasetId)
    const path = safeRelativePath(request.filename)
    const alone = join(paths.downloadsDir(), dataset)
    const folders = isVersionTag(request.tag) ? [versionFolder(dataset, request.tag), alone] : [alone]
    await requireAnswers(folders)
    const copies: DownloadedFile[] = []
    for (const folder of path ? folders : []) {
      const place = resolveInside(resolve(folder), path!)
      if (!place || !(await stat(place).catch(() => null))?.isFile()) continue
      const origin = folder === alone ? originOf(place) : { tag: request.tag, url: '' }
      const isCurrent = origin?.tag === request.tag || (request.urls ?? []).includes(origin?.url ?? '')
      copies.push({ path: place, ...(!isCurrent && { otherVersion: origin?.tag ?? '' }) })
    }
    const current = copies.find(({ otherVersion }) => otherVersion === undefined)
    // Whoever has the shown version, too, wants to see that.
    const possible = current ? copies.filter(({ otherVersion }) => !otherVersion) : copies
    if (current && possible.length === 1) return current
    for (const copy of possible) {
      if (await holdsOwnWork(copy.path, registeredDigest(copy.path))) return copy
    }
    return current ?? null
  })
}
