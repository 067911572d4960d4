import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import { extname, isAbsolute, join, normalize } from 'node:path'
import { pipeline } from 'node:stream'
import { setTimeout as pause } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { passOn, passOnSocket } from './development'
import { listenOnOwnPort } from './port'
import { MAX_FRAME } from './wire'

export type Headers = Record<string, string[]>

export interface ServerOptions {
  userData: string
  /** Of the empty page that is shown at once, before the interface. */
  boot: { title: string; background: string }
  filterHeaders(headers: Headers): Headers
  /** Which pictures on disk the page may show. */
  mayShowPicture(path: string): Promise<boolean>
  connect(socket: WebSocket): void
}

export interface PageServer {
  origin: string
  /** The cookie that tells our own page from any other program on this machine. */
  secret: string
  /** A folder with the built interface, or the address of a development server. Until there is one, windows wait. */
  serve(source: string): void
  close(): void
}

const PICTURE_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.bmp': 'image/bmp',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
}
const PAGE_TYPES: Record<string, string> = {
  ...PICTURE_TYPES,
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.wasm': 'application/wasm',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
}

/** What a page would get, or ask the user for, by itself. */
const REFUSED = [
  ...['camera', 'microphone', 'display-capture', 'geolocation', 'midi'],
  ...['usb', 'serial', 'hid', 'bluetooth'],
  ...['clipboard-read', 'local-fonts', 'idle-detection', 'window-management'],
]
const BASE_HEADERS: Headers = {
  'X-Frame-Options': ['DENY'],
  'Permissions-Policy': [REFUSED.map((name) => `${name}=()`).join(', ')],
  'X-Content-Type-Options': ['nosniff'],
  'Referrer-Policy': ['no-referrer'],
  // Pages on other ports of this machine count as "same site" and would bring our cookie along.
  'Cross-Origin-Resource-Policy': ['same-origin'],
  'Cache-Control': ['no-cache'],
}

/** So long a window may show nothing, before it gets an empty page. */
const BOOT_AFTER_MS = 100

/** Serves the page, its pictures and its connection, on this machine only and to our own window only. */
export async function startServer(options: ServerOptions): Promise<PageServer> {
  const secret = randomBytes(32).toString('hex')
  let source = ''
  const waiting = new Set<() => void>()
  const served = () => new Promise<void>((resolve) => void (source ? resolve() : waiting.add(resolve)))

  const server = createServer((incoming, response) => {
    answer(incoming, response).catch(() => refuse(response, 404))
  })
  const port = await listenOnOwnPort(server, options.userData)
  // The first page needs none yet, and the browser is to be started at once.
  const sockets = import('ws').then(
    ({ WebSocketServer }) =>
      new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME, perMessageDeflate: false }),
  )
  const host = `127.0.0.1:${port}`
  const origin = `http://${host}`

  async function answer(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    if (incoming.headers.host !== host) return refuse(response, 421)
    if (incoming.method !== 'GET' && incoming.method !== 'HEAD') return refuse(response, 405)
    const url = new URL(incoming.url ?? '/', origin)
    if (url.pathname === '/boot') return sendBoot(response)
    if (url.pathname === '/arquivo') {
      const path = normalize(url.searchParams.get('caminho') ?? '')
      const asked = incoming.headers['sec-fetch-dest'] === 'image' && knowsSecret(incoming)
      if (!asked || !isAbsolute(path) || !(await options.mayShowPicture(path))) return refuse(response, 403)
      return sendFile(response, path, PICTURE_TYPES)
    }
    // A window asks as soon as it opens. Mostly the interface is there in a moment.
    if (!source && url.pathname === '/') {
      await Promise.race([served(), pause(BOOT_AFTER_MS)])
      if (!source) return void response.writeHead(302, { Location: '/boot' }).end()
    }
    if (!source) return refuse(response, 404)
    if (isAddress(source)) return passOn(source, incoming, response)
    // A URL has no ".." left, but it may still hold an encoded one.
    const path = normalize(join('/', decodeURIComponent(url.pathname)))
    return sendFile(response, join(source, path === '/' ? 'index.html' : path), PAGE_TYPES)
  }

  /** An empty page, which goes on to the interface by itself. */
  async function sendBoot(response: ServerResponse): Promise<void> {
    const { title, background } = options.boot
    send(response, 'text/html; charset=utf-8')
    response.write(
      `<!doctype html><title>${escapeHtml(title)}</title>` +
        `<meta name="theme-color" content="${background}"><style>html{background:${background}}</style><body>`,
    )
    await served()
    response.end('<meta http-equiv="refresh" content="0; url=/">')
  }

  async function sendFile(
    response: ServerResponse,
    path: string,
    types: Record<string, string>,
  ): Promise<void> {
    const type = types[extname(path).toLowerCase()]
    if (!type || !(await stat(path)).isFile()) return refuse(response, 404)
    // Most files are read at once then.
    const file = createReadStream(path, { highWaterMark: 2 ** 20 })
    file.once('open', () => {
      send(response, type)
      pipeline(file, response, () => {})
    })
    file.once('error', () => refuse(response, 404))
  }

  function send(response: ServerResponse, type: string): void {
    const headers = options.filterHeaders({ ...BASE_HEADERS, 'Content-Type': [type] })
    response.writeHead(200, headers)
  }

  function refuse(response: ServerResponse, status: number): void {
    if (!response.headersSent) response.writeHead(status)
    response.end()
  }

  function knowsSecret(incoming: IncomingMessage): boolean {
    const given = /(?:^|; )secret=([0-9a-f]*)/.exec(incoming.headers.cookie ?? '')?.[1] ?? ''
    return given.length === secret.length && timingSafeEqual(Buffer.from(given), Buffer.from(secret))
  }

  server.on('upgrade', async (incoming: IncomingMessage, socket: Socket, head: Buffer) => {
    const ours = incoming.headers.host === host && incoming.headers.origin === origin && knowsSecret(incoming)
    if (!ours) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
    } else if (incoming.url === '/bridge') {
      ;(await sockets).handleUpgrade(incoming, socket, head, options.connect)
    } else if (isAddress(source)) {
      passOnSocket(source, incoming, socket, head)
    } else socket.destroy()
  })

  return {
    origin,
    secret,
    serve: (next) => {
      source = next
      if (!source) return
      for (const go of waiting) go()
      waiting.clear()
    },
    close() {
      void sockets.then(({ clients }) => {
        for (const socket of clients) socket.terminate()
      })
      server.close()
      server.closeAllConnections()
    },
  }
}

const isAddress = (source: string) => /^https?:/.test(source)

const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)
