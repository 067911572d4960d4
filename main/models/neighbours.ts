import type { IpcFailure } from '../../shared/result'

/** What this capability needs of one that uses it, and therefore can't be imported here. */
export interface ModelNeighbours {
  /** Why a model's weights can't be removed: a project holds them frozen. null when they can. */
  bloqueioDeRemocao: (id: string) => IpcFailure | null
  /** The digests by which a model's files are frozen in any project. */
  frozenDigests: (id: string) => { arquivo: string; sha256: string }[]
}

export const neighbours: ModelNeighbours = {
  bloqueioDeRemocao: () => null,
  frozenDigests: () => [],
}

/** Called at start-up. */
export function handToModels(services: ModelNeighbours): void {
  Object.assign(neighbours, services)
}
