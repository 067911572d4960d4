/*
 * Tests the portal from outside: most tests start a real one on a temporary folder and speak to it
 * over HTTP, as the application through call and login or as a browser through fetch. The folder
 * carries the state, so starting again on the same one stands for a restart, with the accounts and
 * the port remembered. Portals entered in the shared list open are closed after each test. Token
 * lifetimes are tested on Accounts directly, with a clock that the test moves.
 */
import { chmodSync, mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { createServer, request as httpRequest } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { catalogueOf } from '../shared/i18n/catalogue'
import { IDIOMAS } from '../shared/i18n/languages'
import { type Portal, startPortal } from '.'
import { Accounts, EMPTY } from './accounts'
import { DataFile } from './data-file'
import { preferredLanguage } from './language'
import { startPortalOfProfile } from './of-profile'
import { signUp } from './sign-up'
import { STUDY } from './texts'

/**
 * Has a capital that login writes differently, so each sign-in also shows that case does not
 * matter while the account keeps its own spelling.
 */
const EMAIL = 'Ana@lab.br'
/**
 * The outer spaces count: the trimmed form serves further down as a wrong password.
 */
const PASSWORD = ' com espaços '
const folder = () => mkdtempSync(join(tmpdir(), 'portal-'))
const open: Portal[] = []

async function start(where = folder()): Promise<Portal> {
  const portal = await startPortal(where)
  open.push(portal)
  return portal
}
// splice(0) empties the list at once, so no portal is carried into the next test. Some tests have
// closed theirs already, so close has to bear a second call.
afterEach(async () => {
  for (const portal of open.splice(0)) await portal.close()
})

interface Call {
  body?: unknown
  token?: string
  headers?: Record<string, string>
}
/**
 * The method follows from the body: with none it is GET, with any other, even {} or [], it is
 * POST. The caller's headers come last and can replace the defaults, as the test with text/plain
 * needs.
 */
async function call({ address }: Portal, path: string, { body, token, headers }: Call = {}) {
  const answer = await fetch(`${address}/api/v1${path}`, {
    method: body === undefined ? 'GET' : 'POST',
    headers: {
      'Content-Type': 'application/json',
      'Accept-Language': 'en',
      ...(token && { Authorization: `Bearer ${token}` }),
      ...headers,
    },
    ...(body !== undefined && { body: JSON.stringify(body) }),
  })
  // A 204 has no body, and JSON.parse would throw on the empty text.
  const text = await answer.text()
  return { status: answer.status, body: text ? JSON.parse(text) : null }
}
const login = (portal: Portal, password = PASSWORD, email = 'ana@LAB.br') =>
  call(portal, '/auth/login', { body: { email, password, device_name: 'pc (linux)', app_version: '1.0.0' } })

test('an account made on the page signs in, renews, survives a restart and signs out', async () => {
  const where = folder()
  const first = await start(where)
  expect(await call(first, '/health')).toMatchObject({ status: 200, body: { ok: true, api_version: '1' } })
  await signUp(first.address, EMAIL, PASSWORD)
  // The same address in other case is taken. signUp puts the status into its error message, which
  // is where '422' is found.
  await expect(signUp(first.address, 'ana@lab.br', PASSWORD)).rejects.toThrow('422')

  const signedIn = await login(first)
  expect(signedIn.body).toMatchObject({ user: { id: 1, email: EMAIL, name: 'Ana Souza' } })
  const { refresh_token } = signedIn.body
  await first.close()

  const second = await start(where)
  // The port has to survive the restart, since settings and cookie names refer to it. The access
  // token issued before it must still work as well.
  expect(second.address).toBe(first.address)
  expect((await call(second, '/auth/me', { token: signedIn.body.token })).body.user.email).toBe(EMAIL)
  // The answer to a renewal may get lost, so the same token serves twice.
  await call(second, '/auth/refresh', { body: { refresh_token } })
  const renewed = await call(second, '/auth/refresh', { body: { refresh_token } })
  expect(renewed.status).toBe(200)
  const { token } = renewed.body
  // Signing out with the access token must also end the refresh token issued along with it, which
  // the lines below check.
  expect((await call(second, '/auth/logout', { body: {}, token })).status).toBe(204)
  expect((await call(second, '/auth/me', { token })).status).toBe(401)
  const after = await call(second, '/auth/refresh', { body: { refresh_token: renewed.body.refresh_token } })
  expect(after.status).toBe(401)

  // Looks for the secrets as plain text in the saved file; none of them may be readable there.
  const saved = readFileSync(join(where, 'accounts.json'), 'utf8')
  for (const secret of [PASSWORD, token, refresh_token]) expect(saved).not.toContain(secret)
})

test('a used refresh token dies after a minute, an access token after a day', async () => {
  // Accounts gets a function that reads this variable, so adding to it moves the clock without
  // waiting.
  let now = Date.parse('2026-01-01')
  const accounts = new Accounts(new DataFile(join(folder(), 'a.json'), EMPTY), () => now)
  const person = { email: EMAIL, name: 'Ana', institution: '', research_area: '' }
  const account = await accounts.create(person, PASSWORD)
  if (account === 'taken') throw new Error('taken')
  const { token, refresh_token } = accounts.signIn(account)
  const renewed = accounts.renew(refresh_token)
  // 61 seconds after its first use the old refresh token is refused. A further 24 hours make the
  // access token 24 hours and 61 seconds old, past its day, while the newer refresh token, not
  // used so far, still renews.
  now += 61_000
  expect(accounts.renew(refresh_token)).toBeNull()
  now += 24 * 3_600_000
  expect(accounts.holder('access', token)).toBeNull()
  expect(accounts.renew(renewed!.refresh_token)).not.toBeNull()
})

test('the tenth wrong password closes the account for a while, also when all are sent at once', async () => {
  const portal = await start()
  await signUp(portal.address, EMAIL, PASSWORD)
  // An unknown address gets the same answer as a wrong password, so the answer does not tell which
  // accounts exist. It does not count towards the ten attempts on the other account.
  const unknown = await login(portal, 'x', 'bia@lab.br')
  expect(unknown).toEqual({ status: 401, body: { error: 'Wrong e-mail or password.' } })
  // All twelve are under way together, so an attempt must be counted before its password check
  // ends. Otherwise more than ten could get 401. Sorting makes the order of arrival irrelevant.
  const wrong = await Promise.all(Array.from({ length: 12 }, () => login(portal, PASSWORD.trim())))
  expect(wrong.map(({ status }) => status).sort()).toEqual([...Array(10).fill(401), 429, 429])
  // Even the right password is refused while the account is closed.
  expect((await login(portal)).status).toBe(429)
})

test('the history keeps a repeated record once, newest first, each for its own account', async () => {
  const portal = await start()
  await signUp(portal.address, EMAIL, PASSWORD)
  await signUp(portal.address, 'bia@lab.br', PASSWORD)
  const { token } = (await login(portal)).body
  const search = { query: 'working memory', modality: 'eeg', results_count: 40 }
  const download = { dataset_id: 'ds000117', dataset_name: '', filename: 'a.nii.gz', kind: 'file' }
  // Three posts leave two records: the second equals the first, and the third differs in its count
  // of 41. toMatchObject also compares the length of arrays, so a repeated record would fail
  // below.
  for (const body of [search, search, { ...search, results_count: 41 }]) {
    expect((await call(portal, '/history/search', { body, token })).status).toBe(204)
  }
  await call(portal, '/history/download', { body: download, token })
  expect((await call(portal, '/history', { token })).body).toMatchObject({
    searches: [{ results_count: 41 }, search],
    downloads: [download],
  })
  const other = (await login(portal, PASSWORD, 'bia@lab.br')).body.token
  expect((await call(portal, '/history', { token: other })).body).toEqual({ searches: [], downloads: [] })
})

test('requests that the application would not send are refused with a sentence', async () => {
  const portal = await start()
  await signUp(portal.address, EMAIL, PASSWORD)
  const { token } = (await login(portal)).body
  // Each case breaks one expectation. /constructor would be found by a careless lookup in a plain
  // object, which inherits that name. 70,000 characters are too many for a sign-in, yet a prompt
  // of 1,000,000 passes the size limit of its own path and fails just for want of an assistant.
  const cases: [path: string, call: Call, status: number][] = [
    ['/health', { headers: { Origin: portal.address } }, 403],
    ['/auth/login', { body: {}, headers: { 'Content-Type': 'text/plain' } }, 415],
    ['/auth/login', { body: { email: EMAIL } }, 422],
    ['/auth/login', { body: [] }, 422],
    ['/auth/login', { body: { email: EMAIL, password: 'x'.repeat(70_000) } }, 413],
    ['/auth/login', {}, 405],
    ['/constructor', {}, 404],
    ['/history/search', { body: { query: 'a', modality: '', results_count: -1 }, token }, 422],
    ['/auth/me', { token: 'x' }, 401],
    ['/assistente/gerar', { body: { prompt: 'x'.repeat(1_000_000) }, token }, 503],
  ]
  for (const [path, asked, status] of cases) {
    const answer = await call(portal, path, asked)
    // The path is compared along with the rest so that a failure shows which case it was.
    expect([path, answer.status, typeof answer.body.error]).toEqual([path, status, 'string'])
  }
  // A foreign name that leads to this computer.
  const status = await new Promise((done) => {
    // Connects to the real address but names another host, as a browser would for a foreign name
    // that resolves to this computer.
    httpRequest(portal.address, { headers: { Host: 'evil.example' } }, (answer) =>
      done(answer.statusCode),
    ).end()
  })
  expect(status).toBe(421)
})

test('a second start of the same profile uses the portal that runs; a foreign program costs the port', async () => {
  const where = folder()
  const [one, two] = await Promise.all([start(where), start(where)])
  expect(one.address).toBe(two.address)

  const elsewhere = folder()
  // Makes the second folder remember a port where a portal of another folder answers. It must move
  // to a new port, and the last line checks that it remembers that one.
  writeFileSync(join(elsewhere, 'port'), new URL(one.address).port)
  const other = await start(elsewhere)
  expect(other.address).not.toBe(one.address)
  await other.close()
  expect((await start(elsewhere)).address).toBe(other.address)
})

test('no other program passes for the portal, not even one that asks the portal itself', async () => {
  const where = folder()
  // mkdtemp makes a folder for its owner alone, so it is opened up first; otherwise the check of
  // the mode at the end would prove nothing.
  chmodSync(where, 0o755)
  const real = await start(where)
  const { port } = new URL(real.address)
  // Another user's program, which passes everything on to the portal.
  const thief = createServer(async ({ url, headers }, answer) => {
    // The caller's Host names the wrong port, and the real portal would refuse it, so fetch sets
    // its own.
    const { host: _, ...others } = headers
    const reply = await fetch(real.address + url, { headers: others as Record<string, string> })
    // Passes on the header by which a portal identifies itself, so the answer looks as genuine as
    // a copy can.
    answer.writeHead(reply.status, { 'lumacrest-portal': reply.headers.get('lumacrest-portal') ?? '' })
    answer.end()
  })
  await new Promise<void>((done) => thief.listen(0, '127.0.0.1', done))
  const stolen = (thief.address() as AddressInfo).port
  writeFileSync(join(where, 'port'), String(stolen))
  const next = await start(where)
  thief.close()
  // The new portal must be on neither port: not on the copy's, and not on the real one's, which
  // the folder no longer names.
  expect([String(stolen), port]).not.toContain(new URL(next.address).port)
  // 0o755 & 0o077 is 0o055, so a result of 0 shows that the start took the rights of group and
  // others away.
  expect(statSync(where).mode & 0o077).toBe(0)
})

test('settings follow a port that had to change; who uses another portal can come back to this one', async () => {
  const profile = folder()
  const settings = join(profile, 'settings.json')
  const first = await startPortalOfProfile(profile)
  open.push(first!)
  writeFileSync(settings, JSON.stringify({ portalUrl: first!.address, language: 'es' }))
  // The first portal still runs, so this start has to find it and not open another.
  expect((await startPortalOfProfile(profile))?.address).toBe(first!.address)
  await first!.close()

  // Occupies the remembered port with a program that is no portal, which forces the next start to
  // another one.
  const taken = createServer((_, answer) => answer.end()).listen(
    Number(new URL(first!.address).port),
    '127.0.0.1',
  )
  const second = await startPortalOfProfile(profile)
  open.push(second!)
  taken.close()
  expect(second!.address).not.toBe(first!.address)
  // Only the address may change; the language shows that other settings are written back.
  expect(JSON.parse(readFileSync(settings, 'utf8'))).toEqual({ portalUrl: second!.address, language: 'es' })

  // Another portal is chosen, but this profile has run its own before, so that one still starts
  // and the settings stay as they are, character for character. The fresh folder has no earlier
  // address and gets null.
  const elsewhere = JSON.stringify({ portalUrl: 'https://portal.lab.br' })
  writeFileSync(settings, elsewhere)
  expect((await startPortalOfProfile(profile))?.address).toBe(second!.address)
  expect(readFileSync(settings, 'utf8')).toBe(elsewhere)
  const fresh = folder()
  writeFileSync(join(fresh, 'settings.json'), elsewhere)
  expect(await startPortalOfProfile(fresh)).toBeNull()
})

test('a damaged file is kept aside', async () => {
  const where = folder()
  // JSON cut off in the middle, as after a broken write. The start must succeed and leave one file
  // with 'damaged' in its name.
  writeFileSync(join(where, 'accounts.json'), '{"accounts": [')
  await start(where)
  expect(readdirSync(where).filter((name) => name.includes('damaged'))).toHaveLength(1)
})

test('the pages show a person their own account, in their language, and nothing unescaped', async () => {
  const portal = await start()
  const visit = async (path: string, options: RequestInit = {}) => {
    // Redirects are not followed, so the 303 and the cookie it sets can be examined.
    const answer = await fetch(portal.address + path, { redirect: 'manual', ...options })
    return { status: answer.status, headers: answer.headers, text: await answer.text() }
  }
  await signUp(portal.address, EMAIL, PASSWORD, '<b>Ana</b>')
  // French weighs 1 but is not spoken here, so Spanish with 0.8 comes before English with 0.5. The
  // next request shows that idioma in the address outweighs the header.
  const page = await visit('/portal/', { headers: { 'Accept-Language': 'fr, es-AR;q=0.8, en;q=0.5' } })
  expect(page.text).toContain('Contraseña')
  const asked = await visit('/conta/registrar?idioma=en', { headers: { 'Accept-Language': 'es' } })
  expect(asked.text).toContain('Create account')

  const form = /name="form" value="([^"]+)"/.exec(page.text)![1]!
  const body = new URLSearchParams({ form, email: EMAIL, password: PASSWORD })
  // Uses the same form key as the sign-in after it, which works only if the refusal has not used
  // the key up. The last line sends the key once more and gets 422.
  const foreign = await visit('/portal', { method: 'POST', body, headers: { Origin: 'http://127.0.0.1:1' } })
  expect(foreign.status).toBe(403)
  const signedIn = await visit('/portal', { method: 'POST', body })
  expect(signedIn.status).toBe(303)
  // A browser sends back just the name and value, the part before the first semicolon.
  const headers = { Cookie: signedIn.headers.get('set-cookie')!.split(';')[0]! }
  expect((await visit('/portal', { headers })).text).toContain('&lt;b&gt;Ana&lt;/b&gt;')
  expect((await visit('/portal', { method: 'POST', body })).status).toBe(422)
})

test('the documentation names buttons and screens as the application does', () => {
  IDIOMAS.forEach((idioma, i) => {
    // Wrapped in the same quotation marks that the search below keeps, so a name must equal a
    // whole text of the application, not a part of one. The index i relies on IDIOMAS having the
    // order of Text: pt, en, es.
    const own = new Set(Object.values(catalogueOf(idioma)!).map((text) => `“${text}”`))
    // A step with no quoted name gives null, which is in no catalogue, so it fails the test as
    // well.
    const names = STUDY.flatMap(({ text }) => text[i]!.match(/“[^”]+”/g)!)
    expect(names.filter((name) => !own.has(name))).toEqual([])
  })
})

test('the language is the first one wanted that we speak', () => {
  // Covers the default for an empty header and for languages not spoken, a region cut off in
  // en-GB, and weights that outrank position: en with 0.2 wins over pt with 0.1.
  const cases = {
    '': 'pt',
    es: 'es',
    'en-GB,en;q=0.9': 'en',
    'fr,de;q=0.9': 'pt',
    'pt;q=0.1, en;q=0.2': 'en',
  }
  for (const [header, language] of Object.entries(cases)) expect(preferredLanguage(header)).toBe(language)
})
