import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { EnvironmentSnapshot } from '../../shared/environment'
import type { JobRecord } from '../../shared/jobs'
import { useHost } from '../app'
import { compararRetratos, type RunSnapshot, retratarExecucao } from './rerun'

const ENVIRONMENT = {
  app: '1',
  r: { versao: '4.2' },
  pacotesR: { ggplot2: '3.4' },
} as unknown as EnvironmentSnapshot

const FIRST: RunSnapshot = {
  estado: 'succeeded',
  metricas: new Map<string, number | string>([
    ['p', 0.1],
    ['grupo', 'A'],
  ]),
  texts: new Map([['Resultado', 'p = 0,1']]),
  arquivos: new Map([
    ['tabela.csv', 'a'],
    ['figuras/fig.PNG', 'b'],
  ]),
  changedSince: [],
  scriptSha: 'c',
  entradas: null,
  alterados: [],
  ambiente: ENVIRONMENT,
}

test.each<[string, Partial<RunSnapshot>, string, RegExp[]]>([
  ['the same', {}, 'identico', []],
  [
    'a number of the same value',
    { metricas: new Map([...FIRST.metricas, ['p', 0.1000000001]]) },
    'equivalente',
    [/“p” era 0.1 /],
  ],
  ['another number', { metricas: new Map([...FIRST.metricas, ['p', 0.11]]) }, 'diferente', [/agora é 0.11/]],
  [
    'another text',
    { metricas: new Map([...FIRST.metricas, ['grupo', 'B']]) },
    'diferente',
    [/era A e agora é B/],
  ],
  [
    'measures that come and go',
    {
      metricas: new Map([
        ['p', 0.1],
        ['n', 3],
      ]),
    },
    'diferente',
    [/“grupo” \(A\) não saiu/, /“n” \(3\) só saiu/],
  ],
  [
    'another drawing',
    { arquivos: new Map([...FIRST.arquivos, ['figuras/fig.PNG', 'x']]) },
    'equivalente',
    [/fig\.PNG/],
  ],
  [
    'another table, and a drawing more',
    { arquivos: new Map([...FIRST.arquivos, ['tabela.csv', 'x'], ['a.png', 'x']]) },
    'diferente',
    [/a\.png só saiu/, /tabela\.csv saiu com outro/],
  ],
  [
    'other words, and a table that no file holds',
    {
      texts: new Map([
        ['Resultado', 'p = 0,2'],
        ['Tabela', '{}'],
      ]),
    },
    'diferente',
    [/“Resultado” saiu com outro/, /“Tabela” só saiu/],
  ],
  ['an input that changed under the run', { alterados: ['/a'] }, 'diferente', [/\/a mudou enquanto/]],
  ['another end', { estado: 'failed' }, 'diferente', [/“Concluída”, agora “Falhou”/]],
  ['other code', { scriptSha: '0123456789abcdef' }, 'diferente', [/0123456789ab…/]],
  ['code that is gone', { scriptSha: '' }, 'identico', []],
  ['inputs that only one run recorded', { entradas: new Map([['/a', 'x']]) }, 'identico', []],
  ['no record of the software', { ambiente: null }, 'equivalente', [/Faltam as versões/]],
  ['other software', { ambiente: { ...ENVIRONMENT, app: '2' } }, 'equivalente', [/versão 1 para a 2/]],
])('%s', (_, change, veredito, diferencas) => {
  useHost(createFakeHost())
  const answer = compararRetratos(FIRST, { ...FIRST, ...change })
  expect(answer.veredito).toBe(veredito)
  expect(answer.diferencas).toEqual(diferencas.map((each) => expect.stringMatching(each)))
})

test.each<[string, Partial<RunSnapshot>, boolean]>([
  ['other code', { scriptSha: 'x' }, true],
  ['an input that changed', { alterados: ['/a'] }, true],
  [
    'other code and another number',
    { scriptSha: 'x', metricas: new Map([...FIRST.metricas, ['p', 0.2]]) },
    false,
  ],
  ['other code and another end', { scriptSha: 'x', estado: 'failed' }, false],
])('whether the results are the same: %s', (_, change, sameResults) => {
  useHost(createFakeHost())
  const answer = compararRetratos(FIRST, { ...FIRST, ...change })
  expect(answer).toMatchObject({ veredito: 'diferente', sameResults })
})

test('where neither run shows anything but drawings, nobody can say that the result is the same', () => {
  useHost(createFakeHost())
  const [drawing, other] = ['a', 'b'].map((digest) => {
    const arquivos = new Map([['fig.png', digest]])
    return { ...FIRST, metricas: new Map(), texts: new Map(), arquivos }
  })
  expect(compararRetratos(drawing!, drawing!).veredito).toBe('identico')
  expect(compararRetratos(drawing!, other!).veredito).toBe('incomparavel')
  const nothing = { ...drawing!, arquivos: new Map() }
  expect(compararRetratos(nothing, nothing).veredito).toBe('incomparavel')
})

test('inputs are compared when both runs recorded them, and grave differences come first', () => {
  const entradas = new Map([
    ['/', 'still there'],
    ['/gone', 'x'],
    ['/same', 'y'],
    ['/other', 'z'],
  ])
  const again = new Map([
    ['/same', 'y'],
    ['/other', 'w'],
    ['/new', 'v'],
  ])
  const { veredito, diferencas } = compararRetratos(
    { ...FIRST, entradas },
    { ...FIRST, entradas: again, ambiente: null },
  )
  expect(veredito).toBe('diferente')
  expect(diferencas.map((each) => /não leu|\/\w+|Faltam/.exec(each)![0])).toEqual([
    'não leu',
    '/gone',
    '/new',
    '/other',
    'Faltam',
  ])
})

test('what a run made is its own, also in a copy that is younger than the run', async () => {
  useHost(createFakeHost())
  const jobDir = mkdtempSync(join(tmpdir(), 'rerun-'))
  const [made, note] = ['tabela.csv', 'nota.txt'].map((name) => join(jobDir, 'out', name))
  mkdirSync(join(jobDir, 'out'))
  for (const path of [made!, note!]) writeFileSync(path, 'a')
  const artifacts = [{ type: 'table', title: 'Tabela', path: made }]
  const job = { id: 'a', jobDir, finishedAt: '2020-01-01T00:00:00.000Z', artifacts }
  const { arquivos } = await retratarExecucao(job as JobRecord)
  expect([...arquivos.keys()]).toEqual(['tabela.csv'])
})
