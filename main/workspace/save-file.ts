import { access, constants } from 'node:fs/promises'
import { dirname, isAbsolute, normalize } from 'node:path'
import { type IpcResult, messageOf } from '../../shared/result'
import type { WrittenFile } from '../../shared/workspace'
import { diskReason, envelope, log, numero, Refusal, replaceFile, t, writablePlace } from '../app'
import { statOrNull } from './classify'

const MIB = 1024 * 1024
const MAX_BYTES = 512 * MIB

/** Writes what the page made, whole or not at all. Path and content come from the page unchecked. */
export function gravarArquivo(path: unknown, content: unknown): Promise<IpcResult<WrittenFile>> {
  return envelope(async () => {
    const chosen = conferirDestino(path)
    return { path: chosen, bytes: await gravar(writablePlace(chosen), content) }
  })
}

async function gravar(target: string, content: unknown): Promise<number> {
  const bytes = paraBytes(content)
  if (!bytes) throw new Refusal('invalid-content', t('erro.gravar.conteudo_invalido'))
  if (bytes.byteLength > MAX_BYTES) {
    const tamanho = numero(Math.round(bytes.byteLength / MIB))
    throw new Refusal('too-large', t('erro.gravar.grande_demais', { tamanho, limite: MAX_BYTES / MIB }))
  }
  await requireWritableFolder(dirname(target))

  try {
    return await replaceFile(target, (file) => file.writeFile(bytes))
  } catch (error) {
    const detalhe = diskReason(error)
    log.warn(`[fs-write] falha ao gravar ${target}: ${messageOf(error)}`)
    throw new Refusal('write-failed', t('erro.gravar.falhou', { detalhe }))
  }
}

function conferirDestino(path: unknown): string {
  if (typeof path !== 'string' || !path.trim()) {
    throw new Refusal('invalid-path', t('erro.gravar.caminho_vazio'))
  }
  const target = normalize(path.trimStart())
  if (!isAbsolute(target)) throw new Refusal('invalid-path', t('erro.gravar.caminho_relativo'))
  return target
}

function paraBytes(content: unknown): Uint8Array | null {
  if (typeof content === 'string') return Buffer.from(content, 'utf8')
  if (content instanceof ArrayBuffer) return new Uint8Array(content)
  if (ArrayBuffer.isView(content)) {
    return new Uint8Array(content.buffer, content.byteOffset, content.byteLength)
  }
  return null
}

async function requireWritableFolder(folder: string): Promise<void> {
  if (!(await statOrNull(folder))?.isDirectory()) {
    throw new Refusal('no-dir', t('erro.gravar.pasta_inexistente', { pasta: folder }))
  }
  await access(folder, constants.W_OK).catch(() => {
    throw new Refusal('denied', t('erro.gravar.sem_permissao', { pasta: folder }))
  })
}
