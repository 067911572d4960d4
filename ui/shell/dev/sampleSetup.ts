/*
 * Plays a set-up frozen at one stage, which the page's address picks. A stage holds only partial
 * steps, which are filled out into a whole state with its totals. That state is kept in a closure,
 * emitted when asked for, and swapped for another stage when the set-up is run or cancelled. No
 * timer moves it on, so progress stays where the stage puts it.
 */
import { success } from '../../../shared/result'
import { SETUP_STEPS, type SetupState, type SetupStep } from '../../../shared/runtimes'
import type { Answers, Emit } from './sampleData'

/**
 * Mapping over a tuple gives a tuple of the same length, so a stage with a step too few or too
 * many fails the type check.
 */
type ForEach<Ids extends readonly string[], Each> = { [Place in keyof Ids]: Each }
type Steps = ForEach<typeof SETUP_STEPS, Partial<SetupStep>>

const R: Partial<SetupStep> = { state: 'ok', detalhe: 'R 4.4.1, em /usr/bin/Rscript' }
const R_PACKAGES: Partial<SetupStep> = { state: 'ok', detalhe: '31 pacotes instalados.' }
const PYTHON: Partial<SetupStep> = {
  state: 'ok',
  detalhe: 'Python 3.12.4, em um ambiente só do aplicativo',
}
const PYTHON_PACKAGES: Partial<SetupStep> = { state: 'ok', detalhe: '4 pacotes instalados' }
const NO_RIGHTS: Partial<SetupStep> = {
  state: 'erro',
  erro: 'O sistema não recebeu a permissão de um administrador. Quem administra o computador pode rodar este comando em um terminal. Se o R já estiver neste computador, indique-o em Configurações, R.',
  byHand: 'sudo apt-get install -y r-base',
}
const WAITS_FOR_R: Partial<SetupStep> = { state: 'pulado', detalhe: 'Espera pelo R.' }
const CANCELLED: Partial<SetupStep> = {
  state: 'pulado',
  detalhe: 'Não começou, porque a instalação foi interrompida.',
}

/** By the names that the page's address may ask for, like `?setup=checking`. */
const STAGES = {
  missing: [{ detalhe: 'O R ainda não está neste computador.' }, {}, {}, {}],
  checking: [{ state: 'conferindo', progresso: 20, detalhe: 'Procurando o R…' }, {}, {}, {}],
  installing: [
    R,
    {
      state: 'instalando',
      progresso: 45,
      detalhe:
        'Instalando oro.nifti, parte 14 de 31. No Linux cada pacote é compilado aqui: ao todo pode levar mais de uma hora.',
    },
    {},
    {},
  ],
  optional: [R, R_PACKAGES, { state: 'instalando', progresso: 30, detalhe: 'Criando o ambiente' }, {}],
  cancelled: [R, { state: 'pulado', detalhe: 'Interrompida a seu pedido.' }, CANCELLED, CANCELLED],
  'no-rights': [NO_RIGHTS, WAITS_FOR_R, PYTHON, PYTHON_PACKAGES],
  /** As a later start finds it; the first one would try at once. */
  manual: [
    { automatica: false, detalhe: NO_RIGHTS.erro, byHand: NO_RIGHTS.byHand },
    { detalhe: 'Espera pelo R.' },
    {},
    {},
  ],
  partial: [
    R,
    R_PACKAGES,
    { state: 'erro', erro: 'Nenhum Python 3.12 ou mais novo foi encontrado. Instale um e tente de novo.' },
    { state: 'pulado', detalhe: 'Espera pelo Python.' },
  ],
  done: [R, R_PACKAGES, PYTHON, PYTHON_PACKAGES],
} satisfies Record<string, Steps>

/**
 * A set-up that stands still. Without a stage it begins by itself, as on a bare computer. `seen` makes it a later
 * start, `silent` never answers, and `broken` answers without steps.
 */
export function sampleSetup(options: URLSearchParams, emit: Emit): Answers {
  const wanted = options.get('setup')
  // Names that are no stage, `broken` and `silent` among them, start from `missing`.
  let state = stateOf(isStage(wanted) ? STAGES[wanted] : STAGES.missing)
  // `?setup=done` counts as a first run; `?setup=done&seen` doesn't, nor does an address without
  // `setup`.
  state.primeiraExecucao = options.has('setup') && !options.has('seen')
  if (wanted === 'broken') state = { ...state, passos: [], progresso: 0, pronto: false }
  const become = (steps: Steps) => {
    // `stateOf` sets `primeiraExecucao` to false, so the present value is carried over; else
    // running or cancelling would end the first run.
    state = { ...stateOf(steps), primeiraExecucao: state.primeiraExecucao }
    emit('setupProgress', state)
  }
  let told = false
  return {
    setupState: () => {
      // With `silent` only the first call emits; otherwise each call does.
      if (!told || wanted !== 'silent') emit('setupProgress', state)
      told = true
      const isUnanswered = wanted === 'silent' || wanted === 'checking'
      // This promise never settles, so for `silent` and `checking` the caller can learn the state
      // from the event alone.
      return isUnanswered ? new Promise<SetupState>(() => {}) : state
    },
    setupRun: () => {
      become(STAGES.installing)
      return success(null)
    },
    setupCancel: () => {
      become(STAGES.cancelled)
      return null
    },
    setupConcluir: () => {
      state = { ...state, primeiraExecucao: false }
      emit('setupProgress', state)
      return null
    },
  }
}

function isStage(name: string | null): name is keyof typeof STAGES {
  // `Object.hasOwn` leaves out inherited names: `toString` would pass an `in` test and give a
  // function in place of steps.
  return name !== null && Object.hasOwn(STAGES, name)
}

function stateOf(steps: Steps): SetupState {
  const passos = SETUP_STEPS.map((id, i): SetupStep => {
    const step = steps[i]!
    const progresso = step.state === 'ok' ? 100 : 0
    // The step is spread last, so what a stage gives beats the defaults, as `automatica: false`
    // does in `manual`.
    return { id, state: 'pendente', progresso, automatica: true, obrigatoria: i < 2, ...step }
  })
  // For `installing` the steps count 100, 45, 0 and 0, so the whole is 145 / 4 = 36.25, rounded to
  // 36. `partial` comes to 50 and is still `pronto`, as only the first two steps are required and
  // both are ok.
  return {
    ativo: passos.some(({ state }) => state === 'instalando'),
    passos,
    progresso: Math.round(passos.reduce((sum, { progresso }) => sum + progresso, 0) / passos.length),
    pronto: passos.every(({ obrigatoria, state }) => !obrigatoria || state === 'ok'),
    primeiraExecucao: false,
    plataforma: 'linux',
  }
}
