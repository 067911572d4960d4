import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import texts from '../../shared/i18n/textos/erro/acervo'
import { useHost, useSender } from '../app'
import { gql, looksLikeNotFound } from './client'

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  useHost(createFakeHost())
})

const withCause = (message: string) => new TypeError('fetch failed', { cause: new Error(message) })
const outcomes: [string, () => Response, string, RegExp][] = [
  ['a status', () => new Response('{"data":{}}', { status: 502 }), 'HTTP_502', /502/],
  ['a page', () => new Response('<html>'), 'BAD_JSON', /formato/],
  ['null', () => Response.json(null), 'EMPTY_RESPONSE', /vazia/],
  ['a list', () => Response.json([]), 'EMPTY_RESPONSE', /vazia/],
  ['no data', () => Response.json({ data: null }), 'NO_DATA', /sem dados/],
  [
    'data beside errors',
    () =>
      Response.json({ data: { a: 1 }, errors: [{ message: 'No access', path: ['a', 0] }, { message: 'x' }] }),
    'GRAPHQL',
    /recusou a consulta: No access$/,
  ],
  ['an error without a message', () => Response.json({ errors: [{}] }), 'GRAPHQL', /sem dizer o motivo/],
  [
    'no network',
    () => {
      throw withCause('getaddrinfo ENOTFOUND openneuro.org')
    },
    'NETWORK',
    /\(getaddrinfo ENOTFOUND openneuro\.org\)/,
  ],
]
test.each(outcomes)('%s is a failure that says what is wrong', async (_, reply, code, sentence) => {
  useSender(async () => reply())
  expect(await gql('{ a }')).toEqual({ ok: false, code, error: expect.stringMatching(sentence) })
})

test('the limit of time also covers the body', async () => {
  const limit = new AbortController()
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(limit.signal)
  useSender(async (_, init) => {
    const body = new ReadableStream({
      start: (stream) => init!.signal!.addEventListener('abort', () => stream.error(new Error('aborted'))),
      // The headers have arrived, and the body is awaited.
      pull: () => limit.abort(),
    })
    return new Response(body)
  })
  expect(await gql('{ a }')).toMatchObject({ ok: false, code: 'TIMEOUT' })
})

test('only the repository says that something does not exist, never a sentence of ours', () => {
  expect(looksLikeNotFound('Refused: Dataset ds1 DOES NOT exist.')).toBe(true)
  expect(Object.values(texts).flat().filter(looksLikeNotFound)).toEqual([])
})
