import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'

/**
 * Whether people are asked to accept a model's own terms. Nobody is asked to accept what can't be opened, nor for
 * weights that can't come here.
 */
export function needsAcceptance(entry: ModelCatalogEntry, { state }: ModelStatus): boolean {
  const { usoComercial, licencaUrl, sourceUnknown } = entry
  return !usoComercial && licencaUrl !== undefined && (!sourceUnknown || state === 'pronto')
}

/** While a download is under way, the state doesn't tell of an acceptance. */
export function isAccepted({ state, licencaRestrita }: ModelStatus): boolean {
  return state !== 'baixando' && !licencaRestrita
}

/** Whether the sheet says, above its buttons, that the terms should be read. */
export function mostrarLicenca(entry: ModelCatalogEntry, status: ModelStatus): boolean {
  return needsAcceptance(entry, status) && status.state !== 'pronto' && !isAccepted(status)
}
