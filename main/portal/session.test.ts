import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createFakeHost, type FakeHost, type FakeHostOptions } from '../../host/fake'
import { startPortal } from '../../portal'
import { signUp } from '../../portal/sign-up'
import type { AuthStatus } from '../../shared/account'
import { updateSettings, useHost } from '../app'
import {
  accountRequest,
  checkPortal,
  fetchHistory,
  getStatus,
  logDownload,
  login,
  logout,
  logSearch,
  refresh,
} from '.'
import { readExpiry, readUser } from './answers'
import { pendingCount } from './history'
import { type ScriptedPortal, scriptedPortal } from './scripted-portal'

const DAY_MS = 86_400_000
const NOW = Date.parse('2026-03-01T12:00:00Z')
const user = { id: 7, email: 'ana@lab.br', name: 'Ana Souza' }

let portal: ScriptedPortal
let host: FakeHost
let folder: string

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW })
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  portal = await scriptedPortal()
  portal.answer('/auth/login', [200, { token: 't1', refresh_token: 'r1', user }])
  portal.answer('/auth/me', [200, {}])
  host = createFakeHost()
  folder = host.folder('userData')
  start()
  updateSettings({ portalUrl: portal.address })
})
afterEach(() => {
  vi.useRealTimers()
  portal.close()
})

/** Starts the back end anew on the same profile. */
function start(options: FakeHostOptions = {}) {
  host = createFakeHost({ folders: { userData: folder }, ...options })
  host.createWindow({} as never)
  useHost(host)
}

const signIn = (remember = true) => login(' ana@lab.br ', ' uma senha ', remember)
const later = (days: number) => vi.setSystemTime(NOW + days * DAY_MS)
const savedFile = () => readFileSync(join(folder, 'session.json'), 'utf8')
const reason = (status: AuthStatus) => (status.state === 'signed-out' ? status.reason : 'signed in')
const published = () => host.sent.filter(({ channel }) => channel === 'evt:auth').length

describe('signing in', () => {
  test('sends what was typed and answers the account', async () => {
    expect(await signIn()).toEqual({
      ok: true,
      data: {
        state: 'signed-in',
        session: {
          user: { ...user, institution: null, researchArea: null, createdAt: null },
          lastVerifiedAt: new Date(NOW).toISOString(),
          expiresAt: new Date(NOW + DAY_MS).toISOString(),
          offline: false,
          offlineDaysLeft: 7,
          portalUrl: portal.address,
        },
      },
    })
    expect(portal.received[0]?.body).toMatchObject({
      email: 'ana@lab.br',
      password: ' uma senha ',
      app_version: '1.0.0',
    })
    expect(published()).toBe(1)
  })

  test.each([
    ['', 'x'],
    ['ana@lab.br', ''],
    ['ana@lab.br', 'x'.repeat(257)],
    ['ana@lab.b', 'x'],
    ['ana@x.lab.b', 'x'],
    ['ana @lab.br', 'x'],
    ['ana@lab@x.br', 'x'],
    ['user@localhost', 'x'],
  ])('asks nobody about %j', async (email, password) => {
    expect(await login(email, password, false)).toMatchObject({ ok: false, code: 'invalid-input' })
    expect(portal.received).toEqual([])
  })

  test('needs a token and an e-mail in the answer', async () => {
    portal.answer('/auth/login', [200, { token: 'x', user: {} }], [200, { user }])
    expect(await signIn()).toMatchObject({ ok: false, code: 'invalid-response' })
    expect(await signIn()).toMatchObject({ ok: false, code: 'invalid-response' })
    expect(getStatus()).toEqual({ state: 'signed-out' })
  })

  test('reads users and dates as portals write them', () => {
    expect(readUser({ id: '42', email: 'ana@lab.br', research_area: ' fMRI ', created_at: 2020 })).toEqual({
      id: 42,
      name: 'ana',
      email: 'ana@lab.br',
      institution: null,
      researchArea: 'fMRI',
      createdAt: '2020',
    })
    const inADay = new Date(NOW + DAY_MS).toISOString()
    expect(
      [1_700_000_000, 1_700_000_000_000, '2026-01-31', 1e300, 'amanhã', -1, null].map(readExpiry),
    ).toEqual([
      '2023-11-14T22:13:20.000Z',
      '2023-11-14T22:13:20.000Z',
      '2026-01-31T00:00:00.000Z',
      inADay,
      inADay,
      inADay,
      inADay,
    ])
  })
})

describe('the next start', () => {
  test('goes on with a remembered session, whose tokens are not readable on disk', async () => {
    await signIn()
    expect(savedFile()).not.toMatch(/"t1"|"r1"/)
    start()
    expect(getStatus()).toMatchObject({ state: 'signed-in', session: { user, offline: false } })
    await refresh()
    expect(portal.received.at(-1)).toMatchObject({
      call: 'GET /auth/me',
      headers: { authorization: 'Bearer t1' },
    })
  })

  test('asks again after a sign-in that was not to be remembered, or a sign-out', async () => {
    await signIn(false)
    start()
    expect(getStatus()).toEqual({ state: 'signed-out' })
    await signIn()
    await logout()
    expect(portal.received.at(-1)).toMatchObject({ call: 'POST /auth/logout', body: {} })
    expect(reason(getStatus())).toBe('Você saiu da sua conta.')
    start()
    expect(getStatus()).toEqual({ state: 'signed-out' })
  })

  test('asks again where the system keeps no secrets, and the sign-in says so', async () => {
    start({ keepsSecrets: false })
    expect(await signIn()).toMatchObject({ ok: true, data: { state: 'signed-in', notRemembered: true } })
    expect(savedFile()).not.toContain('t1')
    start({ keepsSecrets: false })
    expect(getStatus()).toEqual({ state: 'signed-out' })
  })

  test('encrypts the tokens of a file that has them in clear', async () => {
    const lastVerifiedAt = new Date(NOW).toISOString()
    writeFileSync(
      join(folder, 'session.json'),
      JSON.stringify({ encrypted: false, token: 'clear', user, lastVerifiedAt, portalUrl: portal.address }),
    )
    start()
    expect(getStatus().state).toBe('signed-in')
    expect(savedFile()).not.toContain('clear')
  })

  test.each([
    [
      'the grace is over',
      () => later(7),
      'Sua conta ficou mais de 7 dias sem contato com o portal. Entre novamente.',
    ],
    [
      'the clock was set back by months',
      () => later(-90),
      'Sua conta ficou mais de 7 dias sem contato com o portal. Entre novamente.',
    ],
    [
      'the portal is another',
      () => updateSettings({ portalUrl: 'https://outro.lab.br' }),
      'O endereço do portal mudou. Entre com sua conta no portal novo.',
    ],
  ])('asks again when %s', async (_, change, expected) => {
    await signIn()
    change()
    start()
    expect(reason(getStatus())).toBe(expected)
    expect(portal.calls()).toEqual(['POST /auth/login'])
  })
})

test('a session whose key the system lost is given up', async () => {
  await signIn()
  start()
  host.secrets.restore = () => {
    throw new Error('no such key')
  }
  expect(reason(getStatus())).toBe('O sistema não devolveu a sessão guardada. Entre novamente.')
  start()
  expect(getStatus()).toEqual({ state: 'signed-out' })
})

test('the portal that comes with the application serves an account from sign-up to sign-out', async () => {
  const own = await startPortal(join(folder, 'portal'))
  updateSettings({ portalUrl: own.address })
  expect(await checkPortal(own.address)).toEqual({ ok: true, data: { reachable: true, version: '1' } })
  await signUp(own.address, 'ana@lab.br', ' uma senha ')
  expect(await login('ana@lab.br', 'uma senha', true)).toMatchObject({ ok: false, code: 'http-401' })
  // Another user of this computer, who can have the portal sign texts, but not read its folder.
  const guess = async () => {
    const body = JSON.stringify({ email: 'ana@lab.br', password: 'x' })
    const signed = await fetch(own.address, { headers: { 'lumacrest-portal': `application ${body}` } })
    const proof = signed.headers.get('lumacrest-portal')!
    const headers = { 'Content-Type': 'application/json', 'lumacrest-application': proof }
    return (await fetch(`${own.address}/api/v1/auth/login`, { method: 'POST', headers, body })).status
  }
  for (let attempt = 1; attempt <= 10; attempt++) expect(await guess()).toBe(401)
  expect(await guess()).toBe(429)
  expect(await signIn()).toMatchObject({ ok: true })
  start()
  expect(await refresh()).toMatchObject({ session: { user: { name: 'Ana Souza' }, offline: false } })
  logSearch({ q: 'memória' }, 3)
  logDownload({ datasetId: 'ds000117', filename: 'README' })
  await expect.poll(pendingCount).toBe(1)
  await fetchHistory()
  await expect.poll(pendingCount).toBe(0)
  expect(await fetchHistory()).toMatchObject({
    data: {
      searches: [{ query: 'memória', results_count: 3 }],
      downloads: [{ dataset_id: 'ds000117', kind: 'file' }],
    },
  })
  await logout()
  expect(getStatus().state).toBe('signed-out')
  await own.close()
})

describe('revalidation', () => {
  beforeEach(() => signIn())

  test('without its portal the session lives on its grace days', async () => {
    portal.answer('/auth/me', [404])
    later(2)
    expect(await refresh()).toMatchObject({ session: { offline: true, offlineDaysLeft: 5 } })
    const before = published()
    await refresh()
    expect(published()).toBe(before)
    later(6.9)
    portal.answer('/auth/me', [200, { user: { ...user, name: 'Ana Lima' } }])
    expect(await refresh()).toMatchObject({
      session: { offline: false, offlineDaysLeft: 7, user: { name: 'Ana Lima' } },
    })
    portal.close()
    later(13.9)
    expect(reason(await refresh())).toMatch(/^Você usou os 7 dias/)
  })

  test('a refused token is renewed once, however many ask', async () => {
    portal.answer('/auth/me', [401])
    portal.answer('/auth/refresh', [200, { token: 't2' }], [401])
    const [first, second] = await Promise.all([refresh(), refresh()])
    expect(first).toMatchObject({ state: 'signed-in', session: { user, offline: false } })
    expect(second).toEqual(first)
    expect(portal.calls()).toEqual(['POST /auth/login', 'GET /auth/me', 'POST /auth/refresh'])
    expect(portal.received.at(-1)).toMatchObject({ body: { refresh_token: 'r1' } })
    expect(portal.received.at(-1)?.headers).not.toHaveProperty('authorization')
    // That answer brought no new renewal token.
    expect(reason(await refresh())).toBe('Sua sessão expirou. Entre novamente.')
  })

  test.each([
    [503, 'signed in'],
    [401, 'O portal encerrou sua sessão. Entre novamente.'],
    [200, 'O portal não renovou sua sessão. Entre novamente.'],
  ])('a renewal answered with %i', async (status, expected) => {
    portal.answer('/auth/me', [401])
    portal.answer('/auth/refresh', [status])
    expect(reason(await refresh())).toBe(expected)
  })

  test('a late answer does not touch a newer session', async () => {
    portal.answer('/auth/me', [401])
    portal.answer('/auth/refresh', [401])
    const late = refresh()
    await Promise.all([signIn(), late])
    expect(getStatus().state).toBe('signed-in')
  })

  test('tokens go to no other portal', async () => {
    const other = await scriptedPortal()
    updateSettings({ portalUrl: other.address })
    expect(await refresh()).toMatchObject({ state: 'signed-in', session: { offline: true } })
    expect(await accountRequest('/assistente/status')).toMatchObject({ ok: false, code: 'network' })
    await logout()
    expect(other.received).toEqual([])
    other.close()
  })
})

describe('the history', () => {
  const searches = () => portal.received.filter(({ call }) => call === 'POST /history/search')
  const queries = () => searches().map(({ body }) => (body as { query: string }).query)
  const settled = (n: number) => expect.poll(pendingCount).toBe(n)

  test('says nothing without an account, or when the person wants none', async () => {
    logSearch({ q: 'a' }, 1)
    await signIn()
    updateSettings({ syncHistoryWithPortal: false })
    logSearch({ q: 'b' }, 1)
    expect(pendingCount()).toBe(0)
    updateSettings({ syncHistoryWithPortal: true })
    portal.answer('/history/search', [201, {}])
    logSearch({ q: ` c\n${'d'.repeat(600)}`, modality: 'eeg' }, 2_500_000)
    await settled(0)
    expect(searches().map(({ body }) => body)).toEqual([
      { query: `c ${'d'.repeat(498)}`, modality: 'eeg', results_count: 1_000_000 },
    ])
  })

  test('keeps the last twenty while the portal is away, and drops only what it refuses', async () => {
    await signIn()
    portal.answer('/history/search', [503])
    for (let i = 1; i <= 25; i++) logSearch({ q: String(i) }, i)
    await expect.poll(searches).toHaveLength(1)
    // The refusal has been read once a later request is answered.
    await accountRequest('/assistente/status')
    expect(pendingCount()).toBe(20)
    portal.received.length = 0
    portal.answer('/history/search', [422], [204])
    logSearch({ q: 'novo' }, 0)
    await settled(0)
    expect(queries()).toEqual([...Array.from({ length: 19 }, (_, i) => String(i + 7)), 'novo'])
  })

  test('is never sent under another account', async () => {
    await signIn()
    portal.answer('/history/search', [401])
    logSearch({ q: 'da Ana' }, 1)
    await expect.poll(searches).toHaveLength(1)
    await signIn()
    expect(pendingCount()).toBe(0)
  })
})
