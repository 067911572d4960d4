import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'

/**
 * Whether people are asked to accept a model's own terms. Nobody is asked to accept what can't be opened, nor for
 * weights that can't come here.
 */
export function pedeAceite(entry: ModelCatalogEntry, { state }: ModelStatus): boolean {
  const { usoComercial, licencaUrl, sourceUnknown } = entry
  return !usoComercial && licencaUrl !== undefined && (!sourceUnknown || state === 'pronto')
}

/** While a download is under way, the state doesn't tell of an acceptance. */
export function aceiteRegistrado({ state, licencaRestrita }: ModelStatus): boolean {
  return state !== 'baixando' && !licencaRestrita
}

/** Whether the sheet says, above its buttons, that the terms should be read. */
export function mostrarLicenca(entry: ModelCatalogEntry, status: ModelStatus): boolean {
  return pedeAceite(entry, status) && status.state !== 'pronto' && !aceiteRegistrado(status)
}
