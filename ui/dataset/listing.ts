import { detectExt, ENDINGS } from '../../shared/files'
import type { DownloadTask, SnapshotFile } from '../../shared/openneuro'
import { localDaTela } from '../shell'

/** A folder on the way from the version's root to the one that is shown. */
export interface Crumb {
  /** What lists the folder's entries; null for the root. */
  tree: string | null
  label: string
  /** From the root; empty for the root itself. */
  path: string
}

export const ROOT_CRUMB: Crumb = { tree: null, label: 'raiz', path: '' }

/** Whether the Viewer can show such a file as it was downloaded. */
export function isViewable(name: string): boolean {
  return ENDINGS.published.includes(detectExt(name))
}

export function joinPath(base: string, name: string): string {
  return base ? `${base}/${name}` : name
}

/** Folders first; "sub-2" before "sub-10". */
export function inOrder(entries: SnapshotFile[]): SnapshotFile[] {
  const { compare } = new Intl.Collator(localDaTela(), { numeric: true, sensitivity: 'base' })
  return entries.toSorted(
    (a, b) => Number(b.directory) - Number(a.directory) || compare(a.filename, b.filename),
  )
}

/** So many folders, and as many files: the table of the participants would stand behind all their folders. */
export function firstOfEach(entries: SnapshotFile[], count: number): SnapshotFile[] {
  const left = { folders: count, files: count }
  return entries.filter(({ directory }) => left[directory ? 'folders' : 'files']-- > 0)
}

/** The newest download of each file of a dataset's version, by the file's path in it. */
export function taskByPath(
  newestFirst: DownloadTask[],
  datasetId: string,
  version: string,
): Map<string, DownloadTask> {
  const newest = new Map<string, DownloadTask>()
  for (const task of newestFirst) {
    const { filename, wholeVersion = task.tag } = task
    if (task.datasetId !== datasetId || newest.has(filename)) continue
    // Earlier downloads don't say of which version they are.
    if (wholeVersion === undefined || wholeVersion === version) newest.set(filename, task)
  }
  return newest
}
