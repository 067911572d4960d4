import type { IpcFailure } from '../../../shared/result'
import { t } from '../translation'

/** The readable sentence of anything that was thrown. */
export function descreverErro(erro: unknown): string {
  const texto = erro instanceof Error ? erro.message : erro
  return (typeof texto === 'string' && texto.trim()) || t('erro.ipc.falha_generica')
}

/** The short code that an error carries, those of the file system and the network included. */
export function codigoDoErro(erro: unknown): string | undefined {
  const code = typeof erro === 'object' && erro !== null && 'code' in erro ? erro.code : undefined
  return typeof code === 'string' && code.length >= 1 && code.length <= 64 ? code : undefined
}

export function falhaDe(erro: unknown): IpcFailure {
  const error = descreverErro(erro)
  const code = codigoDoErro(erro)
  return code ? { ok: false, error, code } : { ok: false, error }
}
