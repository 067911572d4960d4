import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { JobRecord, JobState } from '../../shared/jobs'
import { messageOf } from '../../shared/result'
import { type ChildEnd, isPathInside, log, paths, t } from '../app'
import type { ActiveJob } from './active-job'
import { gatherArtifacts } from './artifacts'
import { emitirEstado } from './events'
import { clearJobTempDir, JOB_CONSOLE_FILE } from './folders'
import { recordLeft } from './left'
import { type ResultsFile, readJobResults } from './results'
import { updateJob } from './store'
import { descreverLimite } from './time-limit'

const LINES_AT_ONCE = 5000

/** Gathers what an ended job has left, and gives it its final record. */
export async function concluir(job: ActiveJob, end: ChildEnd): Promise<void> {
  await gravarConsole(job)
  await clearJobTempDir(job.registro.id)
  const results = job.task.usaResults ? await readJobResults(job.task.diretorio) : null
  const artifacts = await gatherArtifacts(job, results)
  const { state, error } = decidirEstado(job, end, results)
  await recordLeft(job.registro)
  const { id, startedAt, progress, progressMessage } = job.registro
  const now = new Date()
  const patch: Partial<JobRecord> = {
    state,
    finishedAt: now.toISOString(),
    durationMs: Math.max(0, now.getTime() - Date.parse(startedAt)),
    artifacts,
    progress: state === 'succeeded' ? 100 : progress,
    ...(end.code !== null && { exitCode: end.code }),
    ...(error && { error }),
    ...(progressMessage && { progressMessage }),
  }
  const record = updateJob(id, patch) ?? { ...job.registro, ...patch }
  emitirEstado(record)
  const seconds = Math.round((patch.durationMs ?? 0) / 1000)
  log.info(`[R] Execução ${id} terminou: ${state}, código ${end.code ?? '—'}, ${seconds} s.`)
}

async function gravarConsole({ console, task }: ActiveJob): Promise<void> {
  const path = join(task.diretorio, JOB_CONSOLE_FILE)
  if (console.length === 0 || !isPathInside(path, paths.jobsDir())) return
  try {
    await writeFile(path, inBlocks(console))
  } catch (error) {
    log.warn('[R] Não foi possível gravar o console da execução:', messageOf(error))
  }
}

/** Joining and encoding four million characters at once would hold up everything else. */
function* inBlocks(lines: string[]): Generator<string> {
  for (let i = 0; i < lines.length; i += LINES_AT_ONCE) {
    yield `${lines.slice(i, i + LINES_AT_ONCE).join('\n')}\n`
  }
}

interface Verdict {
  state: JobState
  error?: string
}

/** The first reason that holds: a job that was stopped may well have written results, and so on. */
function decidirEstado(job: ActiveJob, end: ChildEnd, results: ResultsFile | null): Verdict {
  const failed = (error: string): Verdict => ({ state: 'failed', error })
  if (job.cancelado) return { state: 'canceled', error: t('erro.execucao_r.cancelada_pelo_pesquisador') }
  if (job.expirou) {
    const limite = descreverLimite(job.task.tempoLimiteMs)
    const sentence = t('erro.execucao_r.tempo_limite_encerrada', { limite })
    // Only what begins with a header can ask for more.
    return failed(job.task.usaResults ? `${sentence} ${t('erro.execucao_r.tempo_limite_mais')}` : sentence)
  }
  if (end.error) return failed(t('erro.execucao_r.processo_falhou', { detalhe: end.error.message }))
  if (results?.status === 'failed') return failed(results.error || t('erro.execucao_r.script_com_erro'))
  if (end.code === 0) {
    const lost = job.isDone && job.task.usaResults && !results
    return lost ? failed(t('erro.execucao_r.resultados_perdidos')) : { state: 'succeeded' }
  }
  if (end.signal) return failed(t('erro.execucao_r.encerrado_por_sinal', { sinal: end.signal }))
  if (end.code === null) return failed(t('erro.execucao_r.encerrou_sem_codigo'))
  const said = toldError(job.console) ?? printedError(job.console)
  return failed(said ?? t('erro.execucao_r.encerrou_com_codigo', { codigo: end.code }))
}

/** Why a card gave up, when a full disk kept it from writing that down. */
function toldError(console: string[]): string | undefined {
  return console.findLast((line) => line.startsWith('[error] '))?.slice('[error] '.length)
}

/** What R itself said of the error that ended a script of one's own. */
function printedError(console: string[]): string | null {
  const first = console.findLastIndex((line) => /^\[stderr\] Err(or|o)\b/.test(line))
  if (first < 0) return null
  return console
    .slice(first)
    .flatMap((line) => (line.startsWith('[stderr] ') ? line.slice('[stderr] '.length) : []))
    .filter((line) => !/^(Execution halted|Execução interrompida|Ejecución interrumpida)$/.test(line))
    .join('\n')
}
