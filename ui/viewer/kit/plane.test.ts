import { expect, test } from 'vitest'
import type { Triple } from '../../../shared/imaging'
import { extrairPlano, extrairPlanoRotulos, faixaSlab, type SlabMode } from './extract'
import {
  buildGeom,
  type Letters,
  type Orientation,
  orientacaoNaTela,
  PLANES,
  type Plane,
  type PlaneGeometry,
  pixelOfVoxel,
  planesByName,
  uprightSize,
  valueAt,
  voxelOfPixel,
  voxelToMm,
  withStartingTurn,
} from './plane'
import { imagemParaTela, telaParaImagem, VIEWPORT_INICIAL, type ViewportState } from './viewport'

/** A body of 4 × 5 × 3 voxels, each with a value of its own, stored so that x, y and z grow toward the letters. */
function stored(orientation: Orientation) {
  const body = [
    { letters: 'LR', count: 4, sizeMm: 1 },
    { letters: 'PA', count: 5, sizeMm: 2 },
    { letters: 'IS', count: 3, sizeMm: 3 },
  ]
  const axes = orientation.map((letter) => body.findIndex(({ letters }) => letters.includes(letter)))
  const dims = axes.map((axis) => body[axis]!.count)
  const [nx, ny, nz] = dims as Triple
  const data = new Float32Array(nx * ny * nz)
  const placeOf = (voxel: Triple): Triple => {
    const place: Triple = [0, 0, 0]
    axes.forEach((axis, i) => {
      const isForward = body[axis]!.letters[1] === orientation[i]
      place[axis] = isForward ? voxel[i]! : dims[i]! - 1 - voxel[i]!
    })
    return place
  }
  let middle: Triple = [0, 0, 0]
  for (let i = 0; i < data.length; i++) {
    const voxel: Triple = [i % nx, Math.floor(i / nx) % ny, Math.floor(i / nx / ny)]
    const [right, front, up] = placeOf(voxel)
    data[i] = right + 10 * front + 100 * up
    if (data[i] === 111) middle = voxel
  }
  return { orientation, dims, pixDims: axes.map((axis) => body[axis]!.sizeMm), data, placeOf, middle }
}

/** What somebody sees of a plane in a view of 60 × 40: the value and the place of every visible voxel, and the letters. */
function seenIn(file: ReturnType<typeof stored>, name: Plane, own: ViewportState) {
  const { dims, pixDims, orientation, data, placeOf, middle } = file
  const [nx, ny, nz] = dims as Triple
  const plane = planesByName(orientation)[PLANES.indexOf(name)]!
  const geom = buildGeom(plane, dims, pixDims, orientation, middle)
  const out = new Float32Array(geom.width * geom.height)
  extrairPlano(data, nx, ny, nz, plane, geom.sliceIndex, geom.sliceIndex, 'fatia', out)
  const seen = withStartingTurn(own, geom.turn)
  const pixels: string[] = []
  for (let y = 0.25; y < 40; y += 1.5) {
    for (let x = 0.25; x < 60; x += 1.5) {
      const point = telaParaImagem(seen, x, y, 60, 40, geom.unitsW, geom.unitsH)
      if (!point) continue
      const column = Math.floor(point.x / geom.ax)
      const row = Math.floor(point.y / geom.ay)
      const voxel = voxelOfPixel(plane, dims, middle, column, row)
      const shown = out[row * geom.width + column]!
      const back = pixelOfVoxel(plane, dims, voxel)
      const isSame =
        back.column === column && back.row === row && valueAt(data, nx, ny, nz, ...voxel) === shown
      pixels.push(isSame ? `${x} ${y}: ${shown} at ${placeOf(voxel)}` : `${voxel} isn't what is shown`)
    }
  }
  return { name: geom.name, size: uprightSize(geom), letters: orientacaoNaTela(geom, seen), pixels }
}

test('every plane is seen the same way up and by the same name, in whatever order the file is stored', () => {
  const upright = stored(['R', 'A', 'S'])
  const turned: ViewportState[] = [
    VIEWPORT_INICIAL,
    { ...VIEWPORT_INICIAL, rotation: 90, zoom: 2, panX: 3 },
    { ...VIEWPORT_INICIAL, rotation: 270, flipH: true },
    { ...VIEWPORT_INICIAL, rotation: 180, flipV: true, flipH: true },
  ]
  const expected = PLANES.map((name) => turned.map((own) => seenIn(upright, name, own)))
  expect(expected[0]![0]!.letters).toEqual({ top: 'A', right: 'R', bottom: 'P', left: 'L' })
  expect(expected[2]![0]!.letters).toEqual({ top: 'S', right: 'A', bottom: 'I', left: 'P' })
  expect(expected[0]![1]!.letters).toEqual({ top: 'L', right: 'A', bottom: 'R', left: 'P' })
  expect(expected[0]![0]!.pixels[0]).toMatch(/: 140 at 0,4,1$/)

  const pairs = ['RL', 'AP', 'SI']
  const orders = [0, 1, 2].flatMap((a) => [0, 1, 2].filter((b) => b !== a).map((b) => [a, b, 3 - a - b]))
  for (const order of orders) {
    for (let sides = 0; sides < 8; sides++) {
      const orientation = order.map((axis, i) => pairs[axis]![(sides >> i) & 1]!) as Orientation
      const file = stored(orientation)
      const seen = PLANES.map((name) => turned.map((own) => seenIn(file, name, own)))
      expect({ orientation, seen }).toEqual({ orientation, seen: expected })
    }
  }
})

test('a plane keeps the body’s proportions, and its stored order where the header has no letters', () => {
  const geom = buildGeom('coronal', [256, 200, 40], [0.9, 0.9, 3], ['?', '?', '?'], [10, 20, 5])
  expect(geom).toMatchObject({
    ...{ name: 'coronal', label: 'nifti.plano.coronal', turn: { rotation: 0, flipH: false, flipV: false } },
    ...{
      width: 256,
      height: 40,
      dRef: 0.9,
      ax: 1,
      ay: 3 / 0.9,
      unitsW: 256,
      sliceIndex: 20,
      sliceCount: 200,
    },
    ...({ top: '?', right: '?', bottom: '?', left: '?' } satisfies Letters),
  })
  expect(geom.unitsH).toBeCloseTo(133.33, 2)
  expect(buildGeom('axial', [4, 4, 4], [0, NaN, -2], ['R', 'A', 'S'], [0, 0, 0])).toMatchObject({
    ...({ dCol: 1, dRow: 1, dSlice: 1 } satisfies Partial<PlaneGeometry>),
  })
  const at = imagemParaTela(VIEWPORT_INICIAL, 0, 0, 300, 300, geom.unitsW, geom.unitsH)
  expect(at.y).toBeCloseTo(150 - 66.67, 2)
})

test('a voxel lies where the header says, and outside the volume there is none', () => {
  const affine = [
    [-2, 0, 0, 90],
    [0, 0, 3, -126],
    [0, 2, 0, -72],
    [0, 0, 0, 1],
  ] as Parameters<typeof voxelToMm>[0]
  expect(voxelToMm(affine, 10, 20, 5)).toEqual([70, -111, -32])
  affine[1][3] = Number.NaN
  expect(voxelToMm(affine, 10, 20, 5)).toBeNull()
  const data = Float32Array.of(1, 2, Number.NaN, 4)
  expect([0, 1, 2].map((x) => valueAt(data, 2, 2, 1, x, 0, 0))).toEqual([1, 2, null])
  expect(valueAt(data, 2, 2, 1, 0, 1, 0)).toBeNull()
})

test('a slab is projected in every plane as voxel by voxel', () => {
  const [nx, ny, nz] = [4, 3, 5]
  const data = Float32Array.from({ length: nx * ny * nz }, (_, i) => ((i * 37) % 61) - 30)
  data[7] = Number.NaN
  data[8] = Infinity
  const results = {
    maxima: (values: number[]) => Math.max(...values),
    minima: (values: number[]) => Math.min(...values),
    media: (values: number[]) => values.reduce((sum, value) => sum + value, 0) / 3,
    extrema: (values: number[]) =>
      values.reduce((far, one) => (Math.abs(one) > Math.abs(far) ? one : far), 0),
  }
  const numbers = (mode: string, values: number[]) =>
    values.filter((value) => (/^m.*ima$/.test(mode) ? !Number.isNaN(value) : Number.isFinite(value)))
  for (const plane of PLANES) {
    for (const [mode, result] of Object.entries(results)) {
      const geom = buildGeom(plane, [nx, ny, nz], [1, 1, 1], ['R', 'A', 'S'], [0, 0, 0])
      const expected = Float32Array.from({ length: geom.width * geom.height }, (_, i) => {
        const values = [0, 1, 2].map((slice) => {
          const at = [i % geom.width, Math.floor(i / geom.width)] as const
          const [x, y, z] = voxelOfPixel(plane, [nx, ny, nz], [slice, slice, slice], ...at)
          return data[x + nx * (y + ny * z)]!
        })
        const value = result(numbers(mode, values))
        return Number.isFinite(value) ? value : 0
      })
      const out = new Float32Array(expected.length)
      extrairPlano(data, nx, ny, nz, plane, 0, 2, mode as SlabMode, out)
      expect({ plane, mode, out }).toEqual({ plane, mode, out: expected })
    }
  }
  const empty = new Float32Array(1)
  extrairPlano(Float32Array.of(NaN, NaN), 1, 1, 2, 'axial', 0, 1, 'maxima', empty)
  expect(empty[0]).toBe(0)

  const labels = new Uint8Array(6)
  extrairPlanoRotulos(Uint8Array.of(1, 2, 3, 4, 5, 6, 7, 8), 2, 3, 2, 'axial', 9, labels)
  expect([...labels]).toEqual([0, 0, 0, 0, 7, 8])
})

test('a slab has the wished thickness and is moved to stay inside the volume', () => {
  const cases: [...Parameters<typeof faixaSlab>, from: number, to: number][] = [
    ['fatia', 120, 100, 20, 1, 99, 99],
    ['maxima', 50, 100, null, 1, 0, 99],
    ['maxima', 50, 100, 20, 3, 47, 53],
    ['media', 3, 100, 20, 1, 0, 19],
    ['media', 99, 100, 20, 1, 80, 99],
    ['minima', 1, 100, 20, 3, 0, 6],
    ['minima', 5, 100, 0.4, 1, 5, 5],
    ['maxima', 0, 1, null, 1, 0, 0],
    ['maxima', 1, 4, 90, 1, 0, 3],
  ]
  for (const [mode, index, count, thickness, sliceMm, from, to] of cases) {
    expect(faixaSlab(mode, index, count, thickness, sliceMm)).toEqual({ from, to })
  }
})
