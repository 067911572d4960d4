import { isAbsolute, resolve } from 'node:path'
import { Refusal, t } from '../app'

export function requireAbsolutePath(value: unknown): string {
  if (typeof value !== 'string') throw invalid(t('erro.arquivo.caminho_nao_e_texto'))
  // Names may end with a blank: without it, another folder would be meant.
  const path = value.trimStart()
  if (!path) throw invalid(t('erro.arquivo.caminho_vazio'))
  if (path.includes('\0')) throw invalid(t('erro.arquivo.caminho_caracteres'))
  if (!isAbsolute(path)) throw invalid(t('erro.arquivo.caminho_relativo'))
  return resolve(path)
}

function invalid(sentence: string): Refusal {
  return new Refusal('EINVAL', sentence)
}
