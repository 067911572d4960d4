import type { TextKey } from '../../../shared/i18n'
import { SETUP_STEPS, type SetupState, type SetupStep, type SetupStepId } from '../../../shared/runtimes'
import { createStore, emit, log, perHost } from '../../app'

/** How the steps stand, and whether a person has seen them. Every change is published whole. */

interface SetupSeen {
  visto: boolean
  concluidoEm: string | null
}

export type StepNews = Pick<SetupStep, 'state' | 'detalhe' | 'erro' | 'byHand'> &
  Partial<Pick<SetupStep, 'progresso' | 'automatica'>>

/** What one step does; the sentences between may be told with `definir`. */
export interface StepWork {
  /** Said while it looks. */
  looking: TextKey
  /** What it has to wait for. */
  after?: { step: SetupStepId; sentence: TextKey }
  /** Looks whether there is anything to do. Changes nothing. */
  check(): Promise<StepNews>
  /** A refusal ends the step with its sentence. Once the signal is aborted, any error counts as cancelled. */
  install(signal: AbortSignal): Promise<StepNews>
}

const MANDATORY: Record<SetupStepId, boolean> = {
  r: true,
  'pacotes-r': true,
  python: false,
  'pacotes-python': false,
}

const store = createStore<SetupSeen>('setup.json', { visto: false, concluidoEm: null })

const state = perHost(() => ({
  steps: SETUP_STEPS.map(
    (id): SetupStep => ({
      id,
      state: 'pendente',
      progresso: 0,
      automatica: true,
      obrigatoria: MANDATORY[id],
    }),
  ),
  /** Stops the run that is in progress. */
  run: null as AbortController | null,
  /** Also when it could not be written. */
  seen: false,
}))

/** Progress and `automatica` stay as they are unless they are given; sentences don't. */
export function definir(id: SetupStepId, { progresso, automatica, ...news }: StepNews): void {
  const { steps } = state()
  const i = SETUP_STEPS.indexOf(id)
  const before = steps[i]!
  steps[i] = {
    id,
    obrigatoria: before.obrigatoria,
    automatica: automatica ?? before.automatica,
    progresso: Math.round(progresso ?? before.progresso),
    ...news,
  }
  publish()
}

export function stepState(id: SetupStepId): SetupStep['state'] {
  return state().steps[SETUP_STEPS.indexOf(id)]!.state
}

export function currentRun(): AbortController | null {
  return state().run
}

export function setRun(run: AbortController | null): void {
  state().run = run
  publish()
}

export function publish(): void {
  emit('setupProgress', montarEstado())
}

export function montarEstado(): SetupState {
  const { steps, run } = state()
  // A skipped step got nowhere, however far it had come.
  const far = steps.map(({ state, progresso }) => (state === 'pulado' ? 0 : progresso))
  return {
    ativo: run !== null,
    passos: steps.map((step) => ({ ...step })),
    progresso: Math.round(far.reduce((sum, progress) => sum + progress, 0) / steps.length),
    pronto: steps.every(({ obrigatoria, state }) => !obrigatoria || state === 'ok'),
    primeiraExecucao: primeiraExecucao(),
    plataforma: ['win32', 'darwin', 'linux'].includes(process.platform) ? process.platform : 'outro',
  }
}

export function primeiraExecucao(): boolean {
  return !state().seen && store.get().visto !== true
}

export function marcarPreparoVisto(): void {
  state().seen = true
  const error = store.trySet({ visto: true, concluidoEm: new Date().toISOString() })
  if (error) {
    log.error(
      '[preparo] O estado do preparo não pôde ser gravado; a tela não voltará nesta sessão, mas voltará na próxima abertura:',
      error.message,
    )
  } else log.info('[preparo] Preparo marcado como visto.')
  publish()
}
