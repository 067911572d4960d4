import type { ModelStatus } from '../../shared/models'
import { type IpcResult, success } from '../../shared/result'

/** What jobs need of capabilities that run jobs themselves, and that can't be imported here for that. */
export interface JobNeighbours {
  /** The interpreter that R reaches Python through; null when there is none. */
  pythonPath: () => Promise<string | null>
  /** The ids of the models of the catalogue. */
  modelIds: () => string[]
  /** Downloads the model's weights when they are absent. */
  ensureModel: (id: string) => Promise<IpcResult<ModelStatus>>
  conferirCongelamento: (projectId: string, modelId: string) => Promise<IpcResult<FreezeCheck>>
}

/** Whether the weights that a project froze are still the same. */
export type FreezeCheck =
  | { ok: true }
  | {
      ok: false
      modelId: string
      arquivo?: string
      esperado?: string
      /** Empty when the file is missing. */
      encontrado: string
    }

export const neighbours: JobNeighbours = {
  pythonPath: async () => null,
  modelIds: () => [],
  ensureModel: async (id) => success({ id, state: 'ausente', bytesTotal: 0, bytesProntos: 0 }),
  conferirCongelamento: async () => success({ ok: true }),
}

/** Called at start-up. */
export function handToJobs(services: Partial<JobNeighbours>): void {
  Object.assign(neighbours, services)
}
