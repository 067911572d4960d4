/** The analyses: their queue, their processes, their history and their folders. */

export { jobEnd } from './ending'
export {
  capturarAmbiente,
  compararAmbientes,
  environmentSince,
  gravarAmbienteDaExecucao,
  installedVersions,
  lerAmbienteDaExecucao,
  normalizarAmbiente,
  recordLoadedPackages,
  type VersionOf,
  wouldLoadTheSame,
} from './environment'
export { emitirEstado, emitirEvento } from './events'
export { runJob, runRawR } from './executor'
export {
  clearJobTempDir,
  JOB_CONSOLE_FILE,
  JOB_INPUT_FILE,
  JOB_OUT_DIR,
  JOB_RESULTS_FILE,
  JOB_SCRIPT_FILE,
  jobDirFor,
  jobTempDir,
} from './folders'
export { completeRecord } from './history'
export {
  digestLeft,
  digestOfResult,
  filesLeft,
  type LeftFile,
  parseRecordedFiles,
  resultsLeft,
} from './left'
export { modelosDoCartao, semComentariosR } from './models'
export { placeNow } from './moved'
export { handToJobs } from './neighbours'
export { cancelJob, getQueuedJobs, getRunningJobs, MAX_SIMULTANEOS } from './queue'
export { jobFolders } from './record-file'
export { isFinal, newRecord } from './records'
export { exportReport } from './report'
export { readJobResults } from './results'
export { JOB_LOG_FILE, type RunLog, readRunLog } from './run-log'
export { takesIdentitiesOut } from './secret'
export { jobsStorageUsage } from './storage'
export { findInBatches, getJob, listJobs, removeJob, saveJob, updateJob } from './store'
export { isOwnFile } from './strays'
export { getJobTimeoutMs, setJobTimeoutMs } from './time-limit'
export { belongings } from './worth-keeping'
