import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { EnvironmentSnapshot } from '../../shared/environment'
import type { JobRecord } from '../../shared/jobs'
import { messageOf } from '../../shared/result'
import type { InputsRecord } from '../../shared/rigor'
import { isRecord, lista, textoDe } from '../../shared/values'
import { changedSince, log, pause, perHost, readJson } from '../app'
import {
  capturarAmbiente,
  completeRecord,
  digestLeft,
  environmentSince,
  getJob,
  gravarAmbienteDaExecucao,
  isFinal,
  JOB_LOG_FILE,
  jobDirFor,
  jobFolders,
  normalizarAmbiente,
  readRunLog,
  recordLoadedPackages,
} from '../jobs'
import { gravarJsonAtomico } from './content'
import { CHANGED, gravarEntradas, inputMarks, lerEntradas, recordInputs } from './inputs'
import { recordOrigins } from './origins'
import { recordModelCards, weightMarks } from './run-models'

/**
 * What a run leaves of itself: what it read, with which software and which models, as they were when it ran. What was
 * noted at its start lies in its folder until all of that is written, so that the next start can finish it.
 */

const START_FILE = 'start.json'

interface RunStart {
  modelIds: string[]
  /** The states of the files that it was given, and of its models' weights. */
  inputs: ReadonlyMap<string, string>
  weights: ReadonlyMap<string, string>
  /** Without what R and Python have installed, which takes longer to ask. */
  engines: EnvironmentSnapshot
}

const recording = perHost(() => new Map<string, Promise<void>>())

/**
 * Called as R starts, with nothing read yet. Files are read when R has ended and left them in memory: what has another
 * size or time by then isn't what the run began with.
 */
export function followRun(job: JobRecord, modelIds: string[]): () => void {
  let hasEnded = () => {}
  const end = new Promise<void>((resolve) => {
    hasEnded = resolve
  })
  const software = gravarAmbienteDaExecucao(job.jobDir)
  const start = noteStart(job, modelIds)
  record(job, async () => {
    await end
    await writeRecords(job, await start)
    await software
  })
  return hasEnded
}

/** Answers when a run that has ended has left all of it, though the application ended before that. */
export async function recordWritten(jobId: string): Promise<void> {
  const job = getJob(jobId)
  if (!job || !isFinal(job.state)) return
  const start = recording().has(jobId) ? null : await readStart(job)
  if (start && !recording().has(jobId)) {
    record(job, async () => {
      // What was written in time is better than what can be found out now.
      if (await lerEntradas(jobId)) await digestLeft(job)
      else await writeRecords(job, start)
      const { capturadoEm } = start.engines
      await gravarAmbienteDaExecucao(
        job.jobDir,
        await environmentSince(start.engines, Date.parse(capturadoEm)),
      )
    })
  }
  await recording().get(jobId)
}

/** What a run read and where that came from, as soon as all of it is recorded. Without a record it is empty, and says so. */
export async function inputsOf(job: JobRecord): Promise<InputsRecord> {
  const { id: jobId, jobDir } = job
  await recordWritten(jobId)
  const answer = await gravarEntradas(jobId)
  if (!answer.ok) {
    return { jobId, gravadoEm: '', arquivos: [], ausentes: [], alterados: [], tardio: true, jobDir }
  }
  // On a full disk neither the report nor the package could be written.
  if (!answer.data.origins) await recordOrigins(job).catch(() => {})
  return (await lerEntradas(jobId)) ?? answer.data
}

/** For the runs of earlier starts. */
export async function finishRecords(): Promise<void> {
  for (const id of jobFolders()) {
    completeRecord(id)
    if (existsSync(join(jobDirFor(id), START_FILE))) await recordWritten(id)
    await pause.ifDue()
  }
}

function record(job: JobRecord, write: () => Promise<void>): void {
  const done = async () => {
    try {
      await write()
      await recordLoadedPackages(job.jobDir)
      for (const name of [START_FILE, JOB_LOG_FILE]) await rm(join(job.jobDir, name), { force: true })
    } catch (error) {
      log.warn(`[rigor] registro da execução ${job.id} incompleto:`, messageOf(error))
    } finally {
      recording().delete(job.id)
    }
  }
  recording().set(job.id, done())
}

async function writeRecords(job: JobRecord, { modelIds, inputs, weights }: RunStart): Promise<void> {
  // First what people are about to open and edit.
  await digestLeft(job)
  // Scripts make up the names of some models, which nobody knew at the start.
  const others = Array.from((await readRunLog(job.jobDir))?.models ?? []).filter(
    ([id]) => !modelIds.includes(id),
  )
  const marks = new Map(weights)
  for (const [id, atMs] of others) {
    for (const [path, mark] of await weightMarks([id]))
      marks.set(path, mark && changedSince(mark, atMs) ? CHANGED : mark)
  }
  const changed = await recordModelCards(job, [...modelIds, ...others.map(([id]) => id)], marks)
  await recordInputs(job, inputs, changed)
  await recordOrigins(job)
}

async function noteStart(job: JobRecord, modelIds: string[]): Promise<RunStart> {
  const [inputs, weights, engines] = await Promise.all([
    inputMarks(job),
    weightMarks(modelIds),
    capturarAmbiente({ consultarRuntime: false }),
  ])
  const noted = { modelIds, inputs: [...inputs], weights: [...weights], engines }
  try {
    gravarJsonAtomico(join(job.jobDir, START_FILE), noted, { flush: false })
  } catch (error) {
    log.warn(`[rigor] início da execução ${job.id} não anotado:`, messageOf(error))
  }
  return { modelIds, inputs, weights, engines }
}

/** null when nothing of the run is left to record. */
async function readStart({ jobDir }: JobRecord): Promise<RunStart | null> {
  const noted: unknown = await readJson(join(jobDir, START_FILE)).catch(() => null)
  if (!isRecord(noted)) return null
  const marks = (value: unknown) =>
    new Map(
      lista(value).flatMap((entry) => (Array.isArray(entry) ? [[String(entry[0]), String(entry[1])]] : [])),
    )
  return {
    modelIds: lista(noted.modelIds).map(textoDe).filter(Boolean),
    inputs: marks(noted.inputs),
    weights: marks(noted.weights),
    engines: normalizarAmbiente(noted.engines),
  }
}
