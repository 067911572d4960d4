import type { Artifact, JobRecord } from '../../shared/jobs'
import type { Child } from '../app'

/** A queued run. */
export interface JobTask {
  registro: JobRecord
  rscript: string
  argumentos: string[]
  ambiente: NodeJS.ProcessEnv
  diretorio: string
  /** False for free code, whose results.json is not read. */
  usaResults: boolean
  tempoLimiteMs: number
  /** The ids of the AI models that it uses. */
  modelos?: string[]
  /** Throws when it may not start any more: it may have waited for hours. */
  check?: () => Promise<void>
}

/** A running child and what it has said so far. */
export interface ActiveJob {
  registro: JobRecord
  processo: Child
  task: JobTask
  /** A person asked to stop it. */
  cancelado: boolean
  /** Its time was over. */
  expirou: boolean
  parando: boolean
  /** Its script said that it has written its results. */
  isDone: boolean
  artefatos: Artifact[]
  console: string[]
  consoleTamanho: number
  consoleTruncado: boolean
  ultimaPersistencia: number
}
