import type { IpcFailure } from '../../shared/result'

/** What this capability needs of one that uses it, and therefore can't be imported here. */
export interface ModelNeighbours {
  /** The refusal to remove weights that a project holds frozen; null when none does. */
  bloqueioDeRemocao: (id: string) => IpcFailure | null
  /** The files of a model that projects hold frozen. */
  frozenWeights: (id: string) => FrozenWeight[]
}

export interface FrozenWeight {
  arquivo: string
  bytes: number
  sha256: string
}

export const neighbours: ModelNeighbours = {
  bloqueioDeRemocao: () => null,
  frozenWeights: () => [],
}

/** Called at start-up. */
export function handToModels(services: Partial<ModelNeighbours>): void {
  Object.assign(neighbours, services)
}
