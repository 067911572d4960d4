/*
 * Gathers what the rest of the program uses of the models, and adds an id test and the listing on
 * top of the table and the catalogue.
 */
import type { ModelCatalogEntry } from '../../shared/models'
import { catalogo } from './catalogue'
import { definicao } from './table'

export { cartoesDoModelo } from './cards'
export { entrada, nomeDaLicenca, tituloDoModelo } from './catalogue'
export { type ModelDefinition, nomeDoArquivo } from './definition'
export { handToModels } from './neighbours'
export {
  acceptLicense,
  cancelModel,
  ensureModel,
  installLocalModel,
  removeModel,
  statusModels,
} from './store'
export { definicao, definicoes } from './table'

/**
 * Takes a value of any type, so callers needn't narrow it first; definicao answers null for no
 * match.
 */
export function isModelId(id: unknown): boolean {
  return definicao(id) !== null
}

export function listModels(): ModelCatalogEntry[] {
  return catalogo()
}
