import { beforeEach, expect, test, vi } from 'vitest'
import { CHANNELS, EVENTS } from '../../bridge/channels'
import { createBridge } from '../../bridge/lumacrest'
import type { JobEvent, JobRecord } from '../../shared/jobs'
import { connectBridge } from './api'
import { subscribeToMainProcess, useStore } from './store'

const initial = useStore.getState()
let answers: Record<string, unknown>
let emit: (event: keyof typeof EVENTS, payload: unknown) => void

beforeEach(() => {
  vi.useFakeTimers()
  useStore.setState(initial, true)
  const listeners = new Map<string, (payload: unknown) => void>()
  answers = {}
  emit = (event, payload) => listeners.get(EVENTS[event])?.(payload)
  connectBridge(
    createBridge({
      async invoke(channel) {
        const answer = answers[channel]
        if (answer instanceof Error) throw answer
        return answer
      },
      on(channel, listener) {
        listeners.set(channel, listener)
        return () => listeners.delete(channel)
      },
    }),
  )
  return subscribeToMainProcess()
})

const job = (id: string, more: Partial<JobRecord> = {}) =>
  ({ id, state: 'running', progress: 0, artifacts: [], ...more }) as unknown as JobRecord
const line = (n: number): JobEvent => ({ jobId: 'a', type: 'stdout', text: `linha ${n}` })

test('a run that floods the console leaves one drawing per frame and its newest 4000 lines in order', () => {
  const drawings = vi.fn()
  useStore.subscribe(drawings)
  for (let n = 0; n < 9999; n++) emit('jobEvent', line(n))
  expect(drawings).not.toHaveBeenCalled()
  vi.runAllTimers()
  expect(drawings).toHaveBeenCalledTimes(1)

  emit('jobEvent', { jobId: 'a', type: 'log', level: 'warn', text: 'quase' })
  emit('jobEvent', {
    jobId: 'a',
    type: 'state',
    state: 'succeeded',
    record: job('a', { state: 'succeeded' }),
  })
  vi.runAllTimers()
  const lines = useStore.getState().consoleLines.a!
  expect(lines).toHaveLength(4000)
  expect(lines[0]!.text).toBe('linha 6001')
  expect(lines.slice(-2)).toEqual([
    { kind: 'warn', text: 'quase' },
    { kind: 'sys', text: '— execução concluída —' },
  ])
})

test('job events change the run they name, and an unknown run only gets a console', () => {
  const artifact = { type: 'file', title: 'mapa.nii' } as const
  useStore.setState({ jobs: [job('b'), job('a')] })
  emit('jobEvent', { jobId: 'a', type: 'progress', progress: 40, message: 'Lendo' })
  emit('jobEvent', { jobId: 'a', type: 'artifact', artifact })
  emit('jobEvent', { jobId: 'x', type: 'progress', progress: 1 })
  emit('jobEvent', { jobId: 'x', type: 'stderr', text: 'ai' })
  emit('jobEvent', { jobId: 'c', type: 'state', state: 'canceled', record: job('c', { state: 'canceled' }) })
  vi.runAllTimers()
  const { jobs, consoleLines } = useStore.getState()
  expect(jobs.map(({ id }) => id)).toEqual(['c', 'b', 'a'])
  expect(jobs[2]).toMatchObject({ progress: 40, progressMessage: 'Lendo', artifacts: [artifact] })
  expect(consoleLines).toEqual({ x: [{ kind: 'stderr', text: 'ai' }] })
})

test('an answer replaces the events that came before it', async () => {
  const artifact = { type: 'file', title: 'mapa.nii' } as const
  useStore.setState({ jobs: [job('a')] })
  emit('jobEvent', { jobId: 'a', type: 'artifact', artifact })
  answers[CHANNELS.jobList] = [job('a', { artifacts: [artifact] })]
  await useStore.getState().reloadJobs()
  vi.runAllTimers()
  expect(useStore.getState().jobs[0]!.artifacts).toHaveLength(1)
})

test('signing in loads what belongs to the account; signing out empties it', async () => {
  answers[CHANNELS.jobList] = [job('a')]
  answers[CHANNELS.scriptsList] = [{ id: 'card' }]
  answers[CHANNELS.downloadList] = []
  answers[CHANNELS.rDetect] = new Error('O R sumiu.')
  emit('authChanged', { state: 'signed-in', session: {} })
  await vi.runAllTimersAsync()
  expect(useStore.getState()).toMatchObject({ jobs: [{ id: 'a' }], scripts: [{ id: 'card' }] })
  expect(useStore.getState().rInfo).toMatchObject({ available: false, error: 'O R sumiu.' })

  useStore.getState().openDoc({ path: '/a.nii', name: 'a.nii', kind: 'nifti' })
  emit('jobEvent', line(1))
  await useStore.getState().logout()
  await vi.runAllTimersAsync()
  expect(useStore.getState()).toMatchObject({ jobs: [], scripts: [], consoleLines: {}, activeDocPath: null })
})

test('a start that fails ends the loading screen and says why; so does a setting that was not saved', async () => {
  answers[CHANNELS.authStatus] = new Error('Sem resposta.')
  await useStore.getState().boot()
  answers[CHANNELS.settingsUpdate] = new Error('Disco cheio.')
  await useStore.getState().saveSettings({ language: 'en' })
  const { booted, toasts } = useStore.getState()
  expect(booted).toBe(true)
  expect(toasts.map(({ title, message }) => [title, message])).toEqual([
    ['Falha ao iniciar', 'Sem resposta.'],
    ['Não foi possível salvar', 'Disco cheio.'],
  ])
  vi.advanceTimersByTime(9000)
  expect(useStore.getState().toasts).toEqual([])
})

test('closing the active document shows the last of the others', () => {
  const { openDoc, closeDoc } = useStore.getState()
  for (const name of ['a', 'b', 'c']) openDoc({ path: `/${name}`, name, kind: 'text' })
  openDoc({ path: '/a', name: 'outro nome', kind: 'text' })
  closeDoc('/a')
  expect(useStore.getState()).toMatchObject({ activeDocPath: '/c', openDocs: [{ name: 'b' }, { name: 'c' }] })
  closeDoc('/b')
  closeDoc('/c')
  expect(useStore.getState().activeDocPath).toBeNull()
})
