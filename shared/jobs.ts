import { normalizeText } from './search'

export const JOB_STATES = ['pending', 'running', 'succeeded', 'failed', 'canceled'] as const
export type JobState = (typeof JOB_STATES)[number]

export type Scalar = string | number

export interface ArtifactTable {
  columns: string[]
  rows: (Scalar | null)[][]
  /** Rows of the full table; the artefact's file holds them all. */
  totalRows: number
}

export const ARTIFACT_TYPES = ['plot', 'table', 'metric', 'text', 'html', 'model', 'file', 'image'] as const
export type ArtifactType = (typeof ARTIFACT_TYPES)[number]

export interface Artifact {
  type: ArtifactType
  title: string
  path?: string
  value?: Scalar
  content?: string
  format?: string
  description?: string
  table?: ArtifactTable
}

/** The most input files of a run. */
export const MAX_ARQUIVOS_ENTRADA = 500

export interface JobRequest {
  scriptId: string
  inputFiles: string[]
  params: Record<string, unknown>
  code?: string
  projectId?: string
  label?: string
}

/**
 * In the list of all jobs, tables have their first rows only, and a batch's jobs have no artefacts; the request for one
 * job answers them all.
 */
export interface JobRecord {
  id: string
  scriptId: string
  scriptTitle: string
  label: string
  state: JobState
  startedAt: string
  inputFiles: string[]
  params: Record<string, unknown>
  jobDir: string
  artifacts: Artifact[]
  progress: number
  finishedAt?: string
  durationMs?: number
  exitCode?: number
  error?: string
  progressMessage?: string
  projectId?: string
  /** It ran other code than its card held. */
  codeEdited?: true
  /** The batch that ran it. */
  batchId?: string
}

/** What is sought among runs; what is empty fits any. */
export interface JobQuery {
  /** Normalised. */
  text: string
  state: JobState | ''
  scriptId: string
  /** The cards whose title holds the text, in the language in which it is read. */
  titled: string[]
}

export function fitsQuery(job: JobRecord, { text, state, scriptId, titled }: JobQuery): boolean {
  if ((state && job.state !== state) || (scriptId && job.scriptId !== scriptId)) return false
  return !text || titled.includes(job.scriptId) || nameParts(job).includes(text)
}

function nameParts({ label, scriptTitle, scriptId, id, inputFiles }: JobRecord): string {
  const files = inputFiles.map((path) => path.split(/[\\/]/).at(-1))
  return normalizeText([label, scriptTitle, scriptId, id, ...files].join(' '))
}

export interface FoundJobs {
  /** The newest ones. */
  jobs: JobRecord[]
  total: number
  /** Of each analysis among all of them its newest run, whatever is sought. */
  analyses: JobRecord[]
}

/** What goes with a run's folder when it is deleted. */
export interface JobBelongings {
  /** What somebody made or changed there: its names in the folder of the outputs, or beside that. */
  byHand: string[]
  /** How many other runs started from files of the folder. */
  usedBy: number
}

export type LogLevel = 'info' | 'warn' | 'error'

export type JobEvent = { jobId: string } & (
  | { type: 'state'; state: JobState; record: JobRecord }
  | { type: 'stdout' | 'stderr'; text: string }
  | { type: 'log'; level: LogLevel; text: string }
  | { type: 'progress'; progress: number; message?: string }
  | { type: 'artifact'; artifact: Artifact }
)

export interface JobStorageUsage {
  totalBytes: number
  jobCount: number
  maxBytes: number
  maxJobs: number
  pendingMeasurements: number
}

/** What an operation that runs as a job answers. */
export interface StartedJob {
  jobId: string
}
