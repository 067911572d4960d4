import { afterEach, expect, test, vi } from 'vitest'
import { sendRequest } from './network'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})

const cases = [
  {
    standIn: 'http://127.0.0.1:4000',
    address: 'https://hub.example:8443/a%20b?v=1',
    goesTo: 'http://127.0.0.1:4000/hub.example:8443/a%20b?v=1',
  },
  { standIn: 'http://127.0.0.1:4000', address: 'http://portal.example/login' },
  { standIn: 'http://127.0.0.1.example', address: 'https://hub.example/a' },
  { standIn: 'https://127.0.0.1:4000', address: 'https://hub.example/a' },
  { standIn: '', address: 'https://hub.example/a' },
]
for (const { standIn, address, goesTo = address } of cases) {
  test(`with the stand-in "${standIn}", ${address} is asked at ${goesTo}`, async () => {
    vi.stubEnv('LUMACREST_STAND_IN', standIn)
    const fetch = vi.fn(async () => new Response())
    vi.stubGlobal('fetch', fetch)
    await sendRequest(address)
    expect(fetch).toHaveBeenCalledWith(goesTo, undefined)
  })
}
