import { expect, test } from 'vitest'
import { descreverVariavel } from './dictionary'

const describeColumn = (values: (string | null)[], nome = 'x') =>
  descreverVariavel(nome, values, 'participants.tsv')
const cycle = (n: number, of: number) => Array.from({ length: n }, (_, i) => `valor ${i % of}`)

test.each([
  ['binaria', ['M', 'F', ' M', 'F', 'M'], ['F', 'M']],
  ['binaria', ['0', '1', '1', '0'], ['0', '1']],
  ['numerica', ['23', '4.5e1', '-31', '.52', null, 'n/a'], undefined],
  ['texto', ['1,5', '1.', '2,5'], undefined],
  ['categorica', cycle(40, 5), cycle(5, 5)],
  ['texto', cycle(100, 25), undefined],
  ['identificador', ['a', 'b', 'c', 'd'], undefined],
  ['data', [...Array(9).fill('2024-05-01T10:00'), 'ontem'], undefined],
  ['texto', ['NA', '', ' . ', null], undefined],
] as const)('a variable is "%s" with the values %j', (tipo, values, niveis) => {
  const entry = describeColumn([...values])
  expect([entry.tipo, entry.niveis?.map(({ codigo }) => codigo)]).toEqual([tipo, niveis])
})

test('numbers that may stand for a missing value are counted, and stay', () => {
  expect(describeColumn(['23', '-999', '31', '-999', '.', '-1'])).toMatchObject({
    codigosSuspeitos: [
      { codigo: '-999', n: 2 },
      { codigo: '-1', n: 1 },
    ],
    nPreenchidos: 5,
  })
})

test.each([
  ['peso (kg)', 'kg'],
  ['idade_anos', 'anos'],
  ['Weight-KG ', 'kg'],
  ['duration (in seconds, total)', null],
  ['sexo', null],
])('"%s" is measured in %s', (nome, unidade) => {
  expect(describeColumn([], nome).unidade).toBe(unidade)
})
