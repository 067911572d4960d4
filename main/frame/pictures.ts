import { join } from 'node:path'
import { isPathInside, paths, requireAnswers } from '../app'

/** The page shows pictures that it was given, and no others of the disk. */
export async function mayShowPicture(path: string): Promise<boolean> {
  await requireAnswers(path)
  const folders = [
    paths.workspaceDir(),
    paths.jobsDir(),
    paths.scriptsUserDir(),
    join(paths.cacheDir(), 'sessao-r'),
  ]
  return folders.some((folder) => isPathInside(path, folder))
}
