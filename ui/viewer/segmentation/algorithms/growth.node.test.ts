/*
 * Checks the growth of labelled seeds and the queue that drives it. Random grids are grown twice,
 * once by the code under test and once by a minimum spanning forest in Python, and both must agree
 * voxel by voxel. Fixed grids then cover what random ones cannot: equal steps, limits, values that
 * are not finite, and giving up. The Python half runs as a child process and needs NumPy and SciPy
 * for `/usr/bin/python3`.
 */
import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { bytesOfGrowth, crescerDeSementes, type GrowthOptions } from './growth'
import { FilaPrioridade } from './queue'

/** Each voxel belongs to the seed with which the cheapest forest of neighbours joins it. */
const FOREST = `
import json, sys
import numpy as np
from scipy.sparse import coo_array
from scipy.sparse.csgraph import connected_components, minimum_spanning_tree
from itertools import product

def grow(volume, seeds, mask, dims, faces, most):
    shape = dims[::-1]
    n = len(volume)
    volume, seeds, mask = np.array(volume), np.array(seeds), np.array(mask, bool)
    index = np.arange(n).reshape(shape)
    edges = []
    for step in product((-1, 0, 1), repeat=3):
        if step <= (0, 0, 0) or (faces and sum(map(abs, step)) > 1): continue
        near = index[tuple(slice(max(0, -d), size - max(0, d)) for d, size in zip(step, shape))].ravel()
        far = index[tuple(slice(max(0, d), size - max(0, -d)) for d, size in zip(step, shape))].ravel()
        edges += [np.stack([near, far])]
    a, b = np.concatenate(edges, 1)
    cost = abs(volume[a] - volume[b])
    kept = mask[a] & mask[b] & (cost <= most)
    start = np.flatnonzero((seeds > 0) & mask)
    rows, columns = np.r_[a[kept], np.full(len(start), n)], np.r_[b[kept], start]
    weights = np.r_[cost[kept], np.full(len(start), 1e-12)]
    forest = minimum_spanning_tree(coo_array((weights, (rows, columns)), (n + 1, n + 1)).tocsr()).tocsr()[:n, :n]
    _, tree = connected_components(forest, False)
    label = np.zeros(n + 1, int)
    label[tree[start]] = seeds[start]
    return label[tree].tolist()

print(json.dumps([grow(*case) for case in json.load(sys.stdin)]))
`

function random(dims: Triple) {
  const n = dims[0] * dims[1] * dims[2]
  // In double precision, no two steps are equal.
  const volume = Float64Array.from({ length: n }, () => Math.random())
  // Storing into bytes cuts off the fraction, so a seed gets a label from 1 to 200 and is never 0
  // by accident. The mask is drawn independently, so some seeds fall outside it; both sides have
  // to ignore those.
  const seeds = Uint8Array.from({ length: n }, () => (Math.random() < 0.02 ? 1 + Math.random() * 200 : 0))
  const mascara = Uint8Array.from({ length: n }, () => (Math.random() < 0.6 ? 1 : 0))
  return { volume, seeds, mascara }
}

test('every voxel joins the seed that the smallest steps of intensity lead to', async () => {
  // Twelve cases: three grids, two neighbourhoods, with and without a limit. In the two grids that
  // are one voxel thick, no voxel counts as inner, so every step there goes through the check of
  // the borders.
  const cases = (
    [
      [9, 14, 11],
      [1, 30, 6],
      [17, 8, 1],
    ] as Triple[]
  ).flatMap((dims) =>
    [6, 26].flatMap((conectividade) =>
      [Infinity, 0.15].map((custoMaximo) => ({ dims, conectividade, custoMaximo, ...random(dims) })),
    ),
  )
  // JSON has no Infinity and would turn it into null. Intensities lie below 1, so a limit of 9
  // forbids nothing either.
  const input = cases.map(({ dims, conectividade, custoMaximo, volume, seeds, mascara }) => [
    [...volume],
    [...seeds],
    [...mascara],
    dims,
    conectividade === 6,
    Math.min(custoMaximo, 9),
  ])
  const options = { input: JSON.stringify(input), encoding: 'utf8', maxBuffer: 1e8 } as const
  // One process works out all cases, so Python and its libraries are loaded only once.
  const expected: number[][] = JSON.parse(execFileSync('/usr/bin/python3', ['-c', FOREST], options))
  // What is left in `limits` is `conectividade`, `custoMaximo` and `mascara`, just the names that
  // the options of growth have.
  for (const [i, { volume, seeds, dims, ...limits }] of cases.entries()) {
    const grown = await crescerDeSementes(volume, seeds, dims, limits)
    expect([...grown.rotulos]).toEqual(expected[i])
    expect(grown.iteracoes).toBe(expected[i]!.filter(Boolean).length)
  }
})

// The intensities alternate between 0 and 3, so each step costs 0 or 3 and ties are everywhere.
// Which label wins then hangs on the order in which the queue hands out equal costs; a change to
// that order shows up here even where the growth is still a valid one.
test.each([
  [6, '233122311221112222222331223112211122222223312231122111222222'],
  [26, '232123232323232323232321232321232323232123232323212321232321'],
])(
  'where steps are equal, the order of the queue decides (%i neighbours)',
  async (conectividade, expected) => {
    // Worked out apart from this code, by swapping entries one by one.
    const volume = Array.from({ length: 60 }, (_, i) => (7 * i * i) % 4)
    const seeds = new Uint8Array(60)
    seeds.set([1], 3)
    seeds.set([2, 3], 40)
    const { rotulos } = await crescerDeSementes(volume, seeds, [5, 4, 3], { conectividade })
    expect(rotulos.join('')).toBe(expected)
  },
)

// A row of four voxels with seed 7 at its first. A limit of 0 voxels still labels one, because the
// count is compared after labelling. Seeds are queued at cost 0, which is already above -1. A step
// to or from NaN counts as Infinity: above 9, but not above Infinity, so it is crossed only
// without a limit.
test.each<[string, ArrayLike<number>, GrowthOptions, number[]]>([
  ['stops at the number of voxels', [1, 1, 1, 1], { maxVoxels: 2 }, [7, 7, 0, 0]],
  ['labels one voxel at least', [1, 1, 1, 1], { maxVoxels: 0 }, [7, 0, 0, 0]],
  ['crosses equal intensities only', [1, 1, 2, 2], { custoMaximo: 0 }, [7, 7, 0, 0]],
  ['takes no seed that costs too much', [1, 1, 1, 1], { custoMaximo: -1 }, [0, 0, 0, 0]],
  [
    'crosses what is no number last, and never under a limit',
    [1, Number.NaN, 2, 2],
    { custoMaximo: 9 },
    [7, 0, 0, 0],
  ],
  ['crosses it without a limit', [1, Infinity, Infinity, Number.NaN], {}, [7, 7, 7, 7]],
  ['leaves a volume alone that is too short', [1, 1], {}, [0, 0, 0, 0]],
])('growth %s', async (_, volume, options, expected) => {
  const { rotulos, iteracoes } = await crescerDeSementes(
    volume,
    Uint8Array.of(7, 0, 0, 0),
    [4, 1, 1],
    options,
  )
  expect([...rotulos]).toEqual(expected)
  expect(iteracoes).toBe(expected.filter(Boolean).length)
})

test('growth can be given up', async () => {
  // The signal is looked at only after a first round of 2048 steps. These 8000 voxels outlast that
  // round; a small grid would be finished before and resolve in spite of the signal.
  const { volume, seeds } = random([20, 20, 20])
  const signal = AbortSignal.abort(new Error('closed'))
  await expect(crescerDeSementes(volume, seeds, [20, 20, 20], { signal })).rejects.toThrow('closed')
})

test('growing through corners needs gigabytes, growing through faces does not', () => {
  // Per voxel that is 2 bytes for the arrays and 13 for each possible entry: 2 + 13 * 4 = 54 bytes
  // through faces, 2 + 13 * 14 = 184 through corners. For 256³ voxels this makes 864 MiB and 2944
  // MiB.
  const bytes = [6, 26].map((conectividade) => bytesOfGrowth([256, 256, 256], conectividade))
  expect(bytes.map((count) => count > 2 * 1024 ** 3)).toEqual([false, true])
})

test('the queue takes more than its first capacity', () => {
  const queue = new FilaPrioridade(0)
  // 37 and 50 share no factor, so each cost from 0 to 49 occurs once and the order of removal is
  // fully determined.
  const costs = Array.from({ length: 50 }, (_, i) => (i * 37) % 50)
  for (const [i, cost] of costs.entries()) queue.inserir(cost, i, i + 1)
  // `remover` has to be called first: the other two then tell the cost and label of the entry just
  // taken out.
  const left = costs.map(() => ({ voxel: queue.remover(), cost: queue.custoTopo, label: queue.rotuloTopo }))
  expect(left.map(({ cost }) => cost)).toEqual(costs.toSorted((a, b) => a - b))
  expect(left.every(({ voxel, cost, label }) => costs[voxel] === cost && label === voxel + 1)).toBe(true)
  expect(queue.remover()).toBe(-1)
})
