import type { JobRecord } from '../../shared/jobs'
import type { ModelStatus } from '../../shared/models'
import { type IpcResult, success } from '../../shared/result'
import type { FreezeCheckResult } from '../../shared/rigor'
import type { FrozenWeight } from '../r'

/** What jobs need of capabilities that use jobs themselves, and therefore can't be imported here. */
export interface JobNeighbours {
  /** Whether a batch goes on starting jobs. */
  isBatchRunning: (batchId: string) => boolean
  /** The jobs of earlier batches whose results a running one is going to gather. */
  reusedJobs: () => string[]
  /** The interpreter that R reaches Python through; null when there is none. */
  pythonPath: () => Promise<string | null>
  /** Stops a job whose process is another capability's; false when the id is none of these. */
  cancelElsewhere: (id: string) => Promise<boolean>
  /** What the record of a run's environment is about. */
  software: () => Software
  /** The ids of the models of the catalogue. */
  modelIds: () => string[]
  /** The paths of volumes that were drawn on, where that is in no file of the person's own yet. */
  volumesWithUnsavedWork: () => Promise<string[]>
  /** Downloads the model's weights when they are absent. */
  ensureModel: (id: string) => Promise<IpcResult<ModelStatus>>
  /** Whether the weights are those that the analysis' project froze; without one, those of its inputs count. */
  checkAnalysisWeights: (
    modelId: string,
    inputFiles: string[],
    projectId?: string,
  ) => Promise<IpcResult<FreezeCheckResult>>
  /** By model, the weights that bind an analysis in the same way. */
  frozenWeights: (inputFiles: string[], projectId?: string) => Promise<Record<string, FrozenWeight[]>>
  /** The id of the project whose folder holds all of these files; null when none does. */
  projectHolding: (paths: string[]) => string | null
  /** Takes note of what a run starts from, and with which models. What it answers is called when the run has ended. */
  followRun: (job: JobRecord, modelIds: string[]) => () => void
  /** Takes out of what a report shows the names of files from which copies without identities were made. */
  hiderOfSources: (job: JobRecord) => Promise<<T>(value: T) => T>
}

export interface Software {
  /** The names of the packages that the application needs. */
  rPackages: string[]
  pythonPackages: string[]
}

export const neighbours: JobNeighbours = {
  isBatchRunning: () => false,
  reusedJobs: () => [],
  pythonPath: async () => null,
  cancelElsewhere: async () => false,
  software: () => ({ rPackages: [], pythonPackages: [] }),
  modelIds: () => [],
  volumesWithUnsavedWork: async () => [],
  ensureModel: async (id) => success({ id, state: 'ausente', bytesTotal: 0, bytesProntos: 0 }),
  checkAnalysisWeights: async (modelId) => success({ ok: true, modelId }),
  frozenWeights: async () => ({}),
  projectHolding: () => null,
  followRun: () => () => {},
  hiderOfSources: async () => (value) => value,
}

/** Called at start-up, by each capability with what is its own. */
export function handToJobs(services: Partial<JobNeighbours>): void {
  Object.assign(neighbours, services)
}
