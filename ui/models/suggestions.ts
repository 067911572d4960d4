import { canonizar } from '../../shared/compat'
import type { ImageKind } from '../../shared/files'
import type { ModelCatalogEntry } from '../../shared/models'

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
