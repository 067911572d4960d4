import { stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { messageOf } from '../../shared/result'
import { log, Refusal, t } from '../app'

/** A file as it was when we looked: after any change, what was read from it no longer holds. */
export interface FileState {
  path: string
  size: number
  mtimeMs: number
}

/** The state of a regular file that holds something. */
export async function statFile(path: string): Promise<FileState> {
  const found = await stat(path).catch((error) => {
    log.warn(`[sinais] "${path}" não pôde ser examinado:`, messageOf(error))
    throw new Refusal('not-found', t('erro.sinal.arquivo_inacessivel', { arquivo: basename(path) }))
  })
  if (!found.isFile()) throw new Refusal('not-a-file', t('erro.sinal.nao_e_arquivo'))
  if (found.size === 0) throw new Refusal('empty-file', t('erro.sinal.arquivo_vazio'))
  return { path, size: found.size, mtimeMs: found.mtimeMs }
}

/** The state of whatever is there, if anything: a file that appears later counts as changed. */
export async function stateOf(path: string): Promise<FileState> {
  const found = await stat(path).catch(() => null)
  return { path, size: found?.size ?? 0, mtimeMs: found?.mtimeMs ?? 0 }
}

export function isSameState(a: FileState, b: FileState): boolean {
  return a.path === b.path && a.size === b.size && a.mtimeMs === b.mtimeMs
}

/** The first file beside this one that has its name, one of the extensions, and something in it. */
export async function findSibling(path: string, extensions: string[]): Promise<string | null> {
  for (const extension of extensions) {
    const sibling = `${withoutExtension(path)}.${extension}`
    if (await isUsable(sibling)) return sibling
  }
  return null
}

export async function isUsable(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null)
  return found?.isFile() === true && found.size > 0
}

export function withoutExtension(path: string): string {
  return path.slice(0, path.length - extname(path).length)
}
