/*
 * Checks how a segmentation is set up, how a free id is chosen and how masks are written, on
 * arrays of a few voxels. Locked ids pass through tabelaBloqueio before escreverMascara sees them,
 * while aplicarPreVisualizacao takes the ids and builds that table itself.
 */
import { expect, test } from 'vitest'
import type { Segment } from '../../kit'
import {
  aplicarPreVisualizacao,
  criarSegmentacao,
  escreverMascara,
  extrairMascara,
  rotulosBloqueados,
  tabelaBloqueio,
} from './labels'
import { freeId } from './reading'

function segment(id: number, bloqueado = false): Segment {
  return { id, valor: id, nome: `${id}`, cor: '#ef4444', visivel: true, bloqueado }
}

test('a new segmentation has a whole grid, whatever sizes the file gives', () => {
  // 2.7 is floored to 2, and 0 and -3 are raised to 1; NaN fails the test for a positive size, so
  // it becomes 1 as well.
  expect(criarSegmentacao([0, 2.7, -3], [0, Number.NaN, 0.5])).toEqual({
    dims: [1, 2, 1],
    pixDims: [1, 1, 0.5],
    rotulos: new Uint8Array(2),
    segmentos: [],
  })
})

test('a new segment takes the lowest free id', () => {
  const all = Array.from({ length: 255 }, (_, i) => segment(i + 1))
  const lists = [[], [1, 4, 2].map((id) => segment(id)), [0, 300].map((id) => segment(id)), all]
  expect(lists.map((list) => freeId(new Set(list.map(({ id }) => id))))).toEqual([1, 3, 1, 0])
})

test('a mask is written over the background and unlocked segments only', () => {
  const before = Uint8Array.of(0, 1, 2, 3, 0, 1, 2, 3, 1)
  const mask = Uint8Array.of(9, 1, 1, 1, 0, 0, 0, 0)
  const locked = rotulosBloqueados([segment(1), segment(2), segment(3, true)])

  const replaced = before.slice()
  // Voxels 0 and 2 gain the label and 5 loses it. Voxel 3 is locked, and 8 keeps its label because
  // the mask ends before it.
  expect(escreverMascara(replaced, mask, 1, tabelaBloqueio(locked))).toBe(3)
  expect([...replaced]).toEqual([1, 1, 1, 3, 0, 0, 2, 3, 1])
  expect(escreverMascara(replaced, extrairMascara(replaced, 1), 1, tabelaBloqueio(locked))).toBe(0)

  const added = before.slice()
  aplicarPreVisualizacao(added, mask, 1, locked)
  expect([...added]).toEqual([1, 1, 1, 3, 0, 1, 2, 3, 1])
  // Each target is refused, so even a full mask changes nothing. `fill` overwrites the shared
  // mask, so this must come last.
  for (const target of [0, 256, 2.5, 3]) aplicarPreVisualizacao(added, mask.fill(1), target, locked)
  expect([...added]).toEqual([1, 1, 1, 3, 0, 1, 2, 3, 1])
})

test('the background is never locked, nor what is no label', () => {
  expect([...tabelaBloqueio([0, 3, 256, -1]).entries()].filter(([, locked]) => locked)).toEqual([[3, 1]])
})
