import { type SnapshotFile, WHOLE_VERSION_FILES } from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { envelope, log, Refusal, t } from '../app'
import { getSnapshotFiles } from './search'

const HARD_MAX_FILES = 5000
const MAX_TREE_DEPTH = 12
const MAX_TREE_REQUESTS = 400
/** The service takes part of a second for each folder, and a version may have hundreds. */
const LISTINGS_AT_ONCE = 4

interface Folder {
  /** null for the version's root. */
  tree: string | null
  path: string
  depth: number
}

export interface VersionFiles {
  /** Each with its path from the version's root as name. */
  files: SnapshotFile[]
  /** The version has, or may have, more files than these. */
  truncado: boolean
}

/**
 * Walks the folders of a version, those nearest to its root first, within limits. `goOn` is asked before each step, and
 * throws to end the walk.
 */
export function coletarArquivos(
  datasetId: string,
  tag: string,
  maxFiles = WHOLE_VERSION_FILES,
  goOn = () => {},
): Promise<IpcResult<VersionFiles>> {
  return envelope(async () => {
    const limit = Math.min(Math.max(Math.trunc(maxFiles), 1), HARD_MAX_FILES)
    const files: SnapshotFile[] = []
    const folders: Folder[] = [{ tree: null, path: '', depth: 0 }]
    const visited = new Set<string>()
    let failure: Refusal | null = null
    let truncado = false

    for (let listed = 0; listed < folders.length && files.length <= limit; ) {
      goOn()
      const next = folders.slice(listed, Math.min(listed + LISTINGS_AT_ONCE, MAX_TREE_REQUESTS))
      if (next.length === 0) {
        truncado = true
        break
      }
      listed += next.length
      const answers = await Promise.all(next.map(({ tree }) => getSnapshotFiles(datasetId, tag, tree)))
      for (const [i, answer] of answers.entries()) {
        if (answer.ok) {
          take(answer.data, next[i]!)
          continue
        }
        log.warn(
          `[downloads] ${datasetId}: a pasta "${next[i]!.path || '.'}" não foi listada: ${answer.error}`,
        )
        failure ??= new Refusal(answer.code ?? 'failed', answer.error)
        truncado = true
      }
    }
    if (files.length > limit) {
      files.length = limit
      truncado = true
    }
    if (files.length === 0) {
      throw (
        failure ?? new Refusal('EMPTY', t('erro.download.dataset_vazio', { dataset: datasetId, versao: tag }))
      )
    }
    if (truncado)
      log.warn(`[downloads] ${datasetId} ${tag}: só os ${files.length} arquivos já listados contam.`)
    return { files, truncado }

    function take(entries: SnapshotFile[], { path: prefix, depth }: Folder): void {
      for (const entry of entries) {
        const path = joinRemotePath(prefix, entry.filename)
        if (!entry.directory) {
          files.push({ ...entry, filename: path })
        } else if (depth < MAX_TREE_DEPTH && entry.id && !visited.has(entry.id)) {
          visited.add(entry.id)
          folders.push({ tree: entry.id, path, depth: depth + 1 })
        }
      }
    }
  })
}

/** The service names some entries by their whole path. */
function joinRemotePath(prefix: string, name: string): string {
  const bare = name.replace(/^\/+/, '')
  return !prefix || bare.startsWith(`${prefix}/`) ? bare : `${prefix}/${bare}`
}
