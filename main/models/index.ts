import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { IpcResult } from '../../shared/result'
import { indisponivel } from '../app'
import { catalogo } from './catalogue'
import { definicao } from './table'

export { cartoesDoModelo } from './cards'
export { entrada, nomeDaLicenca, tituloDoModelo } from './catalogue'
export { type ModelDefinition, nomeDoArquivo } from './definition'
export { definicao, definicoes } from './table'

export function isModelId(id: unknown): boolean {
  return definicao(id) !== null
}

export function listModels(): ModelCatalogEntry[] {
  return catalogo()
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
