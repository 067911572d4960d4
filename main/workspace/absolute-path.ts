import { isAbsolute, resolve } from 'node:path'
import { Refusal } from '../app'

export function requireAbsolutePath(value: unknown): string {
  if (typeof value !== 'string') throw invalid('Caminho inválido: era esperado um texto.')
  // Names may end with a blank: without it, another folder would be meant.
  const path = value.trimStart()
  if (!path) throw invalid('Caminho vazio.')
  if (path.includes('\0')) throw invalid('Caminho inválido: contém caracteres proibidos.')
  if (!isAbsolute(path)) throw invalid('Caminho inválido: informe um caminho absoluto.')
  return resolve(path)
}

function invalid(sentence: string): Refusal {
  return new Refusal('EINVAL', sentence)
}
