import { expect, test } from 'vitest'
import type { ScriptParam } from '../../shared/scripts'
import { t, tn } from '../shell'
import {
  converterParams,
  type FormValue,
  runValues,
  textoDaFaixa,
  validarParams,
  valoresIniciais,
} from './params'

const param = (more: Partial<ScriptParam>): ScriptParam => ({
  name: 'p',
  label: 'P',
  type: 'string',
  ...more,
})

// The sent value is null where the parameter is left out.
const cases: [Partial<ScriptParam>, FormValue, error: string | undefined, sent: unknown][] = [
  [{ type: 'number' }, ' 1,5 ', undefined, 1.5],
  [{ type: 'number' }, '.5', undefined, 0.5],
  [{ type: 'number' }, '1.000,5', 'numero', null],
  [{ type: 'number' }, '1.200', 'milhares', 1.2],
  [{ type: 'number' }, '-12.500.000', 'milhares', null],
  [{ type: 'number' }, '1,200', undefined, 1.2],
  [{ type: 'number' }, '0.125', undefined, 0.125],
  [{ type: 'number', default: 1.125 }, '1.125', undefined, 1.125],
  [{ type: 'number' }, '2 mm', 'numero', null],
  [{ type: 'number' }, '1e999', 'numero', null],
  [{ type: 'number' }, ' ', undefined, null],
  [{ type: 'number', required: true }, ' ', 'obrigatorio', null],
  [{ type: 'number', min: 0.5, max: 2 }, '0,5', undefined, 0.5],
  [{ type: 'number', min: 0.5, max: 2 }, '0,4', 'minimo', 0.4],
  [{ type: 'number', min: 0.5, max: 2 }, '2,01', 'maximo', 2.01],
  [{ type: 'integer' }, '1e3', undefined, 1000],
  [{ type: 'integer' }, '2.0', undefined, 2],
  [{ type: 'integer' }, '2.5', 'inteiro', 2],
  [{ type: 'integer' }, '10.000', 'milhares', 10],
  [{ type: 'integer' }, '1,250', 'milhares', 1],
  [{ type: 'boolean', required: true }, false, undefined, false],
  [{ type: 'string', required: true }, '  ', 'obrigatorio', ''],
  [{ type: 'select' }, '', undefined, ''],
  [{ type: 'column' }, ' idade ', undefined, 'idade'],
  [{ type: 'columns', required: true }, [], 'obrigatorio', []],
  [{ type: 'multiselect' }, ['b', 'a'], undefined, ['b', 'a']],
]
test.each(cases)('%o holding %j', (more, value, error, sent) => {
  const card = { params: [param(more)] }
  const messages = validarParams((key) => key.split('.').at(-1)!, card, { p: value })
  expect(messages).toEqual(error ? { p: error } : {})
  expect(converterParams(card, { p: value, other: 'x' })).toEqual(sent === null ? {} : { p: sent })
})

test('a form starts from the defaults, and an earlier run brings back its own', () => {
  const params = [
    param({ name: 'limiar', type: 'number', default: 0.05 }),
    param({ name: 'dobras', type: 'integer', default: 5, required: true }),
    param({ name: 'salvar', type: 'boolean' }),
    param({ name: 'bandas', type: 'multiselect', default: ['alfa'] }),
    param({ name: 'medida', type: 'column' }),
  ]
  const initial = { limiar: '0.05', dobras: '5', salvar: false, bandas: ['alfa'], medida: '' }
  expect(valoresIniciais({ params })).toEqual(initial)

  const changed = { limiar: '', dobras: '10', salvar: true, bandas: [], medida: 'idade' }
  expect(runValues({ params }, converterParams({ params }, changed))).toEqual(changed)
  const byProgram = { salvar: 'sim', bandas: 'alfa', medida: 'idade' }
  expect(runValues({ params }, byProgram)).toMatchObject({ salvar: true, bandas: ['alfa'], medida: 'idade' })
  const typed = { limiar: '1.125' }
  const message = { limiar: 'laboratorio.validacao.milhares' }
  expect(validarParams((key) => key, { params }, { ...initial, ...typed })).toEqual(message)
  expect(validarParams((key) => key, { params }, { ...initial, ...typed }, typed)).toEqual({})
  expect(runValues({ params }, { medida: 'idade' })).toEqual({
    ...initial,
    limiar: '',
    medida: 'idade',
  })
})

test.each([
  [0, null, 'qualquer número de arquivos'],
  [1, null, '1 ou mais arquivos'],
  [1, 1, '1 arquivo'],
  [2, 2, '2 arquivos'],
  [1, 3, 'de 1 a 3 arquivos'],
])('from %s to %s files', (min, max, text) => {
  expect(textoDaFaixa(t, tn, min, max)).toBe(text)
})
