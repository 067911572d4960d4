import { dirname, join, resolve } from 'node:path'
import { isPathInside } from '../../app'
import { findSibling, isUsable } from '../files'

/**
 * The data or marker file of a header: the declared one, if it lies in the header's folder, else the header's
 * namesake with one of the extensions.
 */
export async function resolveCompanionFile(
  headerPath: string,
  declared: string | undefined,
  extensions: string[],
): Promise<string | null> {
  const folder = dirname(headerPath)
  const named = declared?.replaceAll('\\', '/')
  if (named && !named.includes('\0')) {
    // Recorded on another machine, it may name a folder of there.
    for (const path of [resolve(folder, named), join(folder, named.split('/').at(-1)!)]) {
      if (isPathInside(path, folder) && (await isUsable(path))) return path
    }
  }
  return findSibling(headerPath, extensions)
}
