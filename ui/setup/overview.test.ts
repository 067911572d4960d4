/*
 * Checks what overviewOf and missingOf make of a set-up's state. Each row of the table gives step
 * states in the order of SETUP_STEPS and the steps put off, and stateOf builds a full state from
 * them. A separate test covers a run under way.
 */
import { expect, test } from 'vitest'
import { SETUP_STEPS, type SetupState, type SetupStepId, type SetupStepState } from '../../shared/runtimes'
import { missingOf, overviewOf } from './overview'

const O = 'ok'
const X = 'pulado'
const E = 'erro'
const P = 'pendente'

function stateOf(states: SetupStepState[], ativo = false): SetupState {
  // States are matched to steps by position: [O, O, E, X] fails 'python' and skips
  // 'pacotes-python'.
  const passos = SETUP_STEPS.slice(0, states.length).map((id, i) => ({
    id,
    state: states[i]!,
    progresso: 0,
    automatica: true,
    obrigatoria: i < 2,
  }))
  // The length is checked because every() is true of an empty array, which would make a state
  // without steps ready.
  const pronto = states.length > 0 && states.slice(0, 2).every((state) => state === O)
  return { ativo, passos, progresso: 0, pronto, primeiraExecucao: true, plataforma: 'linux' }
}

/**
 * Putting off clears pendentes but doesn't make concluido true. With [O, P, O, E] and both unready
 * steps put off, the two that remain are ok, yet concluido looks at all four.
 */
const cases: {
  name: string
  states: SetupStepState[]
  adiados?: SetupStepId[]
  concluido: boolean
  pendentes: boolean
  missing: SetupStepId[]
}[] = [
  { name: 'all is ready', states: [O, O, O, O], concluido: true, pendentes: false, missing: [] },
  {
    name: 'R was cancelled',
    states: [X, X, X, X],
    concluido: false,
    pendentes: true,
    missing: ['r', 'python'],
  },
  {
    name: 'only Python was cancelled',
    states: [O, O, X, X],
    concluido: true,
    pendentes: true,
    missing: ['python'],
  },
  { name: 'Python failed', states: [O, O, E, X], concluido: false, pendentes: true, missing: ['python'] },
  {
    name: 'what failed was put off',
    states: [O, P, O, E],
    adiados: ['pacotes-python', 'pacotes-r'],
    concluido: false,
    pendentes: false,
    missing: ['pacotes-r', 'pacotes-python'],
  },
  { name: 'nothing could be read', states: [], concluido: true, pendentes: false, missing: ['r', 'python'] },
]

// What is left of the row is concluido and pendentes; toMatchObject ignores the overview's other
// fields. aFazer must hold nothing that was put off.
test.each(cases)('$name', ({ name: _, states, adiados = [], missing, ...expected }) => {
  const { passos, aFazer, ...overview } = overviewOf(stateOf(states), adiados)
  expect(overview).toMatchObject(expected)
  expect(missingOf(passos)).toEqual(missing)
  expect(aFazer.filter((id) => adiados.includes(id))).toEqual([])
})

// These are the states of the first row, which is through; only ativo differs.
test('nothing is through while a run goes on', () => {
  expect(overviewOf(stateOf([O, O, O, O], true), []).concluido).toBe(false)
})
