import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import { failure, type IpcResult } from '../../shared/result'
import { t } from '../shell'

/** What every screen that shows AI models sees of them and may ask for. */
export interface Modelos {
  /** In the order of the back end; empty until it has answered. */
  catalogo: ModelCatalogEntry[]
  porId: ReadonlyMap<string, ModelCatalogEntry>
  /** The last known state of a model's weights. */
  estadoDe(entry: ModelCatalogEntry): ModelStatus
  /** Answers when the download has ended. */
  baixar(id: string): Promise<IpcResult<ModelStatus>>
  cancelar(id: string): Promise<IpcResult<ModelStatus>>
  aceitarLicenca(id: string): Promise<IpcResult<ModelStatus>>
}

/** The code of a download that the user cancelled: nothing that needs telling. */
export const CODIGO_CANCELADO = 'cancelado'

const indisponivel = async () => failure('unavailable', t('estado.indisponivel'))

/** This build has no catalogue of models yet, so there is nothing to show or to download. */
const SEM_MODELOS: Modelos = {
  catalogo: [],
  porId: new Map(),
  estadoDe: ({ id, bytes }) => ({ id, state: 'ausente', bytesTotal: bytes, bytesProntos: 0 }),
  baixar: indisponivel,
  cancelar: indisponivel,
  aceitarLicenca: indisponivel,
}

export function useModelos(): Modelos {
  return SEM_MODELOS
}

/** The models that a card names among its tags, each once, in the tags' order. */
export function modelosDeEtiquetas(tags: string[], porId: Modelos['porId']): ModelCatalogEntry[] {
  if (porId.size === 0) return []
  const ids = new Set(tags.map((tag) => tag.trim().toLowerCase()))
  return Array.from(ids, (id) => porId.get(id)).filter((entry) => entry !== undefined)
}
