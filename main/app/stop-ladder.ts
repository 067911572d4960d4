export type StopStepName = 'interromper' | 'encerrar' | 'forcar'

export interface StopStep {
  degrau: StopStepName
  /** How long the target has before the next step. */
  esperaMs: number
}

export const ESPERA_APOS_INTERRUPCAO_MS = 4_000
export const ESPERA_ATE_FORCAR_MS = 5_000

/** For programs that would take an interruption for an answer. */
export const TERMINATE_AND_KILL: StopStep[] = [
  { degrau: 'encerrar', esperaMs: ESPERA_ATE_FORCAR_MS },
  { degrau: 'forcar', esperaMs: 0 },
]

/** From a polite request to a kill. On Windows no interruption reaches a program without a console. */
export function degrausDeParada(platform: NodeJS.Platform = process.platform): StopStep[] {
  if (platform === 'win32') return TERMINATE_AND_KILL
  return [{ degrau: 'interromper', esperaMs: ESPERA_APOS_INTERRUPCAO_MS }, ...TERMINATE_AND_KILL]
}

export interface LadderOptions {
  steps: StopStep[]
  terminou: () => boolean
  aplicar: (step: StopStep, index: number) => void
}

/** Climbs until the target has ended. The timers never keep the process alive. */
export function executarEscadaDeParada(options: LadderOptions, index = 0): void {
  const step = options.steps[index]
  if (!step || options.terminou()) return
  options.aplicar(step, index)
  if (index + 1 < options.steps.length) {
    setTimeout(() => executarEscadaDeParada(options, index + 1), step.esperaMs).unref()
  }
}
