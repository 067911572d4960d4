import { setTimeout as delay } from 'node:timers/promises'
import { failure, type IpcResult, messageOf, success } from '../../../shared/result'
import { SETUP_STEPS, type SetupState, type SetupStepId } from '../../../shared/runtimes'
import { log, perHost, Refusal, t } from '../../app'
import { pythonPackagesStep, pythonStep } from './python-steps'
import { rPackagesStep } from './r-packages-step'
import { rStep } from './r-step'
import {
  currentRun,
  definir,
  montarEstado,
  publish,
  type StepNews,
  type StepWork,
  setRun,
  stepState,
} from './state'

const WORK: Record<SetupStepId, StepWork> = {
  r: rStep,
  'pacotes-r': rPackagesStep,
  python: pythonStep,
  'pacotes-python': pythonPackagesStep,
}

/** The window starts meanwhile; the check costs a run of R and one of Python. The setup's screen doesn't wait: it asks too. */
const START_MS = 5_000

const state = perHost(() => ({
  /** The check that is under way; all who ask meanwhile share it. */
  checking: null as Promise<void> | null,
  /** Ends the wait before it. */
  hurry: new AbortController(),
  asked: false,
}))

export async function estadoDoPreparo(): Promise<SetupState> {
  // At once: the window waits to learn whether this is the first start.
  publish()
  if (!currentRun()) await check()
  return montarEstado()
}

/** Starts a run in the background; without a list, of every step that isn't ready. */
export async function executarPreparo(wanted?: SetupStepId[]): Promise<IpcResult> {
  if (currentRun()) return failure('ocupado', t('preparo.ja_em_andamento'))
  const chosen = wanted?.length ? SETUP_STEPS.filter((id) => wanted.includes(id)) : null
  const run = new AbortController()
  log.info(`[preparo] Iniciando as etapas: ${(chosen ?? SETUP_STEPS).join(', ')}.`)
  setRun(run)
  void runSteps(chosen, run.signal).finally(() => {
    setRun(null)
    log.info('[preparo] Execução encerrada.')
  })
  return success(null)
}

export function cancelarPreparo(): void {
  const run = currentRun()
  if (!run || run.signal.aborted) return
  log.info('[preparo] Cancelamento pedido pelo pesquisador.')
  run.abort()
  publish()
}

function check(): Promise<void> {
  const now = state()
  if (now.asked) now.hurry.abort()
  now.asked = true
  now.checking ??= checkSteps(now.hurry.signal).finally(() => {
    now.checking = null
  })
  return now.checking
}

async function checkSteps(hurry: AbortSignal): Promise<void> {
  await delay(START_MS, undefined, { signal: hurry, ref: false }).catch(() => {})
  for (const id of SETUP_STEPS) if (!waits(id, 'pendente')) await checkStep(id)
}

async function checkStep(id: SetupStepId): Promise<void> {
  const { looking, check } = WORK[id]
  definir(id, { state: 'conferindo', progresso: 20, detalhe: t(looking) })
  const news = await check().catch((error): StepNews => ({ state: 'erro', erro: reasonOf(id, error) }))
  definir(id, { progresso: news.state === 'ok' ? 100 : 0, automatica: true, ...news })
}

async function runSteps(chosen: SetupStepId[] | null, signal: AbortSignal): Promise<void> {
  // It would turn back a step that has ended meanwhile.
  if (state().checking) await check()
  for (const id of chosen ?? SETUP_STEPS) {
    if (stepState(id) === 'ok' && (!chosen || signal.aborted)) continue
    if (signal.aborted) {
      definir(id, { state: 'pulado', progresso: 0, detalhe: t('preparo.cancelada_antes_de_comecar') })
    } else if (!waits(id, 'pulado')) await runStep(id, signal)
  }
  // What has waited for a step that is ready now says what there is to do.
  for (const { id, detalhe } of montarEstado().passos) {
    const { after } = WORK[id]
    if (after && detalhe === t(after.sentence) && stepState(after.step) === 'ok') await checkStep(id)
  }
}

async function runStep(id: SetupStepId, signal: AbortSignal): Promise<void> {
  const { looking, install } = WORK[id]
  definir(id, { state: 'conferindo', progresso: 3, automatica: true, detalhe: t(looking) })
  try {
    const news = await install(signal)
    if (news.erro) log.error(`[preparo] Etapa "${id}" falhou:`, news.erro)
    definir(id, news.state === 'ok' ? { progresso: 100, ...news } : news)
  } catch (error) {
    if (signal.aborted) definir(id, { state: 'pulado', detalhe: t('preparo.cancelada') })
    else definir(id, { state: 'erro', erro: reasonOf(id, error) })
  }
}

/** Whether the step has to wait for another one, which is then told. */
function waits(id: SetupStepId, as: 'pendente' | 'pulado'): boolean {
  const { after } = WORK[id]
  if (!after || stepState(after.step) === 'ok') return false
  definir(id, { state: as, progresso: 0, automatica: true, detalhe: t(after.sentence) })
  return true
}

function reasonOf(id: SetupStepId, error: unknown): string {
  log.error(`[preparo] Etapa "${id}" falhou:`, messageOf(error))
  return error instanceof Refusal
    ? error.message
    : t('preparo.falha_inesperada', { detalhe: messageOf(error) })
}
