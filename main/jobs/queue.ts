/*
 * Takes R jobs from waiting to a final record. agendar appends a task and despachar fills the free
 * places; checkAndStart looks at the task again, iniciar spawns its process, and acompanhar waits
 * for the end, hands over to concluir and dispatches anew. An id moves through fila, starting
 * (only if the task has a check), ativos and finishing, which live in memory, while updateJob
 * keeps the record and emitirEstado tells of it. cancelJob decides by where the id is.
 */
import { mkdirSync } from 'node:fs'
import type { JobRecord, JobState } from '../../shared/jobs'
import { messageOf } from '../../shared/result'
import { type Child, log, startChild, t } from '../app'
import type { ActiveJob, JobTask } from './active-job'
import { concluir } from './completion'
import { emitirEstado } from './events'
import { clearJobTempDir, jobTempDir } from './folders'
import { findJob } from './history'
import { neighbours } from './neighbours'
import { emitirLog, tratarLinhaErro, tratarLinhaSaida } from './output'
import { isFinal } from './records'
import { iniciarEscadaDeParada } from './stopping'
import { updateJob } from './store'
import { after, descreverLimite } from './time-limit'

/** The one queue of R jobs: two run, the others wait in order of arrival. */

export const MAX_SIMULTANEOS = 2

const ativos = new Map<string, ActiveJob>()
const fila: JobTask[] = []
/** Taken from the queue, and looked at once more before they start. */
const starting = new Set<string>()
/** Ended, with their final records on the way. */
const finishing = new Set<string>()

export function getRunningJobs(): string[] {
  return [...ativos.keys()]
}

/**
 * Jobs under their check come first, since they left the queue before those still in it.
 */
export function getQueuedJobs(): string[] {
  return [...starting, ...fila.map(({ registro }) => registro.id)]
}

/** Resolves when the job runs, or when it has to wait. */
export function agendar(task: JobTask): Promise<void> {
  fila.push(task)
  return despachar()
}

async function despachar(): Promise<void> {
  const starts: Promise<void>[] = []
  // checkAndStart runs up to its first await before this is tested again, so a started task
  // already counts. With three waiting and both places free, two are taken and the third stays.
  while (ativos.size + starting.size < MAX_SIMULTANEOS && fila.length > 0) {
    const task = fila.shift()!
    if (isWanted(task)) starts.push(checkAndStart(task))
  }
  await Promise.all(starts)
}

/** It may have been cancelled or removed while it was being prepared. */
function isWanted({ registro }: JobTask): boolean {
  // Asks the history, because the task holds the record as it was when queued.
  return findJob(registro.id)?.state === 'pending'
}

async function checkAndStart(task: JobTask): Promise<void> {
  const { check, registro } = task
  if (check) {
    starting.add(registro.id)
    // A check that rejects counts as a problem too; only undefined lets the job start.
    const problem = await check().catch(messageOf)
    starting.delete(registro.id)
    if (isWanted(task) && problem !== undefined) closeRecord(registro, 'failed', problem)
  }
  // Nothing is awaited since the id left starting, so no other task can take the place in between.
  // A job closed above is no longer pending and gives its place to the next.
  if (isWanted(task)) iniciar(task)
  else void despachar()
}

function iniciar(task: JobTask): void {
  const registro: JobRecord = {
    ...task.registro,
    state: 'running',
    startedAt: new Date().toISOString(),
    progress: 0,
  }
  let job: ActiveJob
  let processo: Child
  try {
    mkdirSync(jobTempDir(registro.id), { recursive: true, mode: 0o700 })
    processo = startChild(task.rscript, task.argumentos, {
      cwd: task.diretorio,
      env: { ...task.ambiente, TMPDIR: jobTempDir(registro.id) },
      // job is assigned only after startChild returns, so no line may be delivered before that.
      onStdoutLine: (line) => tratarLinhaSaida(job, line),
      onStderrLine: (line) => tratarLinhaErro(job, line),
    })
  } catch (error) {
    const detalhe = messageOf(error)
    void clearJobTempDir(registro.id)
    closeRecord(registro, 'failed', t('erro.execucao_r.inicio_falhou', { detalhe }))
    return
  }
  job = {
    registro,
    processo,
    task,
    cancelado: false,
    expirou: false,
    parando: false,
    isDone: false,
    artefatos: [],
    console: [],
    consoleTamanho: 0,
    consoleTruncado: false,
    ultimaPersistencia: Date.now(),
  }
  ativos.set(registro.id, job)
  emitirEstado(updateJob(registro.id, registro) ?? registro)
  log.info(`[R] Execução ${registro.id} iniciada (pid ${processo.pid ?? '?'}).`)
  void acompanhar(job)
}

async function acompanhar(job: ActiveJob): Promise<void> {
  const registrar = neighbours.followRun(job.registro, job.task.modelos ?? [])
  const cancelTimeLimit = after(job.task.tempoLimiteMs, () => {
    job.expirou = true
    const limite = descreverLimite(job.task.tempoLimiteMs)
    emitirLog(job, 'error', t('erro.execucao_r.tempo_limite_atingido', { limite }))
    iniciarEscadaDeParada(job)
  })
  const end = await job.processo.end
  const { id } = job.registro
  cancelTimeLimit()
  // The id changes sets without an await, so cancelJob can't miss it and close a record that
  // concluir is about to finish.
  ativos.delete(id)
  finishing.add(id)
  if (end.error) log.error('[R]', end.error.message)
  try {
    await concluir(job, end)
  } finally {
    // Runs even if concluir throws; otherwise the waiting jobs would get no turn from this end.
    finishing.delete(id)
    registrar()
    void despachar()
  }
}

/** Stops a job, waiting or running. How it ended is told by its events and its record. */
export async function cancelJob(id: string): Promise<void> {
  // Installations are jobs too, but their processes belong to others.
  if (await neighbours.cancelElsewhere(id)) return
  const job = ativos.get(id)
  if (job) {
    if (job.cancelado) return
    job.cancelado = true
    log.info(`[R] Cancelando a execução ${id}…`)
    emitirLog(job, 'warn', t('execucao_r.cancelamento'))
    iniciarEscadaDeParada(job)
    return
  }
  const record = findJob(id)
  if (!record || isFinal(record.state) || finishing.has(id)) return
  const position = fila.findIndex(({ registro }) => registro.id === id)
  // It is still being prepared or under its check. Closing the record is enough: isWanted then
  // refuses the task.
  if (position < 0) {
    closeRecord(record, 'canceled', t('erro.execucao_r.cancelada'))
    return
  }
  fila.splice(position, 1)
  closeRecord(record, 'canceled', t('erro.execucao_r.cancelada_na_fila'))
  log.info(`[R] Execução ${id} removida da fila pelo pesquisador.`)
}

/** The end of a job that had no process. */
function closeRecord(record: JobRecord, state: JobState, error: string): void {
  const patch = { state, finishedAt: new Date().toISOString(), durationMs: 0, error }
  emitirEstado(updateJob(record.id, patch) ?? { ...record, ...patch })
}
