import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { IpcResult } from '../../shared/result'
import { indisponivel } from '../app'

/** What the command palette reads of a model. */
export interface ModelDefinition {
  id: string
  tarefa: string
  familia?: string
  runtime: string
  modalidades: string[]
}

export function definicoes(): ModelDefinition[] {
  return []
}

/** The ids of the built-in cards that use a model. */
export function cartoesDoModelo(_id: string): string[] {
  return []
}

export function isModelId(_id: string): boolean {
  return false
}

export function listModels(): ModelCatalogEntry[] {
  return []
}

export async function statusModels(_id?: string): Promise<IpcResult<ModelStatus[]>> {
  return { ok: true, data: [] }
}

export async function ensureModel(_id: string): Promise<IpcResult<ModelStatus>> {
  return indisponivel()
}

export async function acceptLicense(_id: string): Promise<IpcResult<ModelStatus>> {
  return indisponivel()
}

export async function cancelModel(_id: string): Promise<IpcResult<ModelStatus>> {
  return indisponivel()
}

export async function removeModel(_id: string): Promise<IpcResult> {
  return indisponivel()
}

export async function installLocalModel(_id: string, _folder: string): Promise<IpcResult<ModelStatus>> {
  return indisponivel()
}
