import { expect, test } from 'vitest'
import { idiomaEfetivo, normalizarIdioma, traduzir, traduzirPlural } from '.'
import { addCatalogue } from './catalogue'

const pt = {
  a: 'olá {nome}, {n} de {total}; {Nome}',
  so_pt: 'só aqui',
  'dado.um': '{n} dado',
  'dado.outros': '{n} dados',
}
addCatalogue('pt', pt)
addCatalogue('en', { a: '', 'dado.um': '{n} datum', 'dado.outros': '{n} data' })
addCatalogue('es', pt)

test('a text comes in its language, else in Portuguese, else as its key', () => {
  expect(traduzir('en', 'a')).toBe('')
  expect(traduzir('en', 'so_pt')).toBe('só aqui')
  expect(traduzir('fr', 'so_pt')).toBe('só aqui')
  expect(['none', 'constructor'].map((key) => traduzir('pt', key))).toEqual(['none', 'constructor'])
  expect(traduzir('pt', '', { n: 1 })).toBe('')
  expect(traduzir('pt', 'a', { nome: '{n}', n: 1500 })).toBe('olá {n}, 1500 de {total}; {Nome}')
  expect(traduzir('pt', 'a', Object.create({ nome: 'inherited' }))).toContain('{nome}')
})

test('a count chooses the form and is written as its language does', () => {
  const cases: [string, number, string][] = [
    ['pt', 1, '1 dado'],
    ['pt', -1, '-1 dado'],
    ['pt', 1.5, '1,5 dado'],
    ['pt', 0.5, '0,5 dados'],
    ['pt', 1500, '1.500 dados'],
    ['en', 1500, '1,500 data'],
    ['es', 1500, '1500 dados'],
    ['pt', Number.NaN, 'NaN dados'],
  ]
  for (const [language, n, text] of cases) expect(traduzirPlural(language, 'dado', n)).toBe(text)
  expect(traduzirPlural('pt', 'dado', 2, { n: 'dois' })).toBe('dois dados')
})

test('language tags are reduced to the languages we speak', () => {
  const tags = ['pt_BR', ' PT-br ', 'es', 'fr-FR', '', null]
  expect(tags.map(normalizarIdioma)).toEqual(['pt', 'pt', 'es', null, null, null])
  const preferences = [undefined, '', 'auto', 'en-GB', 'fr']
  expect(preferences.map((one) => idiomaEfetivo(one, 'es'))).toEqual(['es', 'es', 'es', 'en', 'pt'])
})
