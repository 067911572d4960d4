/*
 * Runs the real store over the real bridge, with only the transport below it replaced. A test puts
 * answers under channel names, calls an action or emits an event, and looks at the state that
 * results. Timers are faked, so toasts run out only when a test moves the clock.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { CHANNELS, EVENTS } from '../../bridge/channels'
import { createBridge } from '../../bridge/lumacrest'
import { connectBridge } from './api'
import { subscribeToMainProcess, useStore } from './store'

const initial = useStore.getState()
let answers: Record<string, unknown>
let emit: (event: keyof typeof EVENTS, payload: unknown) => void

beforeEach(() => {
  vi.useFakeTimers()
  // Replaces the whole state instead of merging, so nothing of the previous test stays; the
  // snapshot holds the actions, too.
  useStore.setState(initial, true)
  const listeners = new Map<string, (payload: unknown) => void>()
  answers = {}
  emit = (event, payload) => listeners.get(EVENTS[event])?.(payload)
  connectBridge(
    createBridge({
      async invoke(channel) {
        // An Error stored as the answer makes the request fail; a channel without an answer gives
        // undefined.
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
  // Vitest calls the function answered here after each test, which ends the subscriptions.
  return subscribeToMainProcess()
})

test('signing in loads what belongs to the account; signing out empties it', async () => {
  answers[CHANNELS.scriptsList] = [{ id: 'card' }]
  answers[CHANNELS.rDetect] = new Error('O R sumiu.')
  emit('authChanged', { state: 'signed-in', session: {} })
  // setAuth does not wait for the loading that it starts, so the pending promises must run before
  // the state is looked at.
  await vi.runAllTimersAsync()
  expect(useStore.getState()).toMatchObject({
    scripts: [{ id: 'card' }],
    rInfo: { available: false, error: 'O R sumiu.' },
  })

  useStore.getState().openDoc({ path: '/a.nii', name: 'a.nii', kind: 'nifti' })
  await useStore.getState().logout()
  await vi.runAllTimersAsync()
  expect(useStore.getState()).toMatchObject({ scripts: [], openDocs: [], activeDocPath: null })
})

test('who signs in while the page starts stays signed in', async () => {
  answers[CHANNELS.authStatus] = { state: 'signed-out' }
  answers[CHANNELS.settingsGet] = { language: 'pt' }
  answers[CHANNELS.appInfo] = { systemLanguage: 'pt' }
  const started = useStore.getState().boot()
  // Arrives while boot still waits for its answers. Boot then finds another auth object than at
  // its start and drops the older "signed-out".
  emit('authChanged', { state: 'signed-in', session: {} })
  await started
  expect(useStore.getState()).toMatchObject({ booted: true, auth: { state: 'signed-in' } })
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
  // Both failures were told at the same faked moment, and an error stays for 9000 ms.
  vi.advanceTimersByTime(9000)
  expect(useStore.getState().toasts).toEqual([])
})

test('closing the active document shows the last of the others', () => {
  const { openDoc, closeDoc } = useStore.getState()
  for (const name of ['a', 'b', 'c']) openDoc({ path: `/${name}`, name, kind: 'text' })
  // The path is open already, so this adds no fourth document and only brings "/a" to the front.
  openDoc({ path: '/a', name: 'outro nome', kind: 'text' })
  closeDoc('/a')
  expect(useStore.getState()).toMatchObject({ activeDocPath: '/c', openDocs: [{ name: 'b' }, { name: 'c' }] })
  // This one is not in front, so "/c" stays active until it is closed itself.
  closeDoc('/b')
  closeDoc('/c')
  expect(useStore.getState().activeDocPath).toBeNull()
})
