import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import type { Artifact, JobRecord, StartedJob } from '../../../shared/jobs'
import { type IpcResult, messageOf } from '../../../shared/result'
import { COMPAT_SCRIPT_ID, type CompatibilityReport } from '../../../shared/runtimes'
import {
  type Child,
  type ChildEnd,
  diskReason,
  emit,
  envelope,
  log,
  paths,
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
  jobTempDir,
  newRecord,
  saveJob,
  updateJob,
} from '../../jobs'
import { detectR, scriptCommand } from '../../r'
import { pythonForR } from '../python'
import { HarnessOutput } from './harness-output'
import { compatibilityReport, gravarRelatorio } from './report'

const COMPAT_TIMEOUT_MS = 120 * 60_000
const HARNESS_FILE = 'smoke-test-scripts.mjs'

interface Check {
  record: JobRecord
  output: HarnessOutput
  harness: Child | null
  canceled: boolean
}

const state = perHost(() => ({ running: null as Check | null }))

/** Tries every card of the library on this machine, as a job. */
export function runCompatibilityCheck(): Promise<IpcResult<StartedJob>> {
  return envelope(async () => {
    const now = state()
    if (now.running) throw new Refusal('ja-em-execucao', t('erro.pacotes.compatibilidade_em_andamento'))
    const title = t('pacotes.compatibilidade.titulo')
    const record = newRecord({
      scriptId: COMPAT_SCRIPT_ID,
      scriptTitle: title,
      label: title,
      state: 'running',
      progressMessage: t('pacotes.compatibilidade.preparando'),
    })
    const check = { record, output: new HarnessOutput(), harness: null, canceled: false }
    now.running = check
    try {
      await start(check)
      return { jobId: record.id }
    } catch (error) {
      now.running = null
      throw error
    }
  })
}

/** True when the id was that of the running check, which is then being stopped. */
export function cancelCompatibilityCheck(id: string): boolean {
  const { running } = state()
  if (running?.record.id !== id) return false
  if (!running.canceled) {
    running.canceled = true
    running.harness?.stop(TERMINATE_AND_KILL)
  }
  return true
}

async function start(check: Check): Promise<void> {
  const { record } = check
  const root = dirname(paths.rLibraryDir())
  const program = join(root, 'tools', HARNESS_FILE)
  if (!existsSync(program)) throw new Refusal('harness-indisponivel', t('erro.pacotes.harness_indisponivel'))
  const env = await environment(program, record.id)
  try {
    mkdirSync(record.jobDir, { recursive: true })
    mkdirSync(jobTempDir(record.id), { recursive: true, mode: 0o700 })
  } catch (error) {
    const sentence = t('erro.pacotes.pasta_execucao_falhou', { detalhe: diskReason(error) })
    throw new Refusal('pasta-indisponivel', sentence)
  }
  saveJob(record)
  emitirEstado(record)
  tell(t('pacotes.compatibilidade.iniciando'))
  try {
    check.harness = startChild(process.execPath, [program], {
      cwd: root,
      env,
      onStdoutLine: (line) => take(check, line),
      onStderrLine: (text) => text.trim() && emitirEvento({ jobId: record.id, type: 'stderr', text }),
    })
  } catch (error) {
    const sentence = t('erro.pacotes.harness_inicio_falhou', { detalhe: messageOf(error) })
    finish(check, { state: 'failed', error: sentence })
    throw new Refusal('harness-falhou', sentence)
  }
  log.info(`[pacotes] Verificação de compatibilidade ${record.id} iniciada (${program}).`)
  void follow(check, check.harness)
}

/** What a job finds there, and the R in use before every other. */
async function environment(program: string, id: string): Promise<NodeJS.ProcessEnv> {
  const { available, rscriptPath, error } = await detectR()
  if (!available || !rscriptPath) {
    const detalhe = error ?? t('erro.pacotes.r_nao_encontrado')
    throw new Refusal('r-indisponivel', t('erro.pacotes.compatibilidade_sem_r', { detalhe }))
  }
  const python = await pythonForR()
  const { ambiente } = scriptCommand({
    rscript: rscriptPath,
    script: program,
    ambiente: { TMPDIR: jobTempDir(id), ...(python && { TV_PYTHON: python }) },
  })
  const searchPath = Object.keys(ambiente).find((name) => name.toUpperCase() === 'PATH') ?? 'PATH'
  return { ...ambiente, [searchPath]: comBinDoR(ambiente[searchPath] ?? '', rscriptPath) }
}

function comBinDoR(searchPath: string, rscript: string): string {
  const folder = dirname(rscript)
  if (folder === '.') return searchPath
  return [folder, ...searchPath.split(delimiter).filter((other) => other && other !== folder)].join(delimiter)
}

async function follow(check: Check, harness: Child): Promise<void> {
  const { record } = check
  const timer = setTimeout(() => {
    log.warn('[pacotes] Verificação de compatibilidade excedeu o tempo limite; encerrando.')
    harness.stop(TERMINATE_AND_KILL)
  }, COMPAT_TIMEOUT_MS)
  timer.unref()
  // Whoever quits the application leaves nothing of the cards' trials behind.
  const clearAtExit = () => {
    harness.send('forcar')
    rmSync(jobTempDir(record.id), { recursive: true, force: true, maxRetries: 5 })
  }
  process.once('exit', clearAtExit)
  const end = await harness.end
  clearTimeout(timer)
  await clearJobTempDir(record.id)
  process.off('exit', clearAtExit)
  if (check.canceled) {
    finish(check, { state: 'canceled', error: t('erro.execucao_r.cancelada_pelo_pesquisador') })
    return
  }
  const report = await compatibilityReport(check.output, record.startedAt)
  const artifacts = artifactsOf(report, gravarRelatorio(report))
  for (const artifact of artifacts) emitirEvento({ jobId: record.id, type: 'artifact', artifact })
  const problem = problemOf(check.output, end)
  const summary = problem ?? summaryOf(report)
  finish(check, {
    state: problem || report.failed.length ? 'failed' : 'succeeded',
    ...((problem || report.failed.length) && { error: summary }),
    ...(end.code !== null && { exitCode: end.code }),
    artifacts,
    progress: 100,
    progressMessage: summary,
  })
}

function take({ record, output }: Check, line: string): void {
  if (!line) return
  emitirEvento({ jobId: record.id, type: 'stdout', text: line })
  const result = output.take(line)
  if (!result) return
  const n = output.results.size
  const progress = output.announced ? Math.min(99, Math.round((100 * n) / output.announced)) : 0
  const message = output.announced
    ? t('pacotes.compatibilidade.verificados_de', { n, m: output.announced })
    : t('pacotes.compatibilidade.verificados', { n })
  Object.assign(record, { progress, progressMessage: message })
  updateJob(record.id, { progress, progressMessage: message })
  emitirEvento({ jobId: record.id, type: 'progress', progress, message })
  tell(`${message} — ${result.scriptId}`)
}

/** Why the check itself, and not a card, has failed. */
function problemOf({ results, total }: HarnessOutput, { code, error }: ChildEnd): string | null {
  if (error) return t('erro.pacotes.harness_nao_executado', { detalhe: error.message })
  if (results.size === 0) {
    return code === null
      ? t('erro.pacotes.harness_sem_resultados_sem_codigo')
      : t('erro.pacotes.harness_sem_resultados', { codigo: code })
  }
  return results.size < total ? t('erro.pacotes.harness_incompleto', { n: results.size, total }) : null
}

function summaryOf({ passed, total, failed, skipped }: CompatibilityReport): string {
  const values = { aprovados: passed, total, falhas: failed.length, pulados: skipped.length }
  return t('erro.pacotes.resumo_compatibilidade', values)
}

function artifactsOf(
  { total, passed, failed, skipped }: CompatibilityReport,
  path: string | null,
): Artifact[] {
  return [
    { type: 'metric', title: t('pacotes.metrica.verificados'), value: total },
    { type: 'metric', title: t('pacotes.metrica.aprovados'), value: passed },
    { type: 'metric', title: t('pacotes.metrica.com_falha'), value: failed.length },
    { type: 'metric', title: t('pacotes.metrica.pulados'), value: skipped.length },
    ...(path
      ? [
          {
            type: 'file' as const,
            title: t('pacotes.relatorio.titulo'),
            description: t('pacotes.relatorio.descricao'),
            format: 'json',
            path,
          },
        ]
      : []),
  ]
}

function finish({ record }: Check, ending: Partial<JobRecord> & Pick<JobRecord, 'state'>): void {
  const finished = new Date()
  const patch = {
    ...ending,
    finishedAt: finished.toISOString(),
    durationMs: Math.max(0, finished.getTime() - Date.parse(record.startedAt)),
  }
  const final = updateJob(record.id, patch) ?? { ...record, ...patch }
  // Whoever hears of the end may start the next check at once.
  state().running = null
  emitirEstado(final)
  const message = final.error ?? final.progressMessage ?? ''
  tell(message, true)
  log.info('[pacotes] Verificação de compatibilidade concluída —', message)
}

function tell(message: string, done = false): void {
  emit('packageProgress', { ecosystem: 'r', message, ...(done && { done }) })
}
