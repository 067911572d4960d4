import { PassThrough, Writable } from 'node:stream'
import { setTimeout as pause } from 'node:timers/promises'
import { WebSocket } from 'ws'
import { connectCdp } from '../../host/cdp'
import type { Launched } from '../launch'

export interface Page {
  /** Runs an expression in the page and answers its value, awaited. */
  evaluate(expression: string): Promise<unknown>
  /** Gives the page a function of this name that takes one text. */
  listen(name: string, listener: (text: string) => void): Promise<void>
}

interface Target {
  type: string
  webSocketDebuggerUrl: string
}

const READY_LIMIT_MS = 60_000

/** Attaches to the page of a browser, once the expression is true in it; by default, once `lumacrest` is there. */
export async function attachToPage(
  debugAddress: string,
  isReady = 'typeof lumacrest === "object" && document.readyState === "complete"',
): Promise<Page> {
  const target = await until(async () => {
    const targets = (await (await fetch(`${debugAddress}/json/list`)).json()) as Target[]
    return targets.find(({ type }) => type === 'page')
  })
  const cdp = connectCdp(...(await pipes(target.webSocketDebuggerUrl)))

  const evaluate = async (expression: string) => {
    const parameters = { expression, awaitPromise: true, returnByValue: true }
    const { result, exceptionDetails } = await cdp.send('Runtime.evaluate', parameters)
    if (!exceptionDetails) return result.value
    const { exception, text } = exceptionDetails
    throw new Error(exception?.description ?? exception?.value ?? text)
  }
  // An empty page that the window shows first goes away, and the answer with it.
  await until(() => evaluate(isReady).catch(() => false))

  return {
    evaluate,
    async listen(name, listener) {
      cdp.on('Runtime.bindingCalled', (call) => call.name === name && listener(call.payload))
      await cdp.send('Runtime.enable')
      await cdp.send('Runtime.addBinding', { name })
    },
  }
}

/** The page of an application that `launch` started, signed in. */
export async function attachSignedIn({ debugAddress, account }: Launched): Promise<Page> {
  const page = await attachToPage(debugAddress)
  const { email, password } = account
  const login = `lumacrest.auth.login(${JSON.stringify({ email, password, remember: false })})`
  const signedIn = (await page.evaluate(login)) as { ok: boolean }
  if (!signedIn.ok) throw new Error(`Could not sign in: ${JSON.stringify(signedIn)}`)
  return page
}

async function until<T>(find: () => Promise<T>): Promise<NonNullable<T>> {
  const limit = Date.now() + READY_LIMIT_MS
  while (Date.now() < limit) {
    const found = await find()
    if (found) return found
    await pause(10)
  }
  throw new Error('The page did not get ready')
}

/** The developer protocol's messages end with a zero byte in a pipe, and are whole in a socket. */
async function pipes(address: string): Promise<[Writable, PassThrough]> {
  const socket = new WebSocket(address, { maxPayload: 0, perMessageDeflate: false })
  const output = new PassThrough()
  socket.on('message', (data: Buffer) => output.write(Buffer.concat([data, Buffer.alloc(1)])))
  socket.on('close', () => output.destroy())
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  const write = (text: Buffer, _encoding: string, done: () => void) => {
    socket.send(text.subarray(0, -1).toString())
    done()
  }
  return [new Writable({ write }), output]
}
