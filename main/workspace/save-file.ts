import { access, constants, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, isAbsolute, join, normalize } from 'node:path'
import { failure, type IpcFailure, type IpcResult, success } from '../../shared/result'
import type { WrittenFile } from '../../shared/workspace'
import { currentHost, isPathInside, log, numero, t } from '../app'
import { statOrNull } from './classify'

const MIB = 1024 * 1024
const MAX_BYTES = 512 * MIB

/** Writes what the page made, whole or not at all. Path and content come from the page unchecked. */
export async function gravarArquivo(path: unknown, content: unknown): Promise<IpcResult<WrittenFile>> {
  const target = conferirDestino(path)
  if (!target.ok) return target
  const bytes = paraBytes(content)
  if (!bytes) return failure('invalid-content', t('erro.gravar.conteudo_invalido'))
  if (bytes.byteLength > MAX_BYTES) {
    const tamanho = numero(Math.round(bytes.byteLength / MIB))
    return failure('too-large', t('erro.gravar.grande_demais', { tamanho, limite: MAX_BYTES / MIB }))
  }
  const refused = await refuseFolder(dirname(target.data))
  if (refused) return refused

  const partial = `${target.data}.part`
  try {
    await writeFile(partial, bytes, { flush: true })
    await rename(partial, target.data)
    return success({ path: target.data, bytes: bytes.byteLength })
  } catch (error) {
    await rm(partial, { force: true }).catch(() => {})
    const detalhe = (error as Error).message
    log.warn(`[fs-write] falha ao gravar ${target.data}: ${detalhe}`)
    return failure('write-failed', t('erro.gravar.falhou', { detalhe }))
  }
}

function conferirDestino(path: unknown): IpcResult<string> {
  if (typeof path !== 'string' || !path.trim()) return failure('invalid-path', t('erro.gravar.caminho_vazio'))
  const target = normalize(path.trim())
  if (!isAbsolute(target)) return failure('invalid-path', t('erro.gravar.caminho_relativo'))
  return pastasProibidas().some((folder) => isPathInside(target, folder))
    ? failure('forbidden', t('erro.gravar.pasta_do_programa'))
    : success(target)
}

/** The application's own folders. */
function pastasProibidas(): string[] {
  const host = currentHost()
  return [host.folder('resources'), join(host.folder('app'), 'node_modules')]
}

function paraBytes(content: unknown): Uint8Array | null {
  if (typeof content === 'string') return Buffer.from(content, 'utf8')
  if (content instanceof ArrayBuffer) return new Uint8Array(content)
  if (ArrayBuffer.isView(content)) {
    return new Uint8Array(content.buffer, content.byteOffset, content.byteLength)
  }
  return null
}

async function refuseFolder(folder: string): Promise<IpcFailure | null> {
  if (!(await statOrNull(folder))?.isDirectory()) {
    return failure('no-dir', t('erro.gravar.pasta_inexistente', { pasta: folder }))
  }
  const writable = await access(folder, constants.W_OK).then(
    () => true,
    () => false,
  )
  return writable ? null : failure('denied', t('erro.gravar.sem_permissao', { pasta: folder }))
}
