import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'

/** A status and a body (anything but a text is sent as JSON); null never answers. */
type Reply = [status: number, body?: unknown, headers?: Record<string, string>] | null

interface Received {
  /** Like "POST /auth/login". */
  call: string
  headers: IncomingMessage['headers']
  body: unknown
}

/** A portal for tests that answers what it is told, in order; the last answer to a path stays. */
export async function scriptedPortal() {
  const replies = new Map<string, Reply[]>()
  const received: Received[] = []
  const server = createServer(async (request, response) => {
    const path = request.url!.replace('/api/v1', '')
    const body = await text(request)
    received.push({
      call: `${request.method} ${path}`,
      headers: request.headers,
      body: body && JSON.parse(body),
    })
    const queue = replies.get(path) ?? [[404]]
    const reply = queue.length > 1 ? queue.shift() : queue[0]
    if (!reply) return
    const [status, answer = '', headers] = reply
    response.writeHead(status, headers)
    response.end(typeof answer === 'string' ? answer : JSON.stringify(answer))
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    received,
    calls: () => received.map(({ call }) => call),
    answer(path: string, ...answers: Reply[]) {
      replies.set(path, answers)
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

export type ScriptedPortal = Awaited<ReturnType<typeof scriptedPortal>>
