import { afterEach, expect, test } from 'vitest'
import { assinarMascaras, type LiveMaskEntry, publicarMascara, retirarMascara } from './masks'

afterEach(() => {
  for (const key of ['a', 'b']) retirarMascara(key)
})

test('whoever asks is told of each mask and of each change', () => {
  const publish = (chave: string, versao?: number) =>
    publicarMascara({
      chave,
      rotulo: chave,
      dims: [1, 1, 1],
      rotulos: new Uint8Array(1),
      segmentos: [],
      afim: null,
      segmentoAtivo: 1,
      versao,
    })
  const told: string[] = []
  const subscriber = (entries: readonly LiveMaskEntry[]) => {
    told.push(entries.map(({ chave, versao }) => chave + versao).join(' '))
  }
  const stop = assinarMascaras(subscriber)
  assinarMascaras(subscriber)
  publish('a')
  publish('b', 7)
  publish('a')
  publish('b')
  retirarMascara('nobody')
  retirarMascara('a')
  publish('a')
  stop()
  publish('a')
  expect(told).toEqual(['', '', 'a1', 'a1 b7', 'a2 b7', 'a2 b8', 'b8', 'b8 a1'])
})
