import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../shared/result'
import { log, pause } from '../app'

export interface FoundFile {
  path: string
  /** With "/" on every system. */
  relPath: string
}

const MAX_ENTRADAS = 20_000
const MAX_PROFUNDIDADE = 12
const IGNORADOS = new Set(['node_modules', '__macosx', '__pycache__', 'thumbs.db', 'desktop.ini'])
const byName = new Intl.Collator('pt-BR')

/** The regular files below a folder, level by level; `cut` when some were left out. */
export async function percorrer(root: string): Promise<{ files: FoundFile[]; cut: boolean }> {
  const files: FoundFile[] = []
  let cut = false
  const queue = [{ path: root, relPath: '', depth: 0 }]
  for (const folder of queue) {
    const entries = await readdir(folder.path, { withFileTypes: true }).catch((error) => {
      log.warn('[assistente] Pasta ilegível:', folder.path, messageOf(error))
      return []
    })
    entries.sort((a, b) => byName.compare(a.name, b.name))
    for (const entry of entries) {
      const { name } = entry
      if (name.startsWith('.') || IGNORADOS.has(name.toLowerCase()) || entry.isSymbolicLink()) continue
      // A path with two dots in a row may lead out of the folder: no request takes it along.
      const isRefused = name.includes('..')
      const inner = { path: join(folder.path, name), relPath: `${folder.relPath}${name}` }
      if (entry.isDirectory()) {
        const isDeep = folder.depth === MAX_PROFUNDIDADE
        if (isRefused || isDeep) cut = true
        else queue.push({ path: inner.path, relPath: `${inner.relPath}/`, depth: folder.depth + 1 })
      } else if (entry.isFile()) {
        if (files.length === MAX_ENTRADAS) return { files, cut: true }
        if (isRefused) cut = true
        else files.push(inner)
      }
      await pause.ifDue()
    }
  }
  return { files, cut }
}
