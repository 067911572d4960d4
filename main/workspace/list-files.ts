import type { Dirent, Stats } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { IpcResult } from '../../shared/result'
import type { FileEntry } from '../../shared/workspace'
import { envelope, fileReasonOf, isPathInside, log, Refusal, requireAnswers, t } from '../app'
import { requireAbsolutePath } from './absolute-path'
import { byName, classifyFile, directoryEntry, IGNORED_NAMES, mapInGroups, statOrNull } from './classify'
import { findProject } from './projects'

/** One folder of a project; nothing outside the project's root is ever shown. */
export function listFiles(projectId: string, subPath?: string): Promise<IpcResult<FileEntry[]>> {
  return envelope(async () => {
    const root = rootOf(projectId)
    await requireAnswers(root)
    const folder = folderIn(root, typeof subPath === 'string' ? subPath : '')
    const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
      log.warn('[workspace] falha ao listar', folder, fileReasonOf(error))
      throw new Refusal('EREAD', t('erro.arquivo.listar', { detalhe: fileReasonOf(error) }))
    })
    const described = await mapInGroups(entries, (entry) => describe(folder, entry, root))
    return described.filter((entry) => entry !== null).sort(compareEntries)
  })
}

function rootOf(projectId: unknown): string {
  if (typeof projectId !== 'string' || !projectId.trim()) {
    throw new Refusal('EINVAL', t('erro.projeto.identificador'))
  }
  const project = findProject(projectId)
  if (!project) throw new Refusal('ENOPROJECT', t('erro.projeto.ausente'))
  return requireAbsolutePath(project.rootPath)
}

function folderIn(root: string, subPath: string): string {
  if (subPath.includes('\0')) {
    throw new Refusal('EINVAL', t('erro.arquivo.caminho_caracteres'))
  }
  const folder = resolve(root, subPath)
  // Judged on real paths, so a link that leads out of the project is refused too.
  if (folder === root || isPathInside(folder, root)) return folder
  log.warn('[workspace] tentativa de acesso fora da raiz do projeto', folder)
  throw new Refusal('EOUTSIDE', t('erro.projeto.fora'))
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
export function statFile(path: string): Promise<IpcResult<FileEntry>> {
  const describePath = async () => {
    const place = requireAbsolutePath(path)
    const entry = await entryOf(place, await stat(place))
    if (!entry) throw new Refusal('ENOTFILE', t('erro.arquivo.incomum'))
    return entry
  }
  return envelope(
    describePath,
    (error) => new Refusal('EREAD', t('erro.arquivo.ler', { detalhe: fileReasonOf(error) })),
  )
}
