import { expect, test } from 'vitest'
import { numberWriters } from './table-numbers'

const cases: [name: string, numbers: number[], written: string[]][] = [
  ['Média', [24.694, 1.7, 310.25], ['24,69', '1,70', '310,25']],
  ['r', [0.1234567, -0.5], ['0,123', '-0,500']],
  ['Participantes', [40, 1480], ['40', '1.480']],
  ['Limiar', [0.5, 1], ['0,5', '1,0']],
  ['Difusividade', [0.00071234, 0.0031], ['0,00071', '0,00310']],
  ['Densidade', [2.5e-8, 1e-7], ['2,50e-8', '1,00e-7']],
  ['Resíduo', [2e-15, 0, 12.5], ['2,00e-15', '0,0', '12,5']],
  ['p', [6e-22, 0.0432, 1], ['< 0,001', '0,043', '1,000']],
  ['Valor de p da validação', [0.2], ['0,200']],
  ['Peso', [0.2], ['0,2']],
  ['p < 0,05 (%)', [0], ['0']],
  ['p abaixo de alfa (%)', [0, 1], ['0', '1']],
  ['Valores de p significativos', [0], ['0']],
  ['p menores que 5%', [1], ['1']],
  ['p (IC 95%)', [0], ['< 0,001']],
  ['p de riscos proporcionais', [0], ['< 0,001']],
  ['p do maior grupo (AD < CN)', [0], ['< 0,001']],
  ['P>|t|', [0], ['< 0,001']],
  ['ano_do_exame', [2019, 2020.5], ['2019', '2020,5']],
  ['Código do centro', [1001], ['1001']],
  ['participantID', [123456], ['123456']],
  ['Perda por ano (mm³)', [1234], ['1.234']],
  ['Perda (mm³/ano)', [1234], ['1.234']],
]
test.each(cases)('%s', (name, numbers, written) => {
  const [write] = numberWriters({ columns: [name], rows: numbers.map((number) => [number]) }, 'pt-BR')
  expect(numbers.map(write!)).toEqual(written)
})
