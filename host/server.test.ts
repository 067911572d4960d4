/*
 * Starts real page servers on this machine and checks what they answer to plain requests, picture
 * addresses and WebSocket handshakes. The first three tests share one `server`, which `beforeAll`
 * starts over a temporary folder and points at `ui`. The last two start servers on profiles of
 * their own, because they restart them or give them another source.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer, get, type IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { type PageServer, startServer } from './server'

const folder = mkdtempSync(join(tmpdir(), 'server-'))
const pictures = join(folder, 'pictures')
const start = (userData: string) =>
  startServer({
    userData,
    boot: { title: 'A & B', background: '#070b14' },
    // The policy enters only here, so finding it in a response shows that the headers went through
    // this filter.
    filterHeaders: (headers) => ({ ...headers, 'Content-Security-Policy': ["default-src 'self'"] }),
    // The closing slash keeps out siblings whose names merely begin with `pictures`. The server
    // normalizes the path first, so `pictures/../out.png` arrives as `out.png` beside the folder
    // and fails.
    mayShowPicture: async (path) => path.startsWith(`${pictures}/`),
    connect: (socket) => socket.send('hello'),
  })

let server: PageServer
beforeAll(async () => {
  mkdirSync(pictures)
  mkdirSync(join(folder, 'ui'))
  writeFileSync(join(folder, 'ui', 'index.html'), 'page')
  for (const name of ['secret.json', 'out.png', 'pictures/á b.png', 'pictures/notes.txt']) {
    writeFileSync(join(folder, name), name)
  }
  server = await start(join(folder, 'a'))
  server.serve(join(folder, 'ui'))
})
afterAll(() => server.close())

/**
 * A `host` among the headers replaces the one Node derives from the address; that is how a foreign
 * name reaches the server.
 */
function ask(path: string, headers: Record<string, string> = {}, origin = server.origin) {
  return new Promise<{ status?: number; text: string; headers: IncomingMessage['headers'] }>((resolve) => {
    // Unlike `fetch`, this sends the path and the headers as they are.
    get({ host: '127.0.0.1', port: new URL(origin).port, path, headers }, async (response) => {
      let text = ''
      for await (const part of response) text += part
      resolve({ status: response.statusCode, text, headers: response.headers })
    })
  })
}

test('the page is served under its policy, and nothing beside its folder', async () => {
  const page = await ask('/')
  expect(page).toMatchObject({ status: 200, text: 'page' })
  expect(page.headers).toMatchObject({
    'content-security-policy': "default-src 'self'",
    'x-frame-options': 'DENY',
  })
  // `&` has character code 38. The boot page stays open until there is a source, so this ends only
  // because `serve` has run.
  expect((await ask('/boot')).text).toContain('A &#38; B')

  expect((await ask('/', { host: 'evil.example' })).status).toBe(421)
  // `URL` itself resolves the first two to `/secret.json`. In the third the slash is still
  // encoded, so it is decoded and normalized under `/` afterwards; all three then look for
  // `ui/secret.json`, which does not exist. `%ff` is not valid UTF-8, so decoding throws, which
  // also ends as 404.
  for (const path of [
    '/../secret.json',
    '/%2e%2e/secret.json',
    '/..%2fsecret.json',
    '/%00',
    '/%ff',
    '//a/b',
  ]) {
    expect(await ask(path), path).toMatchObject({ status: 404, text: '' })
  }
})

test('pictures on disk need the secret, an allowed folder and a place for a picture', async () => {
  const address = (path: string) => `/arquivo?caminho=${encodeURIComponent(join(folder, path))}`
  const cookie = `other=1; secret=${server.secret}`
  const asImage = { cookie, 'sec-fetch-dest': 'image' }
  const allowed = await ask(address('pictures/á b.png'), asImage)
  expect(allowed).toMatchObject({ status: 200, text: 'pictures/á b.png' })
  expect(allowed.headers['content-type']).toBe('image/png')

  // The wrong secret has 64 digits like the real one, so the comparison refuses it and not the
  // length check. The last two pass the folder check and fail later with 404, the others with 403;
  // hence the test only rules out 200.
  const refused: [string, Record<string, string>][] = [
    ['pictures/á b.png', { ...asImage, cookie: `secret=${'0'.repeat(64)}` }],
    ['pictures/á b.png', { cookie }],
    ['pictures/../out.png', asImage],
    ['pictures/notes.txt', asImage],
    ['pictures/missing.png', asImage],
  ]
  for (const [path, headers] of refused)
    expect((await ask(address(path), headers)).status, path).not.toBe(200)
})

test('only our own page with the secret gets a connection', async () => {
  const connect = (headers: Record<string, string>) =>
    new Promise<string>((resolve) => {
      const socket = new WebSocket(`${server.origin.replace('http', 'ws')}/bridge`, { headers })
      socket.on('message', (text) => {
        resolve(String(text))
        socket.close()
      })
      socket.on('error', () => resolve('refused'))
    })
  const { origin, secret } = server
  const cookie = `secret=${secret}`
  expect(await connect({ origin, cookie })).toBe('hello')
  expect(await connect({ origin })).toBe('refused')
  expect(await connect({ cookie })).toBe('refused')
  expect(await connect({ origin: 'http://127.0.0.1:1', cookie })).toBe('refused')
  expect(await connect({ origin, cookie, host: 'evil.example' })).toBe('refused')
})

test('a profile keeps its port, and makes do with another while that is busy', async () => {
  const profile = join(folder, 'b')
  const first = await start(profile)
  const meanwhile = await start(profile)
  expect(meanwhile.origin).not.toBe(first.origin)
  first.close()
  meanwhile.close()
  // The first port again: the one that `meanwhile` had to take has not replaced it for this
  // profile.
  const again = await start(profile)
  expect(again.origin).toBe(first.origin)
  again.close()
})

test('a development server appears under our own address, with its live connection', async () => {
  const development = createServer((request, response) => response.end(`dev ${request.url}`))
  // Handshake and first data leave in one write, so the client may get `live` together with the
  // response head or after it; both cases are handled below.
  development.on('upgrade', (_, socket) => {
    socket.write('HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n\r\nlive')
  })
  await new Promise<void>((resolve) => development.listen(0, '127.0.0.1', resolve))
  const { port } = development.address() as { port: number }
  const own = await start(join(folder, 'c'))
  own.serve(`http://127.0.0.1:${port}`)
  expect((await ask('/main.tsx?a', {}, own.origin)).text).toBe('dev /main.tsx?a')

  const live = await new Promise((resolve) => {
    const headers = {
      origin: own.origin,
      cookie: `secret=${own.secret}`,
      upgrade: 'websocket',
      connection: 'Upgrade',
    }
    get(`${own.origin}/?token=1`, { headers }).on('upgrade', (_, socket, head) => {
      if (head.length > 0) resolve(String(head))
      else socket.once('data', (data: Buffer) => resolve(String(data)))
    })
  })
  expect(live).toBe('live')
  own.close()
  development.closeAllConnections()
  development.close()
})
