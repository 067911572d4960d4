import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { AUXILIARES } from '../../shared/playground'
import { type IpcResult, messageOf, success } from '../../shared/result'
import type { RSessionState } from '../../shared/session'
import { type ChildEnd, envelope, log, paths, perHost, Refusal, t } from '../app'
import { detectR, scriptCommand, toRLiteral } from '../r'
import { pythonForR } from '../runtimes'
import { clearOldPlots, plotsFolder } from './plots'
import { RProcess } from './r-process'
import { changeState, changeToNoProcess, getSessionState, note } from './state'

const TEMPO_HANDSHAKE_MS = 90_000
const ESPERA_REINICIO_MS = 900
const MAX_REINICIOS = 3
const VIDA_SAUDAVEL_MS = 60_000

interface Lifecycle {
  live: RProcess | null
  /** The start in flight, which all who want one share. */
  starting: Promise<IpcResult<RSessionState>> | null
  stopping: Promise<void> | null
  /** Grows with each stop: a start that began before one ends as a stop. */
  stops: number
  /** Automatic restarts in a row. */
  restarts: number
  restart?: NodeJS.Timeout
  /** The application is quitting. */
  closed: boolean
}

const lifecycle = perHost(
  (): Lifecycle => ({ live: null, starting: null, stopping: null, stops: 0, restarts: 0, closed: false }),
)

/** The process that takes requests, when there is one; a start in flight is waited for. */
export async function readyProcess(): Promise<IpcResult<RProcess>> {
  const now = lifecycle()
  if (now.starting || !now.live) {
    const started = await (now.starting ?? startSession())
    if (!started.ok) return started
  }
  return envelope(() => {
    if (now.live) return now.live
    throw new Refusal('ENOSESSION', t('erro.sessao_r.indisponivel'))
  })
}

export async function startSession(): Promise<IpcResult<RSessionState>> {
  const now = lifecycle()
  const state = getSessionState()
  if (now.live && (state.status === 'pronta' || state.status === 'ocupada')) return success(state)
  now.restarts = 0
  return begin()
}

export async function interruptSession(): Promise<void> {
  lifecycle().live?.interrupt()
}

/** Resolves when the session has stopped; never rejects. */
export function stopSession(): Promise<void> {
  const now = lifecycle()
  clearTimeout(now.restart)
  now.stops++
  now.starting = null
  now.stopping ??= stop(now).finally(() => {
    now.stopping = null
  })
  return now.stopping
}

/** For good: the application is quitting. */
export function closeSession(): Promise<void> {
  lifecycle().closed = true
  return stopSession()
}

async function stop(now: Lifecycle): Promise<void> {
  const { live } = now
  now.live = null
  if (live) {
    await live.stop()
    log.info('[sessão R] Sessão encerrada.')
  }
  now.restarts = 0
  changeToNoProcess('parada', live ? undefined : getSessionState().error)
}

function begin(): Promise<IpcResult<RSessionState>> {
  const now = lifecycle()
  clearTimeout(now.restart)
  if (!now.starting) {
    const start = launch(now)
    now.starting = start
    void start.then(() => {
      if (now.starting === start) now.starting = null
    })
  }
  return now.starting
}

async function launch(now: Lifecycle): Promise<IpcResult<RSessionState>> {
  const { stops } = now
  const stillWanted = () => {
    if (now.stops !== stops) throw new Refusal('ESTOPPED', t('erro.sessao_r.encerrada'))
  }
  await now.stopping
  return envelope(async () => {
    stillWanted()
    if (now.closed) throw new Refusal('ENOSESSION', t('erro.sessao_r.indisponivel'))
    changeState({ status: 'iniciando', error: undefined })
    try {
      const id = randomUUID()
      const command = await prepare(id)
      stillWanted()
      await bringUp(now, command, id)
    } catch (error) {
      stillWanted()
      changeToNoProcess('erro', messageOf(error))
      throw error
    }
    return getSessionState()
  })
}

async function prepare(id: string) {
  const r = await detectR()
  if (!r.available || !r.rscriptPath) {
    throw new Refusal('ENORUNTIME', r.error ?? t('erro.sessao_r.r_nao_encontrado'))
  }
  const script = join(libDir(), 'sessao.R')
  if (!existsSync(script)) {
    throw new Refusal('ENOSUPERVISOR', t('erro.sessao_r.supervisor_ausente', { caminho: script }))
  }
  const folder = plotsFolder(id)
  try {
    await mkdir(folder, { recursive: true })
  } catch (error) {
    throw new Refusal('EPLOTDIR', t('erro.sessao_r.pasta_graficos_falhou', { detalhe: messageOf(error) }))
  }
  void clearOldPlots(id)
  const python = await pythonForR()
  return scriptCommand({
    rscript: r.rscriptPath,
    script,
    ambiente: { TVS_PLOT_DIR: folder, R_DEFAULT_DEVICE: 'png', ...(python && { TV_PYTHON: python }) },
  })
}

async function bringUp(now: Lifecycle, command: ReturnType<typeof scriptCommand>, id: string): Promise<void> {
  const live = spawn(command, id)
  now.live = live
  void live.end.then((end) => ended(now, live, end))
  try {
    const rVersion = await inTime(live, live.ready)
    const startedAt = new Date().toISOString()
    changeState({ status: 'ocupada', id, startedAt, rVersion, objects: [], memoryBytes: null })
    const prepared = await inTime(live, live.eval(preparation(), 2 * TEMPO_HANDSHAKE_MS))
    if (!prepared.ok) throw new Refusal('EBOOTSTRAP', prepared.error ?? t('erro.sessao_r.preparo_falhou'))
    await live.baseline()
    changeState({ status: 'pronta', objects: [] })
    log.info(`[sessão R] Sessão ${id} pronta (R ${rVersion ?? '?'}).`)
  } catch (error) {
    if (now.live === live) now.live = null
    live.kill()
    throw error
  }
}

function spawn(command: ReturnType<typeof scriptCommand>, id: string): RProcess {
  try {
    return new RProcess(command, id, plotsFolder(id))
  } catch (error) {
    throw new Refusal('ESPAWN', t('erro.sessao_r.inicio_falhou', { detalhe: messageOf(error) }))
  }
}

/** What a starting R answers, unless it ends or stays silent. */
async function inTime<T>(live: RProcess, answer: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    const silent = new Refusal('EHANDSHAKE', t('erro.sessao_r.handshake_sem_resposta'))
    timer = setTimeout(() => reject(silent), TEMPO_HANDSHAKE_MS)
  })
  const gone = live.end.then(({ code, signal, error }) => {
    if (error) throw new Refusal('ESPAWN', t('erro.sessao_r.execucao_falhou', { detalhe: error.message }))
    if (signal) throw new Refusal('EEXIT', t('erro.sessao_r.saida_na_partida_sinal', { sinal: signal }))
    throw new Refusal('EEXIT', t('erro.sessao_r.saida_na_partida', { codigo: code ?? '?' }))
  })
  try {
    return await Promise.race([answer, late, gone])
  } finally {
    clearTimeout(timer)
  }
}

/** The first code of every session. */
function preparation(): string {
  const library = toRLiteral(libDir())
  const help = AUXILIARES.map(({ nome, assinatura }) => [assinatura, t(`playground.auxiliar.${nome}`)])
  return `
.libPaths(c(${toRLiteral(paths.rUserLibDir())}, .libPaths()))
options(stringsAsFactors = FALSE, width = 110, warn = 1, max.print = 20000)
options(trevalion.ajuda = list(
  funcoes = ${toRLiteral(Object.fromEntries(help))}, nota = ${toRLiteral(t('playground.ajuda.graficos'))}
))
for (file in c("trevalion.R", "playground.R")) source(file.path(${library}, file), local = TRUE, encoding = "UTF-8")
rm(file)
invisible()`
}

function libDir(): string {
  return join(paths.rLibraryDir(), 'lib')
}

/** R has ended without being told to: the person learns why, and a new session begins. */
function ended(now: Lifecycle, live: RProcess, { code, signal }: ChildEnd): void {
  if (now.live !== live) return
  now.live = null
  const why = reasonOf(live, code, signal)
  log.warn('[sessão R]', why)
  note(why)
  live.fail(why)
  changeToNoProcess('parada', why)
  if (Date.now() - live.startedAt > VIDA_SAUDAVEL_MS) now.restarts = 0
  if (now.restarts >= MAX_REINICIOS) {
    const givenUp = t('erro.sessao_r.quedas_repetidas')
    log.error('[sessão R]', givenUp)
    note(givenUp)
    changeToNoProcess('erro', givenUp)
    return
  }
  now.restarts++
  note(t('sessao_r.aviso.reiniciando', { tentativa: now.restarts, total: MAX_REINICIOS }))
  now.restart = setTimeout(async () => {
    const started = await begin()
    if (!started.ok) log.error('[sessão R] Falha ao reiniciar:', started.error)
  }, ESPERA_REINICIO_MS).unref()
}

function reasonOf(live: RProcess, code: number | null, signal: string | null): string {
  if (process.platform === 'win32' && live.wasInterrupted) {
    return t('erro.sessao_r.encerrada_para_interromper')
  }
  if (live.wasKilled) return t('erro.sessao_r.encerrada_pelo_aplicativo')
  return signal
    ? t('erro.sessao_r.fim_inesperado_sinal', { sinal: signal })
    : t('erro.sessao_r.fim_inesperado', { codigo: code ?? '?' })
}
