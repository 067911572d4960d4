import { type IncomingMessage, request, type ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import { pipeline } from 'node:stream'

/** Lets a development server answer, so that the page keeps our own address and all that belongs to it. */
export function passOn(server: string, incoming: IncomingMessage, response: ServerResponse): void {
  const headers = { ...incoming.headers, host: new URL(server).host }
  const onward = request(server, { path: incoming.url, headers }, (reply) => {
    response.writeHead(reply.statusCode ?? 502, reply.headers)
    pipeline(reply, response, () => {})
  })
  onward.on('error', () => response.writeHead(502).end())
  onward.end()
}

/** Its connection to the page, over which it tells of changed files. */
export function passOnSocket(server: string, incoming: IncomingMessage, socket: Socket, head: Buffer): void {
  const { host, origin } = new URL(server)
  const onward = request(server, { path: incoming.url, headers: { ...incoming.headers, host, origin } })
  onward.on('upgrade', (reply, other, otherHead) => {
    const lines = Object.entries(reply.headers).map(([name, value]) => `${name}: ${value}\r\n`)
    socket.write(`HTTP/1.1 101 Switching Protocols\r\n${lines.join('')}\r\n`)
    socket.write(otherHead)
    other.write(head)
    pipeline(socket, other, socket, () => {})
  })
  onward.on('error', () => socket.destroy())
  onward.end()
}
