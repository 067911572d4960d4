import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { envelope, updateSettings, useHost } from '../app'
import { buildApiUrl, checkPortal, portalRequest } from './client'
import { isAuthError, isOfflineError } from './failures'
import { type ScriptedPortal, scriptedPortal } from './scripted-portal'

let portal: ScriptedPortal
const ask = (...call: Parameters<typeof portalRequest>) => envelope(() => portalRequest(...call))

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  useHost(createFakeHost())
  portal = await scriptedPortal()
  updateSettings({ portalUrl: portal.address })
})
afterEach(() => portal.close())

test('a call says who asks, in which language, and nothing of where from', async () => {
  portal.answer('/x', [204])
  expect(await ask('x', { json: { a: 1 }, token: 'secret' })).toEqual({ ok: true, data: null })
  expect(portal.received[0]).toMatchObject({
    call: 'POST /x',
    body: { a: 1 },
    headers: {
      'content-type': 'application/json',
      accept: 'application/json',
      'accept-language': 'pt',
      'user-agent': 'TrevalionLumacrest/1.0.0',
      authorization: 'Bearer secret',
    },
  })
  expect(portal.received[0]?.headers).not.toHaveProperty('origin')
})

const failures: [string, Parameters<ScriptedPortal['answer']>[1], string, string][] = [
  [
    'the portal names the reason',
    [401, { error: '', message: '  Senha \n errada ' }],
    'http-401',
    'Senha errada',
  ],
  ['a long reason is cut', [500, { detail: 'a'.repeat(400) }], 'http-500', `${'a'.repeat(300)}…`],
  ['a page instead of a reason', [401, '<html>'], 'http-401', 'E-mail ou senha incorretos.'],
  ['any other status', [418, [{ error: 'x' }]], 'http-418', 'O portal respondeu com um erro (418).'],
  [
    'a page instead of data',
    [200, '<html>'],
    'invalid-response',
    'A resposta não veio no formato do portal. Confira o endereço.',
  ],
  [
    'more than any portal has to say',
    [200, `"${'a'.repeat(2 ** 24)}"`],
    'invalid-response',
    'A resposta não veio no formato do portal. Confira o endereço.',
  ],
  ['no answer', null, 'timeout', 'O portal não respondeu em 1 s. Tente novamente.'],
]
test.each(failures)('%s', async (_, reply, code, error) => {
  portal.answer('/x', reply)
  expect(await ask('/x', reply ? {} : { timeoutMs: 500 })).toEqual({ ok: false, code, error })
})

test('no portal at the address', async () => {
  portal.close()
  expect(await ask('/x')).toMatchObject({
    code: 'network',
    error: expect.stringContaining('não está respondendo'),
  })
})

test('follows a redirect with method and body, but never to another host', async () => {
  const thief = await scriptedPortal()
  thief.answer('/auth/login', [200, {}])
  portal.answer(
    '/auth/login',
    [302, '', { Location: '/api/v1/login' }],
    [307, '', { Location: `${thief.address}/api/v1/auth/login` }],
  )
  portal.answer('/login', [200, { here: true }])
  const json = { password: 'secret' }
  expect(await ask('/auth/login', { json })).toEqual({ ok: true, data: { here: true } })
  expect(portal.received[1]).toMatchObject({ call: 'POST /login', body: json })
  expect(await ask('/auth/login', { json })).toMatchObject({ ok: false, code: 'http-307' })
  expect(thief.received).toEqual([])
  thief.close()
})

const health: [unknown, object][] = [
  [{ ok: 'true' }, { code: 'not-trevalion' }],
  [null, { code: 'not-trevalion' }],
  [
    { ok: true, service: 'Other' },
    { code: 'not-trevalion', error: expect.stringContaining('Other') },
  ],
  [{ ok: true, service: 'trevalion-portal', api_version: 2 }, { data: { reachable: true, version: '2' } }],
  [{ ok: true, apiVersion: {} }, { data: { reachable: true } }],
]
test.each(health)('health %j', async (body, expected) => {
  portal.answer('/health', [200, body])
  expect(await checkPortal(`${portal.address}/api/V1/?x#y`)).toMatchObject(expected)
})

test('only paths of the API are called', () => {
  const base = 'https://a.b/lab'
  expect(
    ['/health', 'health', '/API/v2/x', 'https://c.d/', '/a/../b', ''].map((path) => buildApiUrl(base, path)),
  ).toEqual([`${base}/api/v1/health`, `${base}/api/v1/health`, `${base}/API/v2/x`, '', '', ''])
})

test('what a code means to the caller', () => {
  const codes = [
    'network',
    'timeout',
    'http-408',
    'http-429',
    'http-500',
    'http-401',
    'http-403',
    'http-404',
    'http-5000',
    undefined,
  ]
  expect(codes.filter(isOfflineError)).toEqual(codes.slice(0, 5))
  expect(codes.filter(isAuthError)).toEqual(codes.slice(5, 7))
})
