/*
 * Pins down the order of the neighbour steps, which callers depend on, and that the stack loses
 * nothing when its buffer grows.
 */
import { expect, test } from 'vitest'
import { montarVizinhanca, PilhaIndices } from './neighbours'

test('neighbours come in the order in which floods and growth visit them', () => {
  const faces = montarVizinhanca(6, [10, 20, 5])
  expect([...faces.deslocamento]).toEqual([-200, -10, -1, 1, 10, 200])
  const all = montarVizinhanca(18, [10, 20, 5])
  // montarVizinhanca singles out only 6, so 18 gives all 26.
  expect(all.n).toBe(26)
  expect([...all.deslocamento].slice(0, 5)).toEqual([-211, -210, -209, -201, -200])
  expect([...all.deslocamento].every((step, i) => step === -all.deslocamento[25 - i]!)).toBe(true)
})

test('a stack gives back in reverse all that it took, also beyond its first capacity', () => {
  // Capacity is raised to 16, so 100 entries make it double three times, to 128.
  const stack = new PilhaIndices(0)
  const indices = Array.from({ length: 100 }, (_, i) => 7 * i)
  for (const index of indices) stack.empilhar(index)
  const back: number[] = []
  while (!stack.vazia) back.push(stack.desempilhar())
  expect(back).toEqual(indices.reverse())
})
