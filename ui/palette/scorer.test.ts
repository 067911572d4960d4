import { expect, test } from 'vitest'
import type { ItemDaPaleta } from '../../shared/palette'
import { agrupar, buscar, pontuarTexto, preparar } from './scorer'

test.each([
  ['abc', 'a-b-c', 60],
  ['abc', 'abxc', 36],
  ['lab', 'lab', 1000],
  ['lab', 'laboratorio', 800],
  ['branca', 'substancia branca', 620],
  ['tan', 'substancia tan', 420],
  ['ab', `a${'x'.repeat(40)}b`, 0],
  ['', 'abc', 0],
])('%j in %j scores %i', (word, text, score) => {
  expect(pontuarTexto(word, text)).toBe(score)
})

const item = (
  kind: ItemDaPaleta['kind'],
  titulo: string,
  more: Partial<ItemDaPaleta> = {},
): ItemDaPaleta => ({
  id: `${kind}:${titulo}`,
  kind,
  titulo,
  icone: '•',
  rota: '/x',
  termos: [titulo],
  ...more,
})
const targets = preparar([
  item('tela', 'Configurações', { termos: ['Configurações', 'Settings', 'Configuración'] }),
  item('tela', 'Resultados', { termos: ['Resultados', 'Results'] }),
  item('card', 'Lesões de substância branca', { termos: ['White matter lesions', 'Lesiones'] }),
  item('card', 'Lesão de AVC', { termos: ['Stroke lesion'] }),
])
const titles = (query: string, recentes: string[] = []) =>
  buscar(targets, query, { recentes }).map((result) => result.item.titulo)

test('words find items in any of the three languages, without accents, and all of them must match', () => {
  expect(titles('settings')).toEqual(['Configurações'])
  expect(titles('LESOES branca')).toEqual(['Lesões de substância branca'])
  expect(titles('lesao')).toEqual(['Lesão de AVC'])
  expect(titles('lesoes xyz')).toEqual([])
  expect(titles('   ')).toEqual([])
})

test('what was used lately comes first among equals', () => {
  expect(titles('les')).toEqual(['Lesão de AVC', 'Lesões de substância branca'])
  expect(titles('les', ['card:Lesões de substância branca'])[0]).toBe('Lesões de substância branca')
})

test('groups follow the ranking', () => {
  const results = ['tela', 'card', 'card', 'tela'].map((kind, i) => ({
    item: item(kind as 'tela', String(i)),
    pontos: 9 - i,
  }))
  expect(agrupar(results).map((group) => [group.kind, group.resultados.length])).toEqual([
    ['tela', 1],
    ['card', 2],
    ['tela', 1],
  ])
})
