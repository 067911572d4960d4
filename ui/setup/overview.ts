import {
  type Ecosystem,
  SETUP_STEPS,
  type SetupState,
  type SetupStep,
  type SetupStepId,
} from '../../shared/runtimes'

/** What the screen reads out of the set-up's state and the steps that the person has put off in it. */
export interface Overview {
  passos: SetupStep[]
  prontas: number
  /** The step that is being checked or installed. */
  corrente: SetupStep | undefined
  /** There is something to install that wasn't put off. */
  pendentes: boolean
  /** What the install button asks for. */
  aFazer: SetupStepId[]
  /** Nothing is left to do here. */
  concluido: boolean
}

export function overviewOf(estado: SetupState | null, adiados: SetupStepId[]): Overview {
  const inOrder = (a: SetupStep, b: SetupStep) => SETUP_STEPS.indexOf(a.id) - SETUP_STEPS.indexOf(b.id)
  const passos = [...(estado?.passos ?? [])].sort(inOrder)
  const wanted = passos.filter(({ id }) => !adiados.includes(id))
  // A cancelled run leaves all steps skipped, and nothing ready. Without any step there was no answer.
  const isThrough = passos.length === 0 || passos.every(({ state }) => state === 'ok' || state === 'pulado')
  return {
    passos,
    prontas: passos.filter(({ state }) => state === 'ok').length,
    corrente: passos.find(isWorking),
    pendentes: wanted.some(({ state }) => state === 'pendente' || state === 'erro' || state === 'pulado'),
    aFazer: wanted.map(({ id }) => id),
    concluido: estado !== null && !estado.ativo && isThrough && (estado.pronto || passos.length === 0),
  }
}

export function isWorking({ state }: SetupStep): boolean {
  return state === 'conferindo' || state === 'instalando'
}

const RUNTIME: Record<SetupStepId, Ecosystem> = {
  r: 'r',
  'pacotes-r': 'r',
  python: 'python',
  'pacotes-python': 'python',
}

/**
 * Of R and of Python the first step that isn't ready: without it the next one doesn't matter. All of R and Python
 * while nothing is known.
 */
export function missingOf(passos: SetupStep[]): SetupStepId[] {
  const isReady = (id: SetupStepId) => passos.some((passo) => passo.id === id && passo.state === 'ok')
  const missing = SETUP_STEPS.filter((id) => !isReady(id))
  return missing.filter((id, at) => missing.findIndex((other) => RUNTIME[other] === RUNTIME[id]) === at)
}

/** Where the back end writes its log. */
export function pastaDoRegistro(userDataPath: string): string {
  return `${userDataPath}${userDataPath.includes('\\') ? '\\' : '/'}logs`
}
