import type { Dirent, Stats } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { failure, type IpcResult, success } from '../../shared/result'
import type { FileEntry } from '../../shared/workspace'
import { isPathInside, log } from '../app'
import { byName, classifyFile, directoryEntry, IGNORED_NAMES, mapInGroups, statOrNull } from './classify'
import { messageOf, validateAbsolutePath } from './errors'
import { findProject } from './projects'

/** One folder of a project; nothing outside the project's root is ever shown. */
export async function listFiles(projectId: string, subPath?: string): Promise<IpcResult<FileEntry[]>> {
  if (typeof projectId !== 'string' || !projectId.trim()) {
    return failure('EINVAL', 'Identificador de projeto inválido.')
  }
  const project = findProject(projectId)
  if (!project) return failure('ENOPROJECT', 'Projeto não encontrado.')
  const root = validateAbsolutePath(project.rootPath)
  if (!root.ok) return root

  const wanted = typeof subPath === 'string' ? subPath.trim() : ''
  if (wanted.includes('\0')) return failure('EINVAL', 'Caminho inválido: contém caracteres proibidos.')
  const folder = resolve(root.data, wanted)
  // Judged on real paths, so a link that leads out of the project is refused too.
  if (folder !== root.data && !isPathInside(folder, root.data)) {
    log.warn('[workspace] tentativa de acesso fora da raiz do projeto', folder)
    return failure('EOUTSIDE', 'Caminho fora da pasta do projeto.')
  }

  try {
    const entries = await readdir(folder, { withFileTypes: true })
    const described = await mapInGroups(entries, (entry) => describe(folder, entry, root.data))
    return success(described.filter((entry) => entry !== null).sort(compareEntries))
  } catch (error) {
    log.warn('[workspace] falha ao listar', folder, messageOf(error))
    return failure('EREAD', `Não foi possível listar a pasta: ${messageOf(error)}`)
  }
}

async function describe(folder: string, entry: Dirent, root: string): Promise<FileEntry | null> {
  if (IGNORED_NAMES.has(entry.name.toLowerCase())) return null
  const path = join(folder, entry.name)
  if (entry.isSymbolicLink() && !isPathInside(path, root)) return null
  const status = await statOrNull(path)
  return status && entryOf(path, status)
}

async function entryOf(path: string, status: Stats): Promise<FileEntry | null> {
  if (status.isDirectory()) return directoryEntry(path, status.mtime)
  return status.isFile() ? classifyFile(path, status.size, status.mtime) : null
}

function compareEntries(a: FileEntry, b: FileEntry): number {
  const folderFirst = Number(b.ext === 'dir') - Number(a.ext === 'dir')
  return folderFirst || byName.compare(a.name, b.name)
}

/** What one path is; any absolute path may be asked for. */
export async function statFile(path: string): Promise<IpcResult<FileEntry>> {
  const checked = validateAbsolutePath(path)
  if (!checked.ok) return checked
  try {
    const entry = await entryOf(checked.data, await stat(checked.data))
    return entry ? success(entry) : failure('ENOTFILE', 'O caminho informado não é um arquivo comum.')
  } catch (error) {
    return failure('EREAD', `Não foi possível ler o arquivo: ${messageOf(error)}`)
  }
}
