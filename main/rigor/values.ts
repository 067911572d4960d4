import { isAbsolute, normalize } from 'node:path'
import { textoDe } from '../../shared/values'
import { diskReason, isPathInside, Refusal, raizesPermitidas, t } from '../app'

/** Outputs that lie in more folders within each other are neither packed nor compared. */
export const MOST_FOLDERS = 8

/** The absolute path in it; anything else is an empty one. */
export function caminhoDe(valor: unknown): string {
  const texto = textoDe(valor)
  return isAbsolute(texto) ? normalize(texto) : ''
}

let projectFolders = (): string[] => []

/** Called at start-up, by whoever knows them: people choose these folders, wherever they lie. */
export function listProjectFoldersWith(pastas: () => string[]): void {
  projectFolders = pastas
}

/** Whether a file lies where the user's work lies. */
export function dentroDasPastas(caminho: string): boolean {
  return [...raizesPermitidas(), ...projectFolders()].some((raiz) => isPathInside(caminho, raiz))
}

export function inteiroNaoNegativo(valor: unknown): number {
  return typeof valor === 'number' && Number.isFinite(valor) && valor > 0 ? Math.floor(valor) : 0
}

/** A project's id, under which records are kept. */
export function requireProject(valor: unknown): string {
  const id = textoDe(valor)
  if (id && id.length <= 200 && !['__proto__', 'constructor', 'prototype'].includes(id)) return id
  throw new Refusal('projeto-invalido', t('erro.rigor.projeto_invalido'))
}

export function writeFailed(reason: unknown): Refusal {
  return new Refusal('gravacao-falhou', t('erro.rigor.gravacao_falhou', { detalhe: diskReason(reason) }))
}
