import { expect, test } from 'vitest'
import { inverterMapa, previaRecodificacao, reverterRecodificacao } from './cohort-recodings'
import { longTable, rolesLike, serializarTabela } from './cohort-tables'
import type { AnalyticTable, CohortCell, DataDictionaryEntry } from './cohorts'

const wide = {
  formato: 'largo',
  unidadeObservacional: 'sessao',
  colunas: ['participante_id', 'pseudonimo', 'sessao_id', 'idade', 'nota'],
  linhas: [
    ['sub-01', 'P1', 'ses-01', 34.5, 'diz "bem",\tvolta'],
    ['sub-02', 'P2', null, null, '"'],
  ],
} as AnalyticTable

test('the long table has a row for each unit and measure', () => {
  expect(longTable(wide)).toMatchObject({
    formato: 'longo',
    colunas: ['participante_id', 'pseudonimo', 'sessao_id', 'variavel', 'valor'],
    linhas: [
      ['sub-01', 'P1', 'ses-01', 'idade', 34.5],
      ['sub-01', 'P1', 'ses-01', 'nota', 'diz "bem",\tvolta'],
      ['sub-02', 'P2', null, 'idade', null],
      ['sub-02', 'P2', null, 'nota', '"'],
    ],
  })
})

test('no quote, separator or line break in a cell moves another', () => {
  expect(serializarTabela(wide).split('\n')).toEqual([
    'participante_id\tpseudonimo\tsessao_id\tidade\tnota',
    'sub-01\tP1\tses-01\t34.5\t"diz ""bem"", volta"',
    'sub-02\tP2\tn/a\tn/a\t""""',
    '',
  ])
  expect(serializarTabela(wide, ',')).toContain('\nsub-01,P1,ses-01,34.5,"diz ""bem"",\tvolta"\n')
})

const values = (of: CohortCell[]) => ({
  participantes: of.map((sexo) => ({ id: '', atributos: { sexo }, sessoes: [] })),
})
const recoding = (mapa: Record<string, string>, variavel = 'sexo') => ({
  variavel,
  variavelDestino: 'sexo_rec',
  mapa,
})

test('what the dictionary calls missing is missing in a recoded column too, unless the map names it', () => {
  const dicionario = [{ nome: 'sexo', codigosAusencia: ['.', '-99'] }] as DataDictionaryEntry[]
  const of = { ...values(['M', '.', -99, null]), dicionario }
  const becomes = (mapa: Record<string, string>) =>
    previaRecodificacao(of, recoding(mapa)).linhas.map(({ de, para }) => [de, para])
  expect(becomes({ M: '0' })).toEqual([
    ['-99', null],
    ['.', null],
    ['M', '0'],
    [null, null],
  ])
  // A cell that held no more than a point is empty once its table is read.
  expect(becomes({ '.': '9', '-99': '8' })).toEqual([
    ['-99', '8'],
    ['.', '9'],
    ['M', 'M'],
    [null, '9'],
  ])
})

test('a preview counts what a recoding changes', () => {
  expect(previaRecodificacao(values(['M', 'F', 'M', null, 'M', 'F']), recoding({ M: '0' }))).toEqual({
    variavel: 'sexo',
    variavelDestino: 'sexo_rec',
    linhas: [
      { de: 'F', para: 'F', n: 2 },
      { de: 'M', para: '0', n: 3 },
      { de: null, para: null, n: 1 },
    ],
    injetor: true,
    naoMapeados: ['F'],
    nAfetados: 3,
  })
  const order = previaRecodificacao(values([10, 'constructor', 2]), recoding({ 2: 'a', 10: 'a' }))
  expect(order).toMatchObject({
    linhas: [{ de: '2' }, { de: '10' }, { para: 'constructor' }],
    injetor: false,
  })
  expect(previaRecodificacao(values(['M']), recoding({}, 'constructor')).linhas).toEqual([
    { de: null, para: null, n: 1 },
  ])
})

test('a recoding is taken back by its map, or by the values that were there', () => {
  expect(reverterRecodificacao(['0', null, 'F'], recoding({ M: '0' }))).toEqual(['M', null, 'F'])
  const merged = recoding({ M: '1', F: '1' })
  expect(inverterMapa(merged.mapa)).toBeNull()
  expect(reverterRecodificacao(['1', '1'], merged, ['M', 'F'])).toEqual(['M', 'F'])
  expect(reverterRecodificacao(['1', '1'], merged, ['M'])).toEqual(['1', '1'])
})

const named = (...roles: [string, string][]) =>
  Object.fromEntries(roles.map(([role, name]) => [role, `/d/sub-01_${name}.nii`]))
test.each([
  ['T1w', named(['T1w', 'T1w'], ['T1w_ce-gd', 'ce-gd_T1w']), ['T1w']],
  ['T1w', named(['T1w_ce-gd', 'ce-gd_T1w']), []],
  ['T1w_run-1', named(['T1w_ce-gd', 'ce-gd_run-1_T1w']), []],
  ['T1w_ce-gd', named(['T1w_ce-gd_run-1', 'ce-gd_run-1_T1w'], ['T1w', 'T1w']), ['T1w_ce-gd_run-1']],
  ['T1w', named(['T1w_run-1', 'run-1_T1w'], ['T1w_run-2', 'run-2_T1w']), ['T1w_run-1', 'T1w_run-2']],
  // As cohorts were stored while contrast told nothing apart.
  ['T1w', named(['T1w', 'ce-gd_T1w']), ['T1w']],
  ['T1w_ce-gd', named(['T1w', 'ce-gd_T1w']), ['T1w']],
])('%s of %j', (papel, arquivos, roles) => expect(rolesLike(arquivos, papel)).toEqual(roles))
