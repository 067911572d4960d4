/*
 * Checks the logic behind the surface viewer on small invented data, without drawing anything:
 * names of maps, preparation of meshes and overlays, picking, percentiles, colours per vertex and
 * the limits of the colour scale. Two helpers build the input: `overlay` makes a map from plain
 * numbers, `sheets` a mesh whose area and corners can be worked out by hand. The last test walks
 * one view through a series of changes, so its expectations rest on the steps before them and
 * their order matters.
 */
import { expect, test } from 'vitest'
import type { SurfaceMesh, SurfaceOverlay } from '../../../shared/imaging'
import { calcularMvp, MATRIZ_VISTA } from '../gpu'
import { VIEWPORT_INICIAL } from '../kit'
import { prepararMalha } from './mesh'
import { percentis, prepararSobreposicao } from './overlay'
import { vertexAt } from './pick'
import { coresCpuPorVertice } from './splats'
import { chooseOverlay, createSurfaceView, definirLimites, isOtherSide } from './state'
import { overlayNames } from './words'

const NAN = Number.NaN

/**
 * The default range of 0 to 0 and the kind `continuo` hold unless `more` replaces them.
 */
function overlay(values: number[], more: Partial<SurfaceOverlay> = {}): SurfaceOverlay {
  return { name: 'map', data: Float32Array.from(values), min: 0, max: 0, kind: 'continuo', ...more }
}

/** A bumpy sheet over the square from 0 to `side`, with another one beneath it, in an order of no use. */
function sheets(side: number): SurfaceMesh {
  const row = side + 1
  const vertices = Float32Array.from({ length: 6 * row * row }, (_, i) => {
    // The remainder makes the second sheet repeat the x and y of the first; only z sets them
    // apart, by 5.
    const vertex = Math.floor(i / 3) % (row * row)
    const [x, y] = [vertex % row, Math.floor(vertex / row)]
    return i % 3 === 0 ? x : i % 3 === 1 ? y : Math.sin(x) - (i < 3 * row * row ? 0 : 5)
  })
  const faces: number[][] = []
  for (let at = 0; at < 2 * row * row; at++) {
    // A vertex in the last column or last row starts no square. Without this check triangles would
    // join the end of one row to the next, or the upper sheet to the lower one.
    if (at % row === side || Math.floor(at / row) % row === side) continue
    faces.push([at, at + 1, at + row], [at + 1, at + row + 1, at + row])
  }
  // 7919 is prime, so stepping by it visits each face exactly once as long as the number of faces,
  // 4 · side², is no multiple of it. Sides 1, 4 and 40 give 4, 64 and 6400 faces.
  const shuffled = faces.map((_, i) => faces[(i * 7919) % faces.length]!)
  return {
    filePath: '/d/lh.pial',
    format: 'freesurfer',
    hemisphere: 'esquerdo',
    structure: '',
    overlays: [],
    vertexCount: vertices.length / 3,
    faceCount: faces.length,
    vertices,
    normals: vertices,
    faces: Uint32Array.from(shuffled.flat()),
    bounds: [0, 0, -6, side, side, 1],
    center: [side / 2, side / 2, -2.5],
  }
}

test('maps of one name are told apart by their files', () => {
  const maps = Array.from({ length: 5 }, (_, i) => overlay([], { name: i === 4 ? 'area' : 'thickness' }))
  const paths = ['/a/lh.thickness', '/a/rh.thickness', '/b/rh.thickness', '/a/rh.area']
  // Map 0 gets no path, as if it came with the mesh, and so keeps "thickness" even though others
  // share that name. "area" is unique and stays short although its file is known.
  const added = Object.fromEntries(paths.map((path, i) => [path, maps[i + 1]!]))
  const names = ['thickness', 'lh.thickness', 'a/rh.thickness', 'b/rh.thickness', 'area']
  expect(overlayNames({ overlays: maps, added })).toEqual(names)
})

test('the area is that of all triangles, and two vertices make no surface', () => {
  const mesh = sheets(4)
  // Flattening both sheets makes the area exact: 2 sheets of 4 × 4 are 32. The bounds are left as
  // they were, with a height of 7, which shows that `raio` is half the diagonal of the bounds:
  // hypot(4, 4, 7) / 2 = 4.5.
  mesh.vertices.forEach((_, i) => {
    if (i % 3 === 2) mesh.vertices[i] = 0
  })
  expect(prepararMalha(mesh)).toMatchObject({ area: 32, raio: Math.hypot(4, 4, 7) / 2 })
  expect(prepararMalha({ ...mesh, vertexCount: 2 })).toBeNull()
})

test('the vertex under the pointer belongs to the nearest triangle there', () => {
  const side = 40
  const mesh = prepararMalha(sheets(side))!
  const area = 400
  const row = side + 1
  const at = (view: 'superior' | 'inferior', x: number, y: number) => {
    const lying = { ...VIEWPORT_INICIAL, zoom: 8 }
    const mvp = calcularMvp(MATRIZ_VISTA[view](), mesh.center, 2 * mesh.raio, lying, area, area)
    return vertexAt(mesh, mvp, x, y)
  }
  // Each square of the sheet is 8 of 400 pixels wide; its lower left triangle ends at the corner above that.
  const share = (square: number) => (8 * (square - side / 2) * 2) / area
  for (const [x, y] of [
    [0, 0],
    [17, 5],
    [39, 39],
  ] as const) {
    // This is the last vertex of the triangle that was hit, not the corner closest to the pointer,
    // which would be x + y · row.
    const corner = x + (y + 1) * row
    expect(at('superior', share(x + 0.3), share(y + 0.3))).toBe(corner)
    // Seen from below, x is mirrored and the lower sheet is the nearer one. Its vertices follow
    // those of the upper sheet, hence the offset of row · row.
    expect(at('inferior', -share(x + 0.3), share(y + 0.3))).toBe(corner + row * row)
  }
  // The sheet ends at 0.8, so 0.9 is beside it.
  expect(at('superior', 0.9, 0)).toBeNull()
})

test.each<[string, number[], Partial<SurfaceOverlay>, object]>([
  ['a range upside down is read off the values', [3, NAN, -1], { min: 5, max: 1 }, { min: -1, max: 3 }],
  ['no number at all', [NAN, NAN, NAN], { min: NAN }, { min: 0, max: 1, p2: 0, p98: 1 }],
  ['zero to zero stays so', [0, 0, 0], {}, { min: 0, max: 0, p2: 0, p98: 0 }],
  ['a map of another mesh', [1, 1], { kind: 'rotulos' }, { compativel: false, cores: null, legenda: [] }],
  [
    'regions, the largest first; of two names the later one, in whichever scale of colours',
    [7, 2, 2],
    {
      kind: 'rotulos',
      labels: [
        { value: 2, name: 'old', color: [0, 0, 0] },
        { value: 2, name: 'ínsula', color: [255, 128, 0] },
        { value: 7, name: '', color: [1, 0.5, 0] },
      ],
    },
    {
      legenda: [
        { valor: 2, nome: 'ínsula', cor: [255, 128, 0], contagem: 2 },
        { valor: 7, nome: '', cor: [255, 128, 0], contagem: 1 },
      ],
    },
  ],
])('%s', (_, values, more, expected) => {
  // The mesh has 3 vertices, which is why the map of two values does not fit. Only the fields
  // listed in a case are compared. In the last case 0.5 on the scale up to 1 becomes 128 on the
  // scale up to 255.
  expect(prepararSobreposicao(overlay(values, more), 3)).toMatchObject(expected)
})

test('percentiles hold for long maps, whatever is missing in them', () => {
  // The values climb from 0 to 100 with one in three missing, so a percentile is nearly its own
  // number. The comparison allows a difference of 0.05.
  const values = Float32Array.from({ length: 1_000_000 }, (_, i) => (i % 3 === 0 ? NAN : i / 10_000))
  const { p2, p98 } = percentis(values)
  expect(p2).toBeCloseTo(2, 1)
  expect(p98).toBeCloseTo(98, 1)
})

test('without the graphics card each value takes the colour that its place between the limits has', () => {
  const map = prepararSobreposicao(overlay([1.9, 2, 4, 9, NAN, Infinity]), 6)
  // Entry n of this colormap is the grey n, so the red byte read below tells which entry was
  // taken.
  const colormap = Array.from({ length: 768 }, (_, i) => Math.floor(i / 3))
  const red = (inverter: boolean) =>
    Array.from(
      coresCpuPorVertice(6, map, { colormap, limInf: 2, limSup: 4, inverter }),
      (colour) => colour & 255,
    )
  // With limits 2 and 4, the value 2 takes entry 0, while 4 and 9 take 255. The 184 goes to
  // vertices without a colour of the map: 1.9 lies below the lower limit, and NaN and Infinity are
  // no finite values. Inverting leaves those as they are.
  expect(red(false)).toEqual([184, 0, 255, 255, 184, 184])
  expect(red(true)).toEqual([184, 255, 0, 0, 184, 184])
})

test('limits never meet, and a map of the other hemisphere is known as such', () => {
  const view = createSurfaceView('/d/lh.pial')
  // The vertex count is cut to 3 so that maps of three values fit this mesh.
  const malha = prepararMalha({ ...sheets(1), vertexCount: 3 })
  const sides = ['esquerdo', 'direito', 'desconhecido', undefined] as const
  const overlays = sides.map((hemisphere) => overlay([3, 3, 3], { min: 3, max: 3, hemisphere }))
  view.setState({ malha, overlays })
  const wrong = sides.map((_, i) => {
    chooseOverlay(view, i)
    return isOtherSide(view.getState())
  })
  // An unknown or absent hemisphere is not taken for the wrong one.
  expect(wrong).toEqual([false, true, false, false])
  const limits = () => [view.getState().limInf, view.getState().limSup]
  // A map with the single value 3 gets an upper limit one higher, so that the scale has a width.
  expect(limits()).toEqual([3, 4])
  definirLimites(view, 7, 5)
  // Limits given in reverse are swapped, equal ones are parted by a millionth, and NaN leaves the
  // previous pair in place.
  expect(limits()).toEqual([5, 7])
  definirLimites(view, 5, 5)
  expect(limits()).toEqual([5, 5.000001])
  definirLimites(view, NAN, 5)
  expect(limits()).toEqual([5, 5.000001])
})
