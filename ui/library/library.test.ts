/*
 * Checks the library's helpers against a fixed set of five cards: search, filters, grouping and
 * counts first, then the texts for inputs, parameters and tags. The cards go once through
 * catalogOf, and each search runs filterCards and then groupCards over that one catalogue. Nothing
 * is rendered, and the expected texts are the Portuguese ones that t and tn give here.
 */
import { expect, test } from 'vitest'
import type { ModelCatalogEntry } from '../../shared/models'
import type { RScriptMeta, ScriptParam } from '../../shared/scripts'
import { isUrl, t, tn } from '../shell'
import { catalogOf, countsOf, filterCards, groupCards, NO_FILTERS } from './catalog'
import {
  formatDefault,
  kindsLabel,
  paragraphs,
  paramHelp,
  quantityLabel,
  semEtiquetasDeModelo,
} from './words'

/**
 * The cast skips the check against RScriptMeta, so a card need hold just what these tests read.
 * Without a title it takes its id as one.
 */
const card = (id: string, category: string, title = id, more: Partial<RScriptMeta> = {}) =>
  ({
    id,
    category,
    title,
    summary: '',
    tags: [],
    packages: [],
    builtin: true,
    params: [],
    inputs: { kinds: [], min: 1, max: 1, label: '' },
    ...more,
  }) as unknown as RScriptMeta

const cards = [
  card('zeta', 'qualidade', 'Zeta'),
  card('comparacao-grupos', 'estatistica'), // its names come from the catalogues
  card('regressao', 'estatistica', 'Regressão de Cox', { packages: ['survival'], tags: ['wmh-synthseg'] }),
  card('arvore', 'qualidade', 'Árvore', { builtin: false }),
  card('estranha', 'astrologia', 'Regressão a vidas passadas'),
]
const catalog = catalogOf(t, cards)
/**
 * Flattens the groups to one string, "key: id id", so an expectation fixes the order of groups and
 * cards as well as their choice. A null installed stays null, which is not the same as an empty
 * set.
 */
const found = (filters = {}, installed: string[] | null = null) =>
  groupCards(filterCards(catalog, { ...NO_FILTERS, ...filters }, installed && new Set(installed)))
    .flatMap((group) => [`${group.key}:`, ...group.cards.map(({ id }) => id)])
    .join(' ')

// Accents, case and extra spaces don't count, and each word must be found in the same card:
// "regressao" and "grupos" both match some card, yet together they match none. The unknown
// category "astrologia" comes out under "outras".
test.each([
  ['Comparação entre grupos', 'estatistica: comparacao-grupos'],
  ['comparacao  GRUPOS', 'estatistica: comparacao-grupos'],
  ['comparison groups', 'estatistica: comparacao-grupos'],
  ['comparación', 'estatistica: comparacao-grupos'],
  ['regressao', 'estatistica: regressao outras: estranha'],
  ['synthseg', 'estatistica: regressao'],
  ['regressao grupos', ''],
])('looking for "%s"', (query, ids) => {
  expect(found({ query })).toBe(ids)
})

test('groups, filters and counts', () => {
  expect(found({ query: ' ' })).toBe(
    'qualidade: arvore zeta estatistica: comparacao-grupos regressao outras: estranha',
  )
  expect(found({ categories: ['estatistica', 'qualidade'], query: 'e' })).not.toContain('outras')
  expect(found({ onlyRunnable: true }, ['stats'])).not.toContain('regressao')
  expect(found({ onlyRunnable: true }, ['survival'])).toContain('regressao')
  // While the packages are unchecked no card passes as runnable, not even those that need none.
  expect(found({ onlyRunnable: true })).toBe('')
  // With an empty set the four cards without packages are ready, and "regressao", which needs
  // survival, is not.
  expect(countsOf(t, tn, cards, new Set())).toBe(
    '5 análises disponíveis · 4 prontas para executar agora · 1 cópia sua',
  )
  expect(countsOf(t, tn, cards.slice(0, 1), null)).toBe('1 análise disponível')
})

// Bounds are rounded and then put in order: 1.5 becomes 2, -1 becomes 0, and a maximum of 1 under
// a minimum of 3 is raised to 3.
test.each([
  [0, null, 'Qualquer quantidade de arquivos'],
  [-1, null, 'Qualquer quantidade de arquivos'],
  [1, null, 'Pelo menos 1 arquivo'],
  [1.5, null, 'Pelo menos 2 arquivos'],
  [0, 0, 'Não recebe arquivos de entrada'],
  [2, 2, 'Exatamente 2 arquivos'],
  [3, 1, 'Exatamente 3 arquivos'],
  [0, 1, 'Até 1 arquivo'],
  [2, 4, 'De 2 a 4 arquivos'],
])('inputs from %j to %j: %s', (min, max, text) => {
  expect(quantityLabel(t, tn, { kinds: [], min, max, label: '' })).toBe(text)
})

test('what a card says of its parameters, inputs and tags', () => {
  const param = (more: Partial<ScriptParam>): ScriptParam => ({
    name: 'p',
    label: 'P',
    type: 'number',
    ...more,
  })
  // Zero must come out as a value, while undefined, an empty list and a blank string come out as a
  // dash.
  const defaults = [undefined, true, [], ['a', 'b'], 0, 0.05, 2.5e5, '  ']
  expect(defaults.map((value) => formatDefault(t, param({ default: value })))).toEqual([
    '—',
    'Sim',
    '—',
    'a, b',
    '0',
    '0,05',
    '2,50e+5',
    '—',
  ])
  expect(paramHelp(t, param({ help: 'Limiar', min: 0, max: 1, required: true }))).toBe(
    'Limiar Faixa: 0 a 1. Obrigatório.',
  )
  expect(paramHelp(t, param({ max: 10 }))).toBe('Faixa: — a 10.')
  expect(paramHelp(t, param({}))).toBe('—')
  expect(kindsLabel(t, { kinds: ['nifti', 'dicom'], min: 1, max: 1, label: '' })).toBe('Volume NIfTI · DICOM')

  const model = { id: 'wmh-synthseg' } as ModelCatalogEntry
  expect(semEtiquetasDeModelo(['T1', ' WMH-SynthSeg '], [model])).toEqual(['T1'])
  // A line of spaces parts two paragraphs, but a single line break stays inside one.
  expect(paragraphs('Um\nainda um\n  \n\nDois\n')).toEqual(['Um\nainda um', 'Dois'])
  expect([' HTTPS://a.b', 'doi.org/10.1'].map(isUrl)).toEqual([true, false])
})
