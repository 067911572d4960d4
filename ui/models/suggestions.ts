import { canonizar } from '../../shared/compat'
import type { ImageKind } from '../../shared/files'
import type { Chave } from '../../shared/i18n'
import type { ModelCatalogEntry } from '../../shared/models'
import type { Traduzir } from '../shell'

/** The models that take an image of this sequence in one of their roles. */
export function modelosQuePedem(catalogo: ModelCatalogEntry[], sequencia: string): ModelCatalogEntry[] {
  const wanted = canonizar(sequencia)
  return catalogo.filter(({ requisitos: { sequencias = [], combinacoes = [] } = {} }) =>
    [sequencias, ...combinacoes].some((roles) => roles.some((role) => canonizar(role) === wanted)),
  )
}

/** The models that read this kind of file; those that name none read any. */
export function modelosQueLeem(catalogo: ModelCatalogEntry[], kind: ImageKind): ModelCatalogEntry[] {
  return catalogo.filter(({ modalidades }) => modalidades.length === 0 || modalidades.includes(kind))
}

/** "t1c" → "T1 com contraste" */
export function rotuloDaSequencia(id: string, t: Traduzir): string {
  const key = `compat.sequencia.${id}`
  const label = t(key as Chave)
  return label === key ? id.toUpperCase() : label
}
