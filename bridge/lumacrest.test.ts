/*
 * Checks the bridge against a transport made of a mocked invoke and a map of listeners, with no
 * back end behind it. Each test gets a fresh bridge, and tests publish events by hand. Together
 * they hold the bridge to its channel tables, to the way it fills in absent arguments, to the
 * three ways a failure reaches a view, and to the rules for listeners.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { CHANNELS, EVENTS } from './channels'
import { createBridge, mensagemDeErro } from './lumacrest'

const invoke = vi.fn<(channel: string, args: unknown[]) => Promise<unknown>>()
/**
 * Listeners by channel, as the bridge registered them through the transport's "on".
 */
const listeners = new Map<string, Set<(payload: unknown) => void>>()
const publish = (channel: string, payload: unknown) => {
  for (const listener of listeners.get(channel) ?? []) listener(payload)
}

const said = vi.spyOn(console, 'error')
let bridge: ReturnType<typeof createBridge>
beforeEach(() => {
  said.mockReset()
  // A success with null data is the default answer; tests that need another one replace it.
  invoke.mockReset().mockResolvedValue({ ok: true, data: null })
  listeners.clear()
  // Must come after the clearing: creating the bridge already registers its listener for routes.
  bridge = createBridge({
    invoke,
    on(channel, listener) {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(listener))
      // Deleting from a set a second time does nothing, so unsubscribing twice is harmless here.
      return () => void all.delete(listener)
    },
  })
})

/** Every function of the object by its name, "r.session.eval" for one. */
function members(group: object, prefix = ''): [string, (...args: unknown[]) => unknown][] {
  return Object.entries(group).flatMap(([name, member]) =>
    typeof member === 'function' ? [[prefix + name, member]] : members(member, `${prefix}${name}.`),
  )
}

test('each request has one member, and each event but one a subscription', async () => {
  // Looks for "on" and a capital at the start of a name's last part: "jobs.onEvent" and
  // "onNavigate" match, "r.session.eval" does not.
  const isSubscription = (name: string) => /(^|\.)on[A-Z]/.test(name)
  // Some members work on an answer that succeeded.
  invoke.mockResolvedValue({ ok: false, error: 'no data', code: 'none' })
  for (const [name, member] of members(bridge)) {
    if (isSubscription(name)) member(() => {})
    else await member()
  }
  const asked = invoke.mock.calls.map(([channel]) => channel)
  // The sorted lists must be equal, so a channel without a member fails, and so does one asked by
  // two members.
  expect(asked.toSorted()).toEqual(Object.values(CHANNELS).toSorted())
  const heard = Object.values(EVENTS).filter((event) => event !== EVENTS.conversionProgress)
  expect([...listeners.keys()].toSorted()).toEqual(heard.toSorted())
})

test('absent arguments are sent as null, others as they are', async () => {
  // Text is not the boolean true, so false is sent. Likewise '10' below is no number and becomes
  // null, while 0 is one and stays.
  await bridge.r.detect('true' as never)
  await bridge.jobs.list('10' as never)
  await bridge.jobs.list(0)
  await bridge.fs.readTable('/a.tsv')
  await bridge.neuro.files('ds1', '1.0', '')
  expect(invoke.mock.calls.map(([, args]) => args)).toEqual([
    [false],
    [null],
    [0],
    ['/a.tsv', null],
    ['ds1', '1.0', ''],
  ])
})

test('a cohort arrives with both tables, and only what can change goes back', async () => {
  // The packed form carries lists as the bytes of their JSON text.
  const json = (list: unknown[]) => new TextEncoder().encode(JSON.stringify(list))
  const participantes = [{ id: 'sub-01', atributos: {}, sessoes: [] }]
  const largo = { unidadeObservacional: 'participante', colunas: ['participante_id', 'pseudonimo', 'idade'] }
  const packed = {
    participantes: json(participantes),
    largo: { ...largo, linhas: json([['sub-01', 'P1', 34]]) },
  }
  invoke.mockResolvedValue({ ok: true, data: { id: 'c', nome: 'Sono', ...packed } })
  const answer = await bridge.cohorts.get('c')
  if (!answer.ok) throw new Error(answer.error)
  expect(answer.data).toMatchObject({
    participantes,
    analitica: { largo: { linhas: [['sub-01', 'P1', 34]] } },
  })
  // The long table was not in the answer; it is derived from the wide one. The column "idade" with
  // 34 becomes one row: the two identifying columns, the variable's name and its value.
  expect(answer.data.analitica?.longo.linhas).toEqual([['sub-01', 'P1', 'idade', 34]])

  await bridge.cohorts.save(answer.data)
  // The fields the cohort lacks are sent as undefined, which this comparison ignores; participants
  // or tables would make it fail.
  expect(invoke).toHaveBeenLastCalledWith(CHANNELS.cohortSave, [{ id: 'c', nome: 'Sono' }])
})

describe('when the back end fails', () => {
  const lost = new Error("Error invoking remote method 'job:get': Error: disco cheio")

  test('a result member answers a failed envelope', async () => {
    // None of these has an "ok", though three of the four are objects to typeof.
    for (const answer of [null, 5, [], { data: 1 }]) {
      invoke.mockResolvedValueOnce(answer)
      expect(await bridge.jobs.get('a')).toMatchObject({ ok: false, code: 'bad-response' })
    }
    invoke.mockRejectedValueOnce(lost)
    expect(await bridge.jobs.get('a')).toEqual({ ok: false, error: 'disco cheio', code: 'ipc-failure' })
  })

  test('a value member rejects, and a void member only says so on the console', async () => {
    invoke.mockRejectedValue(lost)
    // The very same error object arrives, with the transport's wrapping still in its message.
    await expect(bridge.jobs.list()).rejects.toBe(lost)
    expect(await bridge.jobs.cancel('a')).toBeUndefined()
    expect(said.mock.calls).toEqual([['[lumacrest] job:cancel: disco cheio']])
  })

  test('what has no message gets one', () => {
    // Three ways to end up without text: only spaces, neither an error nor a string, and a
    // wrapping with nothing behind it. The last also shows that case does not matter.
    const messages = [new Error(' '), 5, "error invoking remote method 'x':  "].map(mensagemDeErro)
    expect(new Set(messages)).toEqual(new Set(['Falha inesperada na comunicação com o processo principal.']))
  })
})

describe('subscriptions', () => {
  test('a listener that throws hears the next event, until it unsubscribes', () => {
    const listener = vi.fn().mockImplementationOnce(() => {
      throw new Error('ops')
    })
    const other = vi.fn()
    const stop = bridge.jobs.onEvent(listener)
    bridge.jobs.onEvent(other)
    publish(EVENTS.jobEvent, 1)
    publish(EVENTS.jobEvent, 2)
    stop()
    stop()
    publish(EVENTS.jobEvent, 3)
    // The throw at 1 did not cost it event 2, and after stop it no longer hears 3. The other
    // listener hears all three.
    expect(listener.mock.calls).toEqual([[1], [2]])
    expect(other).toHaveBeenCalledTimes(3)
    expect(said).toHaveBeenCalledExactlyOnceWith('[lumacrest] ouvinte de evt:job falhou: ops')
    // Without a callback there is still a function to call for unsubscribing.
    expect(bridge.jobs.onEvent(null as never)()).toBeUndefined()
  })

  test('a route chosen before anybody listens reaches the first who does', () => {
    const first = vi.fn()
    const second = vi.fn()
    publish(EVENTS.navigate, '/painel')
    publish(EVENTS.navigate, '/laboratorio')
    bridge.onNavigate(first)
    bridge.onNavigate(second)
    publish(EVENTS.navigate, '/historico')
    // The first listener gets only the latest of the two earlier routes. The second gets none of
    // them, since the waiting route was already handed over.
    expect(first.mock.calls).toEqual([['/laboratorio'], ['/historico']])
    expect(second.mock.calls).toEqual([['/historico']])
  })
})
