import { createHmac, randomBytes, randomInt } from 'node:crypto'
import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { writeFileAtomic } from '../main/app/write-file-atomic'
import { addressOf, readSecret } from '../main/portal/own-portal'
import { Accounts, EMPTY } from './accounts'
import { answerApi } from './api'
import { DataFile } from './data-file'
import { type Answer, type PortalRequest, Refusal, readBody } from './http'
import { preferredLanguage, say } from './language'
import { answerPage } from './pages'
import { REFUSALS } from './texts'

export interface Portal {
  /** Like "http://127.0.0.1:24680". */
  address: string
  /** Ends the portal, unless it belongs to another start of the same profile. */
  close(): Promise<void>
}

const FOLLOW_MS = 100

/** Carries a random text to the portal, and back what only the one of the same folder makes of it. */
const PROOF_HEADER = 'lumacrest-portal'

/**
 * Starts the small portal that keeps its accounts and its port in `folder`. The port is chosen once,
 * because the application ends a session when its portal's address changes.
 */
export async function startPortal(folder: string): Promise<Portal> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await chmod(folder, 0o700)
  for (let attempt = 1; ; attempt++) {
    // After a few attempts another program has the port for good.
    const port = await choosePort(join(folder, 'port'), attempt % 4 === 0)
    const address = addressOf(port)
    const server = await listen(port)
    if (server) return { address, close: serve(server, folder, port) }
    if (await provesItself(folder, port)) return { address, close: follow(folder, port) }
    await pause(250)
  }
}

async function choosePort(file: string, anew: boolean): Promise<number> {
  const port = randomInt(20_000, 30_000)
  try {
    await writeFile(file, String(port), { flag: anew ? 'w' : 'wx', mode: 0o600 })
    return port
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    return Number(await readFile(file, 'utf8'))
  }
}

/** Null when the port can't be had. */
function listen(port: number): Promise<Server | null> {
  if (!(port > 0 && port < 65_536)) return Promise.resolve(null)
  const server = createServer()
  return new Promise((done, fail) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE' || error.code === 'EACCES') done(null)
      else fail(error)
    })
    server.listen(port, '127.0.0.1', () => done(server))
  })
}

/**
 * Whoever listens on the port will be sent passwords: anybody on this computer could. With the port in the proof,
 * nobody can have the real portal answer in their place.
 */
async function provesItself(folder: string, port: number): Promise<boolean> {
  const text = randomBytes(32).toString('hex')
  try {
    const answer = await fetch(`${addressOf(port)}/api/v1/health`, {
      headers: { [PROOF_HEADER]: text },
      redirect: 'error',
      signal: AbortSignal.timeout(2000),
    })
    await answer.body?.cancel()
    const secret = readSecret(folder)
    return secret !== null && answer.headers.get(PROOF_HEADER) === proof(secret, text, port)
  } catch {
    return false
  }
}

/** Only for whoever has the port, so that no two make one. */
function makeSecret(folder: string): string {
  const secret = randomBytes(32).toString('hex')
  writeFileAtomic(join(folder, 'secret'), secret)
  return secret
}

function proof(secret: string, text: string, port: number): string {
  return createHmac('sha256', secret).update(`${port} ${text}`).digest('hex')
}

/** Takes the place of the folder's other portal, which ends with the start that it belongs to. Answers what ends it. */
function follow(folder: string, port: number): () => Promise<void> {
  let next: Promise<Server | null> = Promise.resolve(null)
  let close = async () => {}
  const timer = setInterval(async () => {
    next = listen(port)
    const server = await next
    if (!server) return
    clearInterval(timer)
    close = serve(server, folder, port)
  }, FOLLOW_MS).unref()
  return async () => {
    clearInterval(timer)
    await next
    await close()
  }
}

/** Answers what ends it. */
function serve(server: Server, folder: string, port: number): () => Promise<void> {
  const hosts = [`127.0.0.1:${port}`, `localhost:${port}`]
  const secret = readSecret(folder) ?? makeSecret(folder)
  // Read only now: until the port was ours, another start may have been writing.
  const accounts = new Accounts(new DataFile(join(folder, 'accounts.json'), EMPTY))
  server.on('request', async (request, response) => {
    const asked = request.headers[PROOF_HEADER]
    if (typeof asked === 'string') response.setHeader(PROOF_HEADER, proof(secret, asked, port))
    send(response, await answer(request, hosts, accounts, secret))
  })
  return () =>
    new Promise((done) => {
      server.close(() => done())
      server.closeAllConnections()
    })
}

async function answer(
  request: IncomingMessage,
  hosts: string[],
  accounts: Accounts,
  secret: string,
): Promise<Answer> {
  const [address, query] = (request.url ?? '/').split('?')
  // The application names the language in which the person was reading it.
  const asked = new URLSearchParams(query).get('idioma')
  const language = preferredLanguage(asked ?? request.headers['accept-language'])
  const path = address!.replace(/\/+$/, '') || '/'
  const api = /^\/api(\/v1(?=\/))?/i.exec(path)
  try {
    // A page that gave its own name this computer's address must not read what is here.
    if (!hosts.includes(request.headers.host ?? '')) throw new Refusal(421, REFUSALS.foreignHost)
    const asked: PortalRequest = {
      method: request.method ?? 'GET',
      path,
      language,
      headers: request.headers,
      body: (limitBytes) => readBody(request, limitBytes),
    }
    if (api) return await answerApi(asked, path.slice(api[0].length), accounts, secret)
    return await answerPage(asked, accounts)
  } catch (error) {
    if (!(error instanceof Refusal)) console.error('portal:', error)
    const { status, text } = error instanceof Refusal ? error : new Refusal(500, REFUSALS.failed)
    const sentence = say(language, text)
    return api
      ? { status, headers: { 'Content-Type': 'application/json' }, body: JSON.stringify({ error: sentence }) }
      : { status, headers: { 'Content-Type': 'text/plain; charset=utf-8' }, body: sentence }
  }
}

function send(response: ServerResponse, { status, headers, body }: Answer): void {
  response.writeHead(status, { 'X-Content-Type-Options': 'nosniff', ...headers })
  response.end(body)
}
