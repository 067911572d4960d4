import { appendFileSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { paths, useHost } from '../app'
import { abrirJornal, apagarJornal, createJournal, listarJornais } from './journal'

const folder = () => join(paths.userDataDir(), 'estudos')
const file = (name = 'a.ndjson') => join(folder(), name)
const event = (tipo: string, dados = {}) => ({ tipo, dados })
const kinds = async (id = 'a') => (await abrirJornal(id)).eventos().map(({ seq, tipo }) => `${seq} ${tipo}`)
/** What the next start of the application finds. */
const restart = () => useHost(createFakeHost({ folders: { userData: paths.userDataDir() } }))

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  useHost(createFakeHost())
  mkdirSync(folder())
})

test('lines that are no events stay in the file, and the others are counted anew', async () => {
  const lines = [
    '{"seq":7,"tipo":"x","dados":[]}',
    '',
    '[1]',
    '{}',
    '{"tipo":""}',
    '{"seq":3,"ts":"t","tipo":"y"}',
  ]
  writeFileSync(file(), lines.join('\n'))
  const journal = await abrirJornal('a')
  expect(journal.eventos()).toEqual([
    { v: 1, seq: 1, ts: '1970-01-01T00:00:00.000Z', tipo: 'x', dados: {} },
    { v: 1, seq: 2, ts: 't', tipo: 'y', dados: {} },
  ])
  journal.acrescentarVarios([event('z')])
  expect(readFileSync(file(), 'utf8')).toMatch(`${lines.join('\n')}\n{"v":1,"seq":3,`)
})

test('after a torn write, the next event is not lost', async () => {
  await createJournal('a', [event('x')])
  appendFileSync(file(), '{"v":1,"seq":2,"ti')
  restart()
  ;(await abrirJornal('a')).acrescentarVarios([event('y'), event('z')])
  restart()
  expect(await kinds()).toEqual(['1 x', '2 y', '3 z'])
})

test('events are written all or not at all', async () => {
  await createJournal('a', [event('x')])
  const journal = await abrirJornal('a')
  const large = event('y', { texto: 'é'.repeat(2 ** 21) })
  expect(() => journal.acrescentarVarios([event('y'), large])).toThrow('dados demais')
  await expect(createJournal('b', [event('x'), large])).rejects.toThrow('dados demais')
  expect(readdirSync(folder())).toEqual(['a.ndjson'])

  // Without its first events, a journal would be no cohort.
  rmSync(file())
  expect(() => journal.acrescentarVarios([event('y')])).toThrow('ENOENT')
  expect(await kinds()).toEqual(['1 x'])
})

test('a compaction leaves every older copy, and the journal when it fails', async () => {
  await createJournal('a', [event('x'), event('y')])
  const journal = await abrirJornal('a')
  mkdirSync(file('a.ndjson.tmp'))
  journal.compactar({ nome: 'n' })
  expect(await kinds()).toEqual(['1 x', '2 y'])
  expect(readdirSync(folder())).toEqual(['a.ndjson', 'a.ndjson.tmp'])
  rmSync(file('a.ndjson.tmp'), { recursive: true })

  journal.compactar({ nome: 'n' })
  journal.acrescentarVarios([event('z')])
  journal.compactar({ nome: 'm' })
  restart()
  expect((await abrirJornal('a')).eventos()).toMatchObject([{ dados: { ate: 2, estado: { nome: 'm' } } }])
  const copies = ['a.ndjson.ate-2.ndjson', 'a.ndjson.ate-2-2.ndjson']
  expect(copies.map((copy) => readFileSync(file(copy), 'utf8').split('\n').length)).toEqual([3, 3])
  expect(listarJornais()).toEqual(['a'])
})

test('a removed journal is kept aside, and its id begins anew', async () => {
  for (const id of ['b', 'a']) await createJournal(id, [event('x')])
  writeFileSync(file('-a.ndjson'), '')
  expect(listarJornais()).toEqual(['a', 'b'])
  await abrirJornal('a')
  expect([apagarJornal('a'), apagarJornal('a')]).toEqual([true, false])
  expect(await kinds()).toEqual([])
  expect(listarJornais()).toEqual(['b'])
  expect(readdirSync(folder()).filter((name) => name.startsWith('a.ndjson.removido-'))).toHaveLength(1)
})

test('an id that cannot name a file stands for one that can', async () => {
  await createJournal('../x', [event('x')])
  await createJournal(' ', [event('y')])
  expect(listarJornais()).toEqual([expect.stringMatching(/^e-[0-9a-f]{24}$/), expect.stringMatching(/^e-/)])
  expect(await kinds('../x')).toEqual(['1 x'])
})
