import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'

/**
 * Whether people are asked to accept a model's own terms. Nobody is asked to accept what can't be opened, nor for
 * weights that can't come here.
 */
export function pedeAceite(entry: ModelCatalogEntry, { state }: ModelStatus): boolean {
  const { usoComercial, licencaUrl, sourceUnknown } = entry
  return !usoComercial && licencaUrl !== undefined && (!sourceUnknown || state === 'pronto')
}

/** Only before and after a download do the states tell of an acceptance. */
export function aceiteRegistrado({ state, licencaRestrita }: ModelStatus): boolean {
  return (state === 'ausente' || state === 'erro') && !licencaRestrita
}

/** Whether the sheet says, above its buttons, that the terms should be read. */
export function mostrarLicenca(entry: ModelCatalogEntry, status: ModelStatus): boolean {
  return pedeAceite(entry, status) && status.state !== 'pronto' && !aceiteRegistrado(status)
}
