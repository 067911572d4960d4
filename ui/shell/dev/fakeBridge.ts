import { CHANNELS, EVENTS, type EventKey } from '../../../bridge/channels'
import type { Events, Requests } from '../../../bridge/contract'
import { createBridge } from '../../../bridge/lumacrest'
import { connectBridge } from '../api'
import { sampleAnswers } from './sampleData'
import { SAMPLE_MENU } from './sampleMenu'
import { sampleSession } from './sampleSession'
import { sampleSetup } from './sampleSetup'

type Handlers = { [K in keyof Requests]?: (...args: Requests[K]['args']) => unknown }

/** A back end made up in the page, for working on screens in a plain browser and for tests. */
export interface FakeBackEnd {
  /** Replaces answers from now on. */
  answer(handlers: Handlers): void
  emit<K extends EventKey>(event: K, payload: Events[K]): void
  /** Every request so far, by its key. */
  requests: [key: string, ...args: unknown[]][]
}

export function connectFakeBackEnd(options: URLSearchParams): FakeBackEnd {
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const keys = new Map(Object.entries(CHANNELS).map(([key, channel]) => [channel as string, key]))
  const emit: FakeBackEnd['emit'] = (event, payload) => {
    for (const listener of listeners.get(EVENTS[event]) ?? []) listener(payload)
  }
  const handlers: Handlers = {
    ...sampleAnswers(options, emit),
    ...sampleSetup(options, emit),
    ...sampleSession(emit),
  }
  const requests: FakeBackEnd['requests'] = []

  async function invoke(channel: string, args: unknown[]) {
    const key = keys.get(channel) as keyof Requests
    requests.push([key, ...args])
    await new Promise((resolve) => setTimeout(resolve, 20))
    const handler = handlers[key] as ((...args: unknown[]) => unknown) | undefined
    return handler ? handler(...args) : { ok: false, error: `Sem resposta de mentira para ${key}.` }
  }

  globalThis.lumacrest = createBridge({
    invoke,
    on(channel, listener) {
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(listener))
      return () => known.delete(listener)
    },
  })
  connectBridge(globalThis.lumacrest)
  globalThis.lumacrestWindow = {
    onMenu(listener) {
      listener(SAMPLE_MENU)
      return () => {}
    },
    chooseItem: (id) => requests.push(['menu', id]),
    invoke,
    guardLeaving() {},
  }
  return { answer: (more) => Object.assign(handlers, more), emit, requests }
}
