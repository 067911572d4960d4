import type { Cdp } from './cdp'

// biome-ignore lint/suspicious/noExplicitAny: the browser's answers are read where they are asked for.
type Answer = any

/** The one page of the window, as the browser's developer protocol reaches it. */
export interface PageSession {
  send(method: string, parameters?: object): Promise<Answer>
  /** The value of an expression in the page. */
  evaluate(expression: string, options?: object): Promise<Answer>
  on(method: string, listener: (parameters: Answer) => void): void
  target: string
  /** Steers the page no longer, until `back` is settled. */
  letGo(back: Promise<unknown>): Promise<void>
  /** For what concerns the browser as a whole. */
  browser: Cdp
}

export async function attachToPage({ cdp, ended }: { cdp: Cdp; ended: Promise<void> }): Promise<PageSession> {
  const found = new Promise<string>((resolve, reject) => {
    void ended.then(() => reject(new Error('The browser ended before it had a page')))
    cdp.on('Target.targetCreated', ({ targetInfo }) => {
      if (targetInfo.type === 'page') resolve(targetInfo.targetId)
    })
  })
  found.catch(() => {}) // when the browser has gone before it could be asked
  await cdp.send('Target.setDiscoverTargets', { discover: true })
  const target = await found
  const attach = () => cdp.send('Target.attachToTarget', { targetId: target, flatten: true })
  let { sessionId } = await attach()
  const send = (method: string, parameters?: object) => cdp.send(method, parameters, sessionId)
  return {
    target,
    browser: cdp,
    send,
    async letGo(back) {
      await cdp.send('Target.detachFromTarget', { sessionId })
      await back
      sessionId = (await attach()).sessionId
    },
    async evaluate(expression, options) {
      const parameters = { expression, returnByValue: true, awaitPromise: true, ...options }
      return (await send('Runtime.evaluate', parameters)).result
    },
    on(method, listener) {
      cdp.on(method, (parameters, session) => {
        if (session === sessionId) listener(parameters)
      })
    },
  }
}
