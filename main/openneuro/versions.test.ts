import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type MadeUpDataset, type StandIn, startStandIn } from '../../e2e/stand-in'
import { createFakeHost } from '../../host/fake'
import { dataOf, useHost } from '../app'
import { normalizeSnapshot } from './normalize'
import { compararVersoes, fixarSnapshot, listSnapshots, montarCitacao } from './versions'

// Vitest lifts this above the imports, so the modules under test get the empty logSearch from the
// start.
vi.mock('../portal', () => ({ logSearch: vi.fn() }))

let standIn: StandIn
beforeAll(async () => {
  standIn = await startStandIn()
  vi.stubEnv('LUMACREST_STAND_IN', standIn.address)
})
afterAll(() => standIn.close())
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  useHost(createFakeHost())
})

/**
 * The three bytes of README are the 3 expected as tamanhoBytes below. Without a date, only the
 * label can decide a version's place in the list.
 */
const version = (tag: string, created = '') => ({ tag, created, files: { README: new Uint8Array(3) } })
/**
 * The stray spaces, the blank author and the resolver's address are there to be removed on the way
 * to the record.
 */
const SLEEP: MadeUpDataset = {
  id: 'ds000001',
  description: {
    Name: ' Sleep ',
    Authors: ['Ana Reis', ' ', 'Rui Sá'],
    License: ' CC0 ',
    DatasetDOI: 'https://doi.org/10.5072/x.v2',
  },
  versions: [version('1.0.0', '2020-01-01T00:00:00Z'), version('2.0.0', '2021-05-01T00:00:00Z')],
}

test('labels are compared number by number', () => {
  const inOrder = ['0.9', '1.0', '1.0.1', '1.9', '1.10', '1.10-beta', 'v1']
  // Sorting is stable, so a comparison that found all labels equal would leave the reversed list
  // as it is and fail here.
  expect(inOrder.toReversed().toSorted(compararVersoes)).toEqual(inOrder)
  // Different texts may be equal: "00" and "0" are both the number 0.
  expect(compararVersoes('1.00', '1.0')).toBe(0)
})

test('versions are listed newest first, without those that could not name a folder', async () => {
  // The last four must be dropped: a parent folder, a blank, a label with a slash and one that is
  // too long.
  const tags = ['1.0.0', '1.0.10', '1.0.9', '..', ' ', 'a/b', 'a'.repeat(65)]
  standIn.publish({ id: 'ds000002', versions: tags.map((tag) => version(tag)) })
  expect(dataOf(await listSnapshots('ds000002')).map(({ tag }) => tag)).toEqual(['1.0.10', '1.0.9', '1.0.0'])
  // Publishing the same id again replaces its versions. Dates outweigh labels: 1, from 2021, comes
  // before 9, from 2020.
  standIn.publish({ id: 'ds000002', versions: [version('9', '2020-01-01'), version('1', '2021-01-01')] })
  expect(dataOf(await listSnapshots('ds000002')).map(({ tag }) => tag)).toEqual(['1', '9'])
  // A dataset whose labels are all refused is told apart from one that doesn't exist.
  standIn.publish({ id: 'ds000002', versions: [version('.')] })
  expect(await listSnapshots('ds000002')).toMatchObject({ code: 'NO_SNAPSHOT' })
  expect(await listSnapshots('ds000009')).toMatchObject({ code: 'NOT_FOUND' })
})

test('the newest version is pinned with everything that a citation needs', async () => {
  standIn.publish(SLEEP)
  // Without a tag the newest is chosen, here by its date in 2021. The spaces around the id are
  // trimmed, and nothing is missing, so pendencias stays empty.
  expect(dataOf(await fixarSnapshot(' ds000001 ', null))).toEqual({
    datasetId: 'ds000001',
    tag: '2.0.0',
    criadoEm: '2021-05-01T00:00:00Z',
    tamanhoBytes: 3,
    origemDaVersao: 'ultimo-no-momento',
    fixadoEm: expect.stringMatching(/^\d{4}-/),
    nome: 'Sleep',
    licenca: 'CC0',
    licencaOrigem: 'dataset_description.json',
    doi: '10.5072/x.v2',
    citacao: {
      texto: 'Ana Reis; Rui Sá (2021). Sleep. OpenNeuro. [Conjunto de dados] doi:10.5072/x.v2',
      autores: ['Ana Reis', 'Rui Sá'],
      titulo: 'Sleep',
      ano: '2021',
      doi: '10.5072/x.v2',
    },
    versoesDisponiveis: ['2.0.0', '1.0.0'],
    pendencias: [],
    snapshotId: 'ds000001:2.0.0',
  })
  expect(await fixarSnapshot('ds000001', '1.0.0')).toMatchObject({
    data: { tag: '1.0.0', origemDaVersao: 'pedido' },
  })
  // The refusal names the versions that could be asked for instead, newest first.
  expect(await fixarSnapshot('ds000001', '3.0.0')).toMatchObject({
    code: 'SNAPSHOT_NOT_FOUND',
    error: expect.stringContaining('2.0.0, 1.0.0'),
  })
})

test('a version that says nothing of itself is pinned, and its record says what is missing', async () => {
  standIn.publish({ id: 'ds000003', description: null, versions: [version('1.0.0')] })
  const { pendencias, citacao, licenca, licencaOrigem } = dataOf(await fixarSnapshot('ds000003', ''))
  // One word stands for each sentence. Their order is that of the array in fixarSnapshot, and the
  // sentence about an unread list must not appear.
  expect(pendencias.map((sentence) => /licença|DOI|autores|nome|data/.exec(sentence)?.[0])).toEqual([
    'licença',
    'DOI',
    'autores',
    'nome',
    'data',
  ])
  expect({ licenca, licencaOrigem, texto: citacao.texto }).toEqual({
    licenca: null,
    licencaOrigem: null,
    texto: null,
  })
})

test('without the list of versions, the one asked for still counts', async () => {
  standIn.publish({ ...SLEEP, unlistable: true })
  const pinned = dataOf(await fixarSnapshot('ds000001', '1.0.0'))
  expect(pinned).toMatchObject({ tag: '1.0.0', versoesDisponiveis: [] })
  // The description is complete, so the unread list is all that is lacking, with the service's
  // reason in the sentence.
  expect(pinned.pendencias).toEqual([expect.stringContaining('(O OpenNeuro recusou a consulta')])
  // With neither a list nor a tag, the choice falls to the latest version that the dataset's own
  // record names.
  expect(await fixarSnapshot('ds000001', null)).toMatchObject({ data: { tag: '2.0.0' } })
  expect(await fixarSnapshot('ds000001', '3.0.0')).toMatchObject({
    code: 'SNAPSHOT_NOT_FOUND',
    error: expect.stringContaining('recusou a consulta'),
  })
})

/**
 * Fields given here replace the defaults, and a null date takes the year away.
 */
const snapshotOf = (description: Record<string, unknown>, created: string | null = '2020-02-01') =>
  normalizeSnapshot({ tag: '1.0', created, description: { Name: 'Pain', Authors: ['A'], ...description } })!
const authors = (count: number) => Array.from({ length: count }, (_, i) => `A${i + 1}`)
const NO_DOI = 'Pain. OpenNeuro. [Conjunto de dados] — versão 1.0, sem DOI declarado pela fonte.'

/**
 * Each row has a snapshot, its expected sentence and its expected DOI. Eight authors are written
 * out and a ninth becomes "e outros". "10.123" has too few digits after the dot and "a b" has a
 * space, so neither counts as a DOI. The last row has no year: the sentence is null, but the DOI
 * remains.
 */
const citations: [unknown, string | null, string | null][] = [
  [snapshotOf({ Authors: authors(8) }), `A1; A2; A3; A4; A5; A6; A7; A8 (2020). ${NO_DOI}`, null],
  [snapshotOf({ Authors: authors(9) }), `A1; A2; A3; A4; A5; A6; A7; A8 e outros (2020). ${NO_DOI}`, null],
  [snapshotOf({ DatasetDOI: 'doi: 10.123/short' }), `A (2020). ${NO_DOI}`, null],
  [snapshotOf({ DatasetDOI: ' DOI:10.5072/a b' }), `A (2020). ${NO_DOI}`, null],
  [
    snapshotOf({ DatasetDOI: 'HTTP://dx.DOI.org/doi:10.5072/ab' }),
    'A (2020). Pain. OpenNeuro. [Conjunto de dados] doi:10.5072/ab',
    '10.5072/ab',
  ],
  [snapshotOf({ DatasetDOI: '10.5072/ab' }, null), null, '10.5072/ab'],
]
test.each(citations)('a citation names what is known, and nothing else (%#)', (snapshot, texto, doi) => {
  expect(montarCitacao(snapshot as ReturnType<typeof snapshotOf>)).toMatchObject({ texto, doi })
})
