import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import { produzidoLocalmente } from '../models'

/** Whether a model's weights are here, else how they could come: nobody shall be sent to fetch what can't be. */
export function weightsOf(
  modelo: ModelCatalogEntry,
  { state }: ModelStatus,
): 'pronto' | 'baixando' | 'baixar' | 'pasta' | 'sem_origem' {
  if (state === 'pronto' || state === 'baixando') return state
  if (modelo.sourceUnknown) return 'sem_origem'
  return produzidoLocalmente(modelo) ? 'pasta' : 'baixar'
}
