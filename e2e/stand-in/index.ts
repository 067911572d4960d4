import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { answerQuery, type MadeUpDataset, publishedFiles, QUERY_ADDRESS, type Query } from './openneuro'
import { type Reply, sendReply } from './reply'

export type { MadeUpDataset } from './openneuro'
export { type Content, madeUpBytes, type Reply } from './reply'

export interface StandIn {
  /** What LUMACREST_STAND_IN has to name. */
  address: string
  /** What was asked for, oldest first, with the address that the application meant. */
  received: { method: string; address: string; headers: IncomingHttpHeaders }[]
  /** Says how an https address answers, in order; the last reply stays. */
  answer(address: string, ...replies: Reply[]): void
  /** Adds datasets, or replaces those of the same id, and serves their files. */
  publish(...datasets: MadeUpDataset[]): void
  close(): Promise<void>
}

/**
 * Plays every https service that the application uses: the datasets' own, and whatever address it is given.
 * @param bytesPerSecond Of every file whose reply says nothing else.
 */
export async function startStandIn({ bytesPerSecond = Infinity } = {}): Promise<StandIn> {
  const replies = new Map<string, Reply[]>()
  const datasets = new Map<string, MadeUpDataset>()
  const received: StandIn['received'] = []

  const server = createServer(async (request, response) => {
    const address = `https:/${request.url}`
    received.push({ method: request.method!, address, headers: request.headers })
    const queue = replies.get(address)
    const reply = queue && queue.length > 1 ? queue.shift() : queue?.[0]
    if (!reply && address === QUERY_ADDRESS) {
      const answer = answerQuery([...datasets.values()], (await json(request)) as Query)
      response.setHeader('Content-Type', 'application/json').end(JSON.stringify(answer))
      return
    }
    if (reply?.delayMs) await pause(reply.delayMs)
    await sendReply(request, response, reply ? { bytesPerSecond, ...reply } : { status: 404 })
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))

  const answer: StandIn['answer'] = (address, ...next) => {
    replies.set(new URL(address).href, next)
  }
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    received,
    answer,
    publish(...added) {
      for (const dataset of added) {
        datasets.set(dataset.id, dataset)
        for (const { address, content } of publishedFiles(dataset)) answer(address, { content })
      }
    },
    close: () =>
      new Promise((done) => {
        server.close(() => done())
        server.closeAllConnections()
      }),
  }
}
