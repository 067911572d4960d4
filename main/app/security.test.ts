/*
 * Checks the page guards of the security module against a fake host, which tells whether a
 * navigation, window, guest or permission is let through and records what went to the browser.
 * Each call of `guarded` makes a new host, so the recorded addresses start empty. The host has to
 * be in use before the guards are configured, since they look up the current one when called.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { useHost } from '.'
import { configurarPermissoes, configurarPoliticaDeConteudo, configurarSeguranca } from './security'

afterEach(() => {
  vi.unstubAllEnvs()
})

function guarded(packaged: boolean) {
  const host = createFakeHost({ facts: { packaged } })
  useHost(host)
  configurarSeguranca()
  configurarPoliticaDeConteudo()
  configurarPermissoes()
  host.createWindow({ title: '', width: 1, height: 1, minWidth: 1, minHeight: 1, backgroundColor: '' })
  return { host }
}

test('pages stay inside the application, and only https leads out', () => {
  vi.stubEnv('LUMACREST_DEV_SERVER', 'http://localhost:5173')
  // Origins are compared whole, so another port or a longer host name that starts alike is
  // refused. The blob address is refused by its scheme, although its origin is the application's
  // own.
  const cases = [
    { address: 'http://127.0.0.1:20000/#/painel', allowed: true },
    { address: 'devtools://devtools/bundled/inspector.html', allowed: true },
    { address: 'http://localhost:5173/', allowed: 'in development' },
    { address: 'http://127.0.0.1:20001/', allowed: false },
    { address: 'http://127.0.0.1:20000.example.org/', allowed: false },
    { address: 'blob:http://127.0.0.1:20000/0b1f', allowed: false },
    { address: 'file:///etc/passwd', allowed: false },
    { address: 'https://example.org/', allowed: false },
    { address: 'not an address', allowed: false },
  ]
  for (const packaged of [true, false]) {
    const { host } = guarded(packaged)
    for (const { address, allowed } of cases) {
      const expected = allowed === true || (allowed === 'in development' && !packaged)
      expect([address, host.allows('navigate', address)]).toEqual([address, expected])
      expect([address, host.allows('redirect', address)]).toEqual([address, expected])
    }
    // Once for the navigation and once for the redirect; the other refused addresses are handed to
    // `openExternalUrl` too, but must not come out.
    expect(host.opened.addresses).toEqual(['https://example.org/', 'https://example.org/'])
    expect(host.allows('windowOpen', 'https://example.org/doc')).toBe(false)
    expect(host.opened.addresses.at(-1)).toBe('https://example.org/doc')
    expect(host.allows('attachGuest')).toBe(false)
  }
})

test('a packaged build answers with its own content policy alone', () => {
  const headers = { 'content-security-policy': ['none'], 'X-Other': ['kept'] }
  expect(guarded(false).host.responseHeaders(headers)).toEqual(headers)
  // The lower-case header has to go, or the answer would carry the policy under both spellings.
  expect(guarded(true).host.responseHeaders(headers)).toEqual({
    'X-Other': ['kept'],
    'Content-Security-Policy': [expect.stringMatching(/^default-src 'self'; .*worker-src 'self' blob:$/)],
  })
})

test('pages get three permissions', () => {
  const { host } = guarded(true)
  const names = ['fullscreen', 'pointerLock', 'clipboard-sanitized-write', 'clipboard-read', 'media']
  expect(names.map((name) => host.permits(name))).toEqual(
    [true, true, true, false, false].map((granted) => ({ request: granted, check: granted })),
  )
})
