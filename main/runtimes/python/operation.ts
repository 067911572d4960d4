/*
 * Carries out a list of steps, each a child program, as one job, and reports it while it runs. A
 * request passes from startOperation to iniciarExecucao, which saves a record and answers with its
 * id, while executarPassos goes on in the background and hands each step to executarProcesso.
 * Whatever way the steps end, an Ending reaches finalizar, which completes the record and frees
 * the way. The flag `busy` and the current run are shared state: the flag is set before the
 * request is prepared, the run only once its folders exist. Printed lines go both to listeners and
 * to a console text that is written at the end.
 */
import { mkdirSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Artifact, JobRecord, LogLevel, StartedJob } from '../../../shared/jobs'
import { type IpcResult, messageOf } from '../../../shared/result'
import {
  type Child,
  diskReason,
  emit,
  envelope,
  log,
  perHost,
  Refusal,
  startChild,
  TERMINATE_AND_KILL,
  t,
} from '../../app'
import {
  clearJobTempDir,
  emitirEstado,
  emitirEvento,
  JOB_CONSOLE_FILE,
  JOB_OUT_DIR,
  jobTempDir,
  newRecord,
  saveJob,
  updateJob,
} from '../../jobs'
import { searchAgain } from './detection'
import { ambientePython } from './interpreter'

/** Work on the managed environment: one at a time, told and kept as a job. */

const LIMITE_CONSOLE = 2_000_000
/** Of a step, the last ones: what went wrong stands at the end. */
const KEPT_LINES = 4000
/**
 * In characters, counted from the end of the text.
 */
const REASON_LENGTH = 600

export interface PyStep {
  titulo: string
  exe: string
  args: string[]
  /**
   * When it has passed, the program is stopped and the step counts as failed.
   */
  timeoutMs: number
  /** Its output is for the program, not for people. */
  silencioso?: true
  /** Given what the step printed when it has succeeded. */
  aoConcluir?: (stdout: string[]) => Artifact[]
}

/**
 * Steps run in the given order, and the first that fails ends the operation. The warning in
 * `aviso`, if there is one, is told before the first step.
 */
export interface PyJobRequest {
  scriptId: string
  titulo: string
  rotulo: string
  params: Record<string, unknown>
  passos: PyStep[]
  aviso?: string
}

/**
 * What one operation carries from step to step. `processo` is null while no program runs, and
 * `consoleTamanho` counts the characters kept in `console`, with one for the line break after
 * each.
 */
interface PyRun {
  registro: JobRecord
  processo: Child | null
  cancelado: boolean
  console: string[]
  consoleTamanho: number
}

/** How it ended; without a sentence it succeeded. */
interface Ending {
  exitCode: number
  error?: string
}

/**
 * While a request is being prepared `busy` is already true and `running` still null, so there is
 * nothing yet that could be canceled.
 */
const state = perHost(() => ({ busy: false, running: null as PyRun | null }))

/** Refuses while another operation runs, or looks for what it needs. Answers as soon as the job has started. */
export function startOperation(prepare: () => Promise<PyJobRequest>): Promise<IpcResult<StartedJob>> {
  return envelope(async () => {
    const now = state()
    // No await stands between this check and the assignment, so of two calls made together only
    // one gets through. The refusal is thrown outside the try, or it would clear the flag of the
    // operation that holds it.
    if (now.busy) throw new Refusal('py-ocupado', t('erro.python.operacao_em_andamento'))
    now.busy = true
    try {
      // Awaited here, so that a preparation that fails lands in the catch below and frees the
      // flag.
      return iniciarExecucao(await prepare())
    } catch (error) {
      // Only for an operation that did not start; for one that did, finalizar clears the flag.
      now.busy = false
      throw error
    }
  }, unexpected)
}

/** True when the id is that of the running operation, which then ends as soon as its program has. */
export function cancelPythonJob(id: string): boolean {
  const { running } = state()
  if (running?.registro.id !== id) return false
  // Asking again still answers true, but neither tells nor stops a second time.
  if (!running.cancelado) {
    running.cancelado = true
    log.info(`[Python] Cancelando a operação ${id}…`)
    tell(running, 'warn', t('python.cancelamento'))
    // The flag is set before the stop, so that executarPassos finds it when the program ends and
    // reports a cancellation, not a failed step.
    running.processo?.stop(TERMINATE_AND_KILL)
  }
  return true
}

function unexpected(error: unknown): Refusal {
  log.error('[Python] Falha inesperada na operação:', error)
  return new Refusal('failed', t('erro.python.falha_inesperada', { detalhe: diskReason(error) }))
}

function iniciarExecucao({ scriptId, titulo, rotulo, params, passos, aviso }: PyJobRequest): StartedJob {
  const registro = newRecord({ scriptId, scriptTitle: titulo, label: rotulo, params, state: 'running' })
  const { id } = registro
  // Folders come before the run is registered and saved: if the disk refuses, no running job is
  // left behind.
  try {
    mkdirSync(join(registro.jobDir, JOB_OUT_DIR), { recursive: true })
    mkdirSync(jobTempDir(id), { recursive: true, mode: 0o700 })
  } catch (error) {
    throw new Refusal('pasta-indisponivel', t('erro.python.pasta_falhou', { detalhe: diskReason(error) }))
  }
  const run: PyRun = { registro, processo: null, cancelado: false, console: [], consoleTamanho: 0 }
  // Registered before the first event goes out, so that a listener can already cancel it by its
  // id.
  state().running = run
  saveJob(registro)
  emitirEstado(registro)
  log.info(`[Python] Operação ${id} iniciada: ${rotulo}`)
  if (aviso) tell(run, 'warn', aviso)
  // Not awaited, since the caller only wants the id. An exception becomes an Ending too; without
  // that finalizar would be passed over and `busy` would stay true.
  void executarPassos(run, passos)
    .catch((error): Ending => ({ exitCode: -1, error: unexpected(error).message }))
    .then((ending) => finalizar(run, ending))
  return { jobId: id }
}

async function executarPassos(run: PyRun, passos: PyStep[]): Promise<Ending> {
  for (const [i, passo] of passos.entries()) {
    // Progress is that at the start of a step: four steps give 0, 25, 50 and 75, and 100 follows
    // after the loop.
    emitirProgresso(run, Math.round((i / passos.length) * 100), passo.titulo)
    tell(run, 'info', passo.titulo)
    tell(run, 'info', t('python.console.comando', { comando: [passo.exe, ...passo.args].join(' ') }))
    const { code, stdout, said } = await executarProcesso(run, passo)
    // Looked at before the exit code, because a stopped program also ends with a code other than
    // 0, which would read as a failure.
    if (run.cancelado) return { exitCode: code, error: t('erro.python.cancelada_pelo_pesquisador') }
    if (code !== 0) {
      const detalhe = reasonOf(said) || t('erro.python.codigo_de_saida', { codigo: code })
      return { exitCode: code, error: t('erro.python.passo_falhou', { passo: passo.titulo, detalhe }) }
    }
    // The program has done its work by now, so an error in reading its output is logged and the
    // operation goes on without those artifacts.
    try {
      for (const artifact of passo.aoConcluir?.(stdout) ?? []) addArtifact(run, artifact)
    } catch (error) {
      log.warn(`[Python] Depois de "${passo.titulo}":`, messageOf(error))
    }
  }
  emitirProgresso(run, 100, t('python.passo.concluido'))
  return { exitCode: 0 }
}

/** The end of what a program printed; of pip, its errors only. */
function reasonOf(said: string[]): string {
  const errors = said.filter((line) => line.startsWith('ERROR: '))
  // To pip, an index that it could not reach is an empty one.
  const isUnreachable = said.some((line) => line.includes('connection broken by'))
  // Both signs are needed: the connection trouble is only a warning from which pip may recover,
  // and the last error alone would blame the package.
  if (isUnreachable && errors.at(-1)?.includes('No matching distribution')) {
    return t('erro.python.indice_nao_respondeu')
  }
  const end = (errors.length ? errors : said).join('\n').trim()
  return end.length > REASON_LENGTH ? `…${end.slice(-REASON_LENGTH)}` : end
}

interface StepResult {
  /** -1 when it could not start, was stopped, or ended by a signal. */
  code: number
  /**
   * Not shortened, unlike `said`, because aoConcluir reads it whole; empty lines are left out of
   * both.
   */
  stdout: string[]
  /** All that it printed, with a sentence of ours when that is what ended it. */
  said: string[]
}

async function executarProcesso(run: PyRun, passo: PyStep): Promise<StepResult> {
  const result: StepResult = { code: -1, stdout: [], said: [] }
  const take = (type: 'stdout' | 'stderr') => (line: string) => {
    if (!line) return
    if (type === 'stdout') result.stdout.push(line)
    if (result.said.push(line) > KEPT_LINES) result.said.shift()
    // A silent step's lines have been collected by now, so aoConcluir and the reason for a failure
    // still have them.
    if (passo.silencioso) return
    acumularConsole(run, line)
    emitirEvento({ jobId: run.registro.id, type, text: line })
    emitPackageProgress(line)
  }
  // Leaves the code at -1, which executarPassos takes for a failure, and puts the sentence where
  // reasonOf looks.
  const failed = (sentence: string) => {
    result.said.push(sentence)
    tell(run, 'error', sentence)
    return result
  }
  if (run.cancelado) return result
  let child: Child
  try {
    child = startChild(passo.exe, passo.args, {
      cwd: run.registro.jobDir,
      env: { ...ambientePython(), TMPDIR: jobTempDir(run.registro.id) },
      onStdoutLine: take('stdout'),
      onStderrLine: take('stderr'),
    })
  } catch (error) {
    return failed(t('erro.python.processo_nao_iniciou', { exe: passo.exe, detalhe: messageOf(error) }))
  }
  run.processo = child
  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    child.stop(TERMINATE_AND_KILL)
  }, passo.timeoutMs)
  // A pending time limit alone must not keep the back end's process alive.
  timer.unref()
  const end = await child.end
  clearTimeout(timer)
  run.processo = null
  if (end.error) {
    return failed(t('erro.python.processo_nao_iniciou', { exe: passo.exe, detalhe: end.error.message }))
  }
  // Told in whole minutes: 90,000 ms is 1.5 and reads as 2.
  if (timedOut) return failed(t('python.erro.tempo_limite', { n: Math.round(passo.timeoutMs / 60_000) }))
  return { ...result, code: end.code ?? -1 }
}

async function finalizar(run: PyRun, { exitCode, error }: Ending): Promise<void> {
  const { registro } = run
  // Comes before the patch is built, because it adds the console to the artifacts that the patch
  // saves.
  await keepConsole(run)
  await clearJobTempDir(registro.id)
  const now = new Date()
  // Success depends on the error alone, so a cancellation that comes after the last step has
  // succeeded changes nothing. The duration is kept from going below 0 in case the clock was set
  // back.
  const patch: Partial<JobRecord> = {
    state: !error ? 'succeeded' : run.cancelado ? 'canceled' : 'failed',
    finishedAt: now.toISOString(),
    durationMs: Math.max(0, now.getTime() - Date.parse(registro.startedAt)),
    exitCode,
    artifacts: registro.artifacts,
    progress: registro.progress,
    ...(error && { error }),
  }
  // Whoever hears of the end finds the way free for the next operation, and the new interpreter being looked at.
  Object.assign(state(), { busy: false, running: null })
  void searchAgain()
  // If there is no stored record to update, listeners still get a complete one.
  const record = updateJob(registro.id, patch) ?? { ...registro, ...patch }
  emitirEstado(record)
  const text = statusOf(record)
  emitirEvento({ jobId: run.registro.id, type: 'log', level: error ? 'error' : 'info', text })
  emitPackageProgress(text, true)
  log.info(`[Python] Operação ${registro.id} terminou: ${record.state}.`, error ?? '')
}

function statusOf({ state, error }: JobRecord): string {
  if (state === 'succeeded') return t('python.status.sucesso')
  return state === 'canceled' ? t('python.status.cancelado') : t('python.status.falha', { detalhe: error })
}

/**
 * A console that can't be written costs only its artifact; the operation's outcome stays as it
 * was.
 */
async function keepConsole(run: PyRun): Promise<void> {
  const path = join(run.registro.jobDir, JOB_CONSOLE_FILE)
  try {
    await writeFile(path, `${run.console.join('\n')}\n`)
  } catch (error) {
    log.warn('[Python] Não foi possível gravar o console da operação:', messageOf(error))
    return
  }
  const title = t('python.artefato.registro.titulo')
  const description = t('python.artefato.registro.descricao')
  addArtifact(run, { type: 'text', title, description, format: 'txt', path })
}

/**
 * Changes the record in memory only; finalizar saves the list, whereas progress is saved at each
 * change.
 */
function addArtifact(run: PyRun, artifact: Artifact): void {
  run.registro.artifacts.push(artifact)
  emitirEvento({ jobId: run.registro.id, type: 'artifact', artifact })
}

function emitirProgresso(run: PyRun, progress: number, progressMessage: string): void {
  Object.assign(run.registro, { progress, progressMessage })
  emitirEvento({ jobId: run.registro.id, type: 'progress', progress, message: progressMessage })
  updateJob(run.registro.id, { progress, progressMessage })
}

/** A line of our own in the console. */
function tell(run: PyRun, level: LogLevel, text: string): void {
  acumularConsole(run, `[${level}] ${text}`)
  emitirEvento({ jobId: run.registro.id, type: 'log', level, text })
  emitPackageProgress(text)
}

/**
 * The line that crosses the limit is kept whole and followed by one notice; later ones are dropped
 * here but still reach listeners. At 1,999,990 a line of 20 characters brings the size to
 * 2,000,011 and closes the console.
 */
function acumularConsole(run: PyRun, line: string): void {
  if (run.consoleTamanho >= LIMITE_CONSOLE) return
  run.console.push(line)
  run.consoleTamanho += line.length + 1
  if (run.consoleTamanho >= LIMITE_CONSOLE) run.console.push(t('python.console.truncado'))
}

function emitPackageProgress(message: string, done = false): void {
  emit('packageProgress', { ecosystem: 'python', message, ...(done && { done }) })
}
