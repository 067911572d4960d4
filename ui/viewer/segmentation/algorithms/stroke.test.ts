import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import type { Plane } from '../../kit'
import { pintarCapsula } from './stroke'

const DIMS: Triple = [14, 12, 10]
/** As files say 1.2 mm, which is a little more. */
const HEADER_MM = Math.fround(1.2)
const SIZES: Triple = [0.7, 1, 1.9]

function places(labels: Uint8Array, label: number): Triple[] {
  const [nx, ny] = DIMS
  return [...labels.keys()]
    .filter((i) => labels[i] === label)
    .map((i) => [i % nx, Math.floor(i / nx) % ny, Math.floor(i / nx / ny)])
}

test.each<Plane | undefined>([undefined, 'axial', 'coronal', 'sagittal'])(
  'a stroke is what a ball or a disc sweeps (%s)',
  (plano) => {
    const [a, b]: [Triple, Triple] = [
      [3, 2.5, 4],
      [12.2, 7, 6],
    ]
    const labels = new Uint8Array(14 * 12 * 10)
    pintarCapsula(labels, DIMS, SIZES, a, b, 2.03, 1, { plano })
    const fixed = { axial: 2, coronal: 1, sagittal: 0, none: -1 }[plano ?? 'none']
    const slice = { axial: 4, coronal: 3, sagittal: 3, none: -1 }[plano ?? 'none']
    const isSwept = (voxel: Triple) => {
      if (plano && voxel[fixed] !== slice) return false
      return Array.from({ length: 2001 }, (_, i) => i / 2000).some((t) => {
        const offsets = voxel.map((at, axis) =>
          axis === fixed ? 0 : (at - a[axis]! - t * (b[axis]! - a[axis]!)) * SIZES[axis]!,
        )
        return Math.hypot(...offsets) <= 2.03
      })
    }
    expect(places(labels, 1)).toEqual(places(new Uint8Array(labels.length), 0).filter(isSwept))
  },
)

test.each<[string, number, Triple, Plane | undefined, number]>([
  ['a ball reaches the centres at its very radius', 1.2, [5, 5, 5], undefined, 7],
  ['so does a disc', 1.2, [5, 5, 5], 'axial', 5],
  ['a small one takes its own voxel', 0.4, [5, 5, 5], undefined, 1],
  ['without a radius there is no stroke', 0, [5, 5, 5], undefined, 0],
  ['a ball outside reaches in', 1.2, [5, 5, -1], undefined, 1],
  ['a slice outside does not', 1.2, [5, 5, -1], 'axial', 0],
])('%s', (_, radius, at, plano, count) => {
  const labels = new Uint8Array(14 * 12 * 10)
  pintarCapsula(labels, DIMS, [HEADER_MM, HEADER_MM, HEADER_MM], at, at, radius, 1, { plano })
  expect(places(labels, 1).length).toBe(count)
})

test('strokes leave locked segments alone, and the eraser every other one', () => {
  const row = [1, 2, 3, 0]
  const stroke = (target: number, apagar: boolean) => {
    const labels = Uint8Array.from(row)
    pintarCapsula(labels, [4, 1, 1], [1, 1, 1], [0, 0, 0], [3, 0, 0], 1, target, { apagar, bloqueados: [3] })
    return [...labels]
  }
  expect(stroke(1, false)).toEqual([1, 1, 3, 1])
  expect(stroke(1, true)).toEqual([0, 2, 3, 0])
  for (const target of [0, 3, 256])
    for (const erases of [false, true]) expect(stroke(target, erases)).toEqual(row)
})
