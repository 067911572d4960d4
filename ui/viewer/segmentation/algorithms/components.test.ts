/*
 * Runs the islands tool on small grids and checks the counts it answers against the labels it
 * leaves, on a fresh grid for each case because `ilhas` writes in place.
 */
import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { type IslandMode, ilhas } from './components'

/** A hollow cube of label 1 in a larger grid, with a voxel of label 2 in its cavity and one of label 1 beside it. */
function hollowCube() {
  const dims: Triple = [9, 7, 7]
  const labels = new Uint8Array(9 * 7 * 7)
  const put = (id: number, x: number, y: number, z: number) => {
    labels[x + 9 * (y + 7 * z)] = id
  }
  for (let z = 1; z < 6; z++) for (let y = 1; y < 6; y++) for (let x = 1; x < 6; x++) put(1, x, y, z)
  // Has to follow the solid cube: 125 − 27 leaves a shell of 98 voxels.
  for (let z = 2; z < 5; z++) for (let y = 2; y < 5; y++) for (let x = 2; x < 5; x++) put(0, x, y, z)
  put(2, 3, 3, 3)
  // Column 6 stays empty, so this is a second piece even across corners.
  put(1, 7, 3, 3)
  return { labels, dims }
}

test('the islands tool says how many pieces or holes it found and how many voxels it changed', () => {
  // Limits are rounded down and pieces of just that size stay: 2.9 acts as 2, and 98 keeps the
  // shell.
  const cases: [
    IslandMode,
    least: number,
    target: number,
    locked: number[],
    found: number,
    changed: number,
  ][] = [
    ['preencher_buracos', 0, 1, [], 1, 27],
    ['preencher_buracos', 0, 1, [2], 1, 26],
    ['preencher_buracos', 0, 1, [1], 0, 0],
    ['preencher_buracos', 0, 3, [], 0, 0],
    ['maior', 0, 1, [], 2, 1],
    ['remover_menores', 1, 1, [], 2, 0],
    ['remover_menores', 2.9, 1, [], 2, 1],
    ['remover_menores', 98, 1, [], 2, 1],
    ['remover_menores', 99, 0, [], 0, 0],
  ]
  for (const [mode, least, target, locked, componentes, alterados] of cases) {
    const { labels, dims } = hollowCube()
    // Without a copy, the changed array would be compared with itself.
    const before = labels.slice()
    expect(ilhas(labels, dims, target, mode, least, 26, locked)).toEqual({ componentes, alterados })
    expect(labels.filter((label, i) => label !== before[i])).toHaveLength(alterados)
  }
})

// Of sizes 2, 2 and 1, the first 2 is taken, so three voxels are cleared.
test('of two pieces of the same size, the first one stays', () => {
  const labels = Uint8Array.of(0, 1, 1, 0, 1, 1, 0, 1)
  ilhas(labels, [8, 1, 1], 1, 'maior')
  expect([...labels]).toEqual([0, 1, 1, 0, 0, 0, 0, 0])
})
