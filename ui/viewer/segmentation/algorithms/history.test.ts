/*
 * Takes label arrays through recorded steps, undo and redo, and checks the labels, the names of
 * the steps and the bytes they are counted with. Each step follows the order that the history
 * needs: `iniciar`, then the change, then `confirmar`.
 */
import { expect, test } from 'vitest'
import { PilhaDesfazer } from './history'

const MIB = 1024 ** 2

/** Changes so many labels in one step. */
function change(history: PilhaDesfazer, labels: Uint8Array, count: number, name?: string): boolean {
  history.iniciar(labels)
  // Changes start at the end of the array. With 303 labels the last three fill no group of four,
  // so even a single change tests the remainder that is compared label by label.
  for (let i = 0; i < count; i++) labels[labels.length - 1 - i]! += 1
  return history.confirmar(labels, name)
}

test('every step is taken back and done again, whether little or much changed', () => {
  const history = new PilhaDesfazer()
  const labels = new Uint8Array(303)
  const states = [labels.slice()]
  // The form switches above 303 / 3 = 101 changes: 101 cost 6 * 101 = 606 bytes one by one, 102
  // cost 2 * 303 = 606 as two whole copies.
  for (const count of [1, 101, 102, 303, 2]) {
    expect(change(history, labels, count)).toBe(true)
    states.push(labels.slice())
  }
  // A third of the voxels is the most that is kept one by one.
  expect(history.bytesUsados).toBe(6 + 606 + 606 + 606 + 12)
  for (const state of states.slice(0, -1).reverse()) {
    expect(history.desfazer(labels)).toBe(true)
    expect(labels).toEqual(state)
  }
  expect(history.desfazer(labels)).toBe(false)
  for (const state of states.slice(1)) {
    expect(history.refazer(labels)).toBe(true)
    expect(labels).toEqual(state)
  }
  expect(history.refazer(labels)).toBe(false)
})

test('a new step ends what could be done again; one without a change does not', () => {
  const history = new PilhaDesfazer()
  const labels = new Uint8Array(100)
  expect(history.confirmar(labels)).toBe(false)
  change(history, labels, 1, 'a')
  change(history, labels, 9, 'b')
  history.desfazer(labels)
  expect(change(history, labels, 0)).toBe(false)
  expect(history.podeRefazer).toBe(true)
  change(history, labels, 2, 'c')
  // Step b had moved to the redo side and is dropped there, so 6 * 1 + 6 * 2 = 18 bytes remain.
  expect(history).toMatchObject({ podeRefazer: false, historico: ['a', 'c'], bytesUsados: 18 })
})

test('the oldest steps make room for new ones, but the newest always stays', () => {
  // The ceiling is raised to 1 MiB. The first two steps take 60 and 786432 bytes and fit; the
  // third takes 2 MiB and pushes both out.
  const history = new PilhaDesfazer(0)
  const labels = new Uint8Array(MIB)
  change(history, labels, 10, 'small')
  change(history, labels, MIB / 8, 'half the ceiling')
  expect(history.passos).toBe(2)
  change(history, labels, MIB, 'above it')
  expect(history).toMatchObject({ historico: ['above it'], bytesUsados: 2 * MIB })
})

test('an action that fails half-way leaves the labels and the history as they were', () => {
  const history = new PilhaDesfazer()
  const labels = new Uint8Array(100)
  change(history, labels, 3)
  const before = labels.slice()
  history.iniciar(labels)
  labels.fill(7)
  history.revert(labels)
  expect(labels).toEqual(before)
  expect(history.confirmar(labels)).toBe(false)
  expect(history.passos).toBe(1)
})
