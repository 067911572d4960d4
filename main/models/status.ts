import type { ModelStatus } from '../../shared/models'
import { emit, perHost } from '../app'
import { isRestricted } from './acceptance'
import { bytesTotais, type ModelDefinition } from './definition'
import { modelDir } from './folders'
import { estaCompleto } from './provenance'

/** Of the downloads under way, by model; each changes while it goes on. */
export const progresso = perHost(() => new Map<string, ModelStatus>())

/** What is here of a model's weights. A failure is only told when it happens: later the weights are just absent. */
export async function estadoDe(definition: ModelDefinition): Promise<ModelStatus> {
  const live = progresso().get(definition.id)
  if (live) return { ...live }
  return (await estaCompleto(definition)) ? readyStatus(definition) : absentStatus(definition)
}

export function readyStatus(definition: ModelDefinition): ModelStatus {
  const bytes = bytesTotais(definition)
  const { id } = definition
  return {
    id,
    state: 'pronto',
    bytesTotal: bytes,
    bytesProntos: bytes,
    path: modelDir(id),
    ...(isRestricted(definition) && { licencaRestrita: true }),
  }
}

export function absentStatus(definition: ModelDefinition): ModelStatus {
  return {
    id: definition.id,
    state: 'ausente',
    bytesTotal: bytesTotais(definition),
    bytesProntos: 0,
    ...(isRestricted(definition) && { licencaRestrita: true }),
  }
}

export function emitir(status: ModelStatus): void {
  emit('modelProgress', { ...status })
}
