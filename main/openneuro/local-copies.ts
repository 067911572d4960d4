import { stat } from 'node:fs/promises'
import { join, resolve, sep } from 'node:path'
import type { DownloadedFileRequest } from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { envelope, paths, requireAnswers } from '../app'
import { acceptedId, isVersionTag } from './accepted'
import { resolveInside, safeRelativePath } from './file-place'
import { entryOf, registeredDigest } from './register'
import { holdsOwnWork } from './take-place'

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
 * The copy of a published file that is on this computer. Of two, the one that a person has worked on, else the one that
 * came with the version.
 */
export function findDownloaded(request: DownloadedFileRequest): Promise<IpcResult<string | null>> {
  return envelope(async () => {
    const dataset = acceptedId(request.datasetId)
    const path = safeRelativePath(request.filename)
    const folders = [join(paths.downloadsDir(), dataset)]
    if (isVersionTag(request.tag)) folders.unshift(versionFolder(dataset, request.tag))
    await requireAnswers(folders)
    const copies: string[] = []
    for (const folder of path ? folders : []) {
      const place = resolveInside(resolve(folder), path!)
      if (place && (await stat(place).catch(() => null))?.isFile()) copies.push(place)
    }
    if (copies.length > 1) {
      for (const copy of copies) if (await holdsOwnWork(copy, registeredDigest(copy))) return copy
    }
    return copies[0] ?? null
  })
}
