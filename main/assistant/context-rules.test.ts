import { beforeAll, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { useHost } from '../app/platform'
import { validarContextoDoAssistente } from './context-rules'

beforeAll(() => useHost(createFakeHost()))

const file = { relPath: 'sub-01/eeg.edf', kind: 'eeg', sizeBytes: 12.9 }
const table = {
  relPath: 'participants.tsv',
  linhas: 'muitas',
  colunas: [
    { nome: ' idade\t\n anos ', tipo: 'numero', ausentes: 2, faixa: { min: 5, max: 1 }, niveis: ['', 'a'] },
    { nome: 'grupo', tipo: 'cor', ausentes: -1, faixa: { min: '0', max: 1 } },
  ],
  amostra: ['\t1\t 2\r\n', '\x07'],
}
const context = (members: object = {}) => ({ folderPath: '/dados', files: [file], ...members })

test('the whole level keeps the values of the data, cleaned', () => {
  const sent = context({
    nivel: 'completo',
    fileCount: '3',
    files: [{ ...file, resumo: 'r'.repeat(1300) }],
    bids: { subjects: -3, sessions: 2.5, modalities: ['eeg', ' ', ...Array(50).fill('x')] },
    colunas: { 'a.tsv': ['x', ''], ' a.tsv': ['y'], 'b.tsv': [] },
    tabelas: [table],
    segredo: 1,
  })
  expect(validarContextoDoAssistente(sent)).toStrictEqual({
    nivel: 'completo',
    folderPath: '/dados',
    files: [{ relPath: 'sub-01/eeg.edf', kind: 'eeg', sizeBytes: 12, resumo: 'r'.repeat(1200) }],
    fileCount: 1,
    bids: { subjects: 0, sessions: 2, modalities: ['eeg', ...Array(38).fill('x')] },
    amostrado: false,
    colunas: { 'a.tsv': ['y'] },
    tabelas: [
      {
        relPath: 'participants.tsv',
        linhas: null,
        colunas: [
          { nome: 'idade anos', tipo: 'numero', ausentes: 2, niveis: ['a'], faixa: { min: 5, max: 1 } },
          { nome: 'grupo', tipo: '' },
        ],
        amostra: ['\t1\t 2'],
      },
    ],
  })
})

test('any other level lets no value of the data out, and does not look at them', () => {
  const many = {
    ...table,
    amostra: Array(13).fill('1'),
    colunas: [{ ...table.colunas[0], niveis: Array(41).fill('a') }],
  }
  const files = [{ ...file, resumo: 'r'.repeat(400) }]
  const clean = validarContextoDoAssistente(context({ nivel: 'Completo', files, tabelas: [many] }))
  expect(clean.nivel).toBe('estrutura')
  expect(clean.files[0]?.resumo).toHaveLength(300)
  expect(clean.tabelas).toStrictEqual([
    {
      relPath: 'participants.tsv',
      linhas: null,
      colunas: [{ nome: 'idade anos', tipo: 'numero', ausentes: 2 }],
    },
  ])
})

const refused: [string, object, string][] = [
  ['no files', { files: undefined }, 'invalid-context'],
  ['too many files', { files: Array(401).fill(file) }, 'context-too-large'],
  ['a path that leaves the folder', { files: [{ ...file, relPath: 'a..b' }] }, 'invalid-context'],
  ['an absolute path', { files: [{ ...file, relPath: '/etc/passwd' }] }, 'invalid-context'],
  ['an unknown kind', { files: [{ ...file, kind: 'exe' }] }, 'invalid-context'],
  ['a negative size', { files: [{ ...file, sizeBytes: -1 }] }, 'invalid-context'],
  ['a column without a name', { tabelas: [{ ...table, colunas: [{}] }] }, 'invalid-context'],
  [
    'too many sample rows',
    { nivel: 'completo', tabelas: [{ ...table, amostra: Array(13).fill('') }] },
    'context-too-large',
  ],
  [
    'a range that is a list',
    { nivel: 'completo', tabelas: [{ ...table, colunas: [{ nome: 'a', faixa: [] }] }] },
    'invalid-context',
  ],
]
test.each(refused)('refuses %s', (_, members, code) => {
  expect(() => validarContextoDoAssistente(context(members))).toThrow(expect.objectContaining({ code }))
})
