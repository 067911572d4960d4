/*
 * Runs small volumes, whose voxels can be followed by hand, through the preparation of a texture:
 * axes are matched to the body, voxels merged to keep within the limits, values scaled to bytes or
 * half floats, and labels sampled alongside. Most cases go through `prepare`, which fills in what
 * a test doesn't care about. The parts beneath, such as the reading of axis letters and the
 * rounding of half floats, are also checked by themselves.
 */
import { expect, test } from 'vitest'
import type { Triple } from '../../../shared/imaging'
import { letraDoEixo } from '../kit'
import { mapearEixos } from './axes'
import { paraMeioFloat01, rebaixarParaBytes } from './half'
import { fatoresDeReducao, prepararVolume, resampleLabels } from './volume'

interface Case {
  dims: Triple
  data: ArrayLike<number>
  letters?: string
  labels?: Uint8Array
  side?: number
  half?: boolean
  range?: [min: number, max: number]
}

/**
 * With the default range of 0 to 255, whole numbers come out as the bytes they went in as. The
 * voxel sizes include a negative one, which counts by its amount, and a zero, which the expected
 * sizes show as 1.
 */
function prepare({ dims, data, letters = 'RAS', labels, side = 512, half, range = [0, 255] }: Case) {
  const [min, max] = range
  return prepararVolume(
    Float32Array.from(data),
    dims,
    [1, -2, 0],
    { min, max },
    labels ?? null,
    [...letters],
    side,
    half ?? false,
  )
}

/**
 * Each voxel holds its own index in the file, x + 2 * (y + 3 * z), so the texture's values tell
 * where each came from.
 */
const counted = Uint8Array.from({ length: 24 }, (_, i) => i)

// As nibabel's `as_closest_canonical` orders them.
const orders = [
  { letters: 'LAS', grade: [2, 3, 4], voxel: [1, 2, 1], first: [1, 0, 3, 2, 5, 4, 7, 6, 9, 8, 11, 10] },
  { letters: 'LPS', grade: [2, 3, 4], voxel: [1, 2, 1], first: [5, 4, 3, 2, 1, 0, 11, 10, 9, 8, 7, 6] },
  { letters: 'LIA', grade: [2, 4, 3], voxel: [1, 1, 2], first: [5, 4, 11, 10, 17, 16, 23, 22, 3, 2, 9, 8] },
  { letters: 'ASR', grade: [4, 2, 3], voxel: [1, 1, 2], first: [0, 6, 12, 18, 1, 7, 13, 19, 2, 8, 14, 20] },
]
test.each(orders)('a volume stored $letters lies as the body does', ({ letters, first, ...expected }) => {
  const texture = prepare({ dims: [2, 3, 4], data: counted, letters, labels: counted })
  expect(texture).toMatchObject(expected)
  expect([...texture.dados.slice(0, 12)]).toEqual(first)
  expect(texture.rotulos).toEqual(texture.dados)
})

test('letters that tell nothing leave the axes as they stand, and say so', () => {
  const presumed = { fonte: [0, 1, 2], sinal: [1, 1, 1], presumida: true }
  for (const letters of [['?', '?', '?'], ['L', 'R', 'S'], ['L', 'P'], []]) {
    expect(mapearEixos(letters)).toEqual(presumed)
  }
  // `fonte` and `sinal` go by the body's axes, not the file's: right is the file's axis 2, while
  // front and top are its axes 0 and 1, reversed.
  expect(mapearEixos([' p', 'i', 'R'])).toEqual({ fonte: [2, 0, 1], sinal: [1, -1, -1], presumida: false })
})

test('a texture keeps to the sides and the bytes it may have', () => {
  const bytes = 96 * 1024 * 1024
  expect(fatoresDeReducao([1024, 1024, 300], 512, bytes)).toEqual([2, 2, 1])
  // 512 cubed is over the limit of 100,663,296; among equally long sides the first is halved, and
  // 256 * 512 * 512 fits.
  expect(fatoresDeReducao([512, 512, 512], 512, bytes)).toEqual([2, 1, 1])
  expect(fatoresDeReducao([300, 1, 256], 256, bytes)).toEqual([2, 1, 1])
})

test('voxels that become one give their mean, and the label in their middle', () => {
  // The first row gives the means 15, 30 and 50, NaN being left out. In the second, the middle
  // pair has no finite value and becomes 0.
  const data = [10, 20, 30, NaN, 50, 20, 30, Infinity, NaN, 70]
  const labels = Uint8Array.from([1, 2, 3, 4, 5, 6, 7, 0, 9, 200])
  const texture = prepare({ dims: [5, 2, 1], data, letters: 'LAS', labels, side: 3 })
  expect(texture).toMatchObject({ grade: [3, 2, 1], reducao: [2, 1, 1], voxel: [2, 2, 1] })
  // Mirrored, the voxel that is left over comes first.
  expect([...texture.dados]).toEqual([50, 30, 15, 70, 0, 25])
  expect([...texture.rotulos!]).toEqual([5, 4, 2, 200, 9, 7])
  expect(texture.valoresRotulo).toEqual([2, 4, 5, 7, 9, 200])
})

test('values beyond the range, and none at all, have their place', () => {
  const data = [-5, 0, 2, 4, 9, NaN, Infinity, -Infinity]
  const dims: Triple = [8, 1, 1]
  // 2 lies halfway: 0.5 * 255 + 0.5 = 128. 9 is held at the top, but Infinity gives 0 like NaN.
  expect([...prepare({ dims, data, range: [0, 4] }).dados]).toEqual([0, 0, 128, 255, 255, 0, 0, 0])
  const halves = [0, 0, 0x3800, 0x3c00, 0x3c00, 0, 0, 0]
  expect([...prepare({ dims, data, range: [0, 4], half: true }).dados]).toEqual(halves)
  // A range without width has no scale, so everything becomes 0.
  expect([...prepare({ dims, data, range: [4, 4], half: true }).dados]).toEqual(Array(8).fill(0))
})

test('half floats round to the nearest', () => {
  // As numpy gives them, but for the first: there is nothing between it and 0.
  const known = { [2 ** -14]: 0, 0.1: 0x2e66, 0.25: 0x3400, [1 / 3]: 0x3555, 0.99999: 0x3c00 }
  const halves = Uint16Array.from(Object.keys(known), (u) => paraMeioFloat01(Number(u)))
  // Both sides are sorted as text, which is enough to compare them as sets.
  expect([...halves].sort()).toEqual(Object.values(known).sort())
  expect([...rebaixarParaBytes(Uint16Array.of(0, 0x2e66, 0x3800, 0x3c00))]).toEqual([0, 25, 128, 255])
})

test('the next time point and edited labels fill the arrays that are there', () => {
  const dims: Triple = [2, 3, 4]
  const texture = prepare({ dims, data: counted, labels: counted })
  const next = counted.toReversed()
  const again = prepararVolume(
    Float32Array.from(next),
    dims,
    [1, 1, 1],
    { min: 0, max: 255 },
    next,
    ['R', 'A', 'S'],
    512,
    false,
    texture,
  )
  // The same array, not an equal one: the earlier texture now holds the new values too.
  expect(again.dados).toBe(texture.dados)
  expect(again.rotulos).toBe(texture.rotulos)
  expect([...again.dados]).toEqual([...next])

  // Only the last four voxels are 7; labels from the earlier fill must not linger in the list.
  resampleLabels(again, new Uint8Array(24).fill(7, 20), dims, ['R', 'A', 'S'])
  expect(again.valoresRotulo).toEqual([7])
  // One voxel short of the volume, the labels are dropped altogether.
  resampleLabels(again, new Uint8Array(23), dims, ['R', 'A', 'S'])
  expect(again).toMatchObject({ rotulos: null, valoresRotulo: [], blocos: { rotulos: null } })
})

test('a direction is called by the side it points to most', () => {
  const letter = (...direction: Triple) => letraDoEixo(direction, (key) => key).at(-1)
  // On a tie, as between -3 and 3, the earlier axis wins.
  expect([letter(0, 0, 0), letter(-2, 1, 1), letter(0.1, -3, 3), letter(0, 1, -2)]).toEqual([
    'r',
    'l',
    'p',
    'i',
  ])
})
