/*
 * Keeps, per model id, the acceptance of that model's terms in one stored file, and derives from
 * it whether a model is still restricted. `accept` writes an entry, and `aceiteDe` reads it back
 * for both `accept` and `isRestricted`.
 */
import { isRecord } from '../../shared/values'
import { createStore, log, Refusal, t } from '../app'
import { nomeDaLicenca } from './catalogue'
import type { ModelDefinition } from './definition'

/** That somebody has accepted a model's own terms of use. Written once, never changed. */
export interface ModelTermsAcceptance {
  id: string
  licenca: string
  licencaUrl?: string
  repo?: string
  aceitoEm: string
}

const store = createStore<{ aceites: Record<string, unknown> }>('modelos.json', { aceites: {} })

export function aceiteDe(id: string): ModelTermsAcceptance | null {
  const found = store.get().aceites[id]
  // An entry without a date in text form counts as no acceptance.
  return isRecord(found) && typeof found.aceitoEm === 'string'
    ? (found as unknown as ModelTermsAcceptance)
    : null
}

/** Whether the terms forbid commercial use and nobody has accepted them here. */
export function isRestricted({ id, usoComercial }: ModelDefinition): boolean {
  return !usoComercial && !aceiteDe(id)
}

export function accept(definition: ModelDefinition): void {
  const { id, licencaUrl, repo } = definition
  // A second acceptance keeps the first one's date.
  if (aceiteDe(id)) return
  const licenca = nomeDaLicenca(definition)
  const aceite: ModelTermsAcceptance = { id, licenca, licencaUrl, repo, aceitoEm: new Date().toISOString() }
  const stored = store.get()
  // Copies the other entries along, since the whole value is replaced.
  const error = store.trySet({ ...stored, aceites: { ...stored.aceites, [id]: aceite } })
  if (error) {
    log.error(`[modelos] o aceite da licença de ${id} não foi gravado:`, error)
    // Thrown so that the caller does not go on as if the acceptance had been kept.
    throw new Refusal('aceite-nao-gravado', t('erro.modelos.aceite_nao_gravado'))
  }
  log.info(`[modelos] licença de ${id} aceita (${licenca})`)
}
