/*
 * Runs readSurface and readSurfaceOverlay on small mesh folders in a temporary directory that is
 * removed at the end. The folder builder starts from one valid triangle and lays a case's manifest
 * fields and blocks over it, so that a case states just how it differs. The tables then compare
 * part of the answer: the data of an accepted mesh, or the code of a refused one. A shared counter
 * names the built folders, so that no case writes into the folder of another.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { readSurface, readSurfaceOverlay } from '.'

const root = mkdtempSync(join(tmpdir(), 'surfaces-'))
afterAll(() => rmSync(root, { recursive: true, force: true }))

const TRIANGLE = new Float32Array([0, 0, 0, 1, 0, 0, 0, 1, 0])

interface Mesh {
  manifest?: object | string
  blocks?: Record<string, Float32Array | Uint32Array | Uint8Array>
}

let made = 0

/** A folder with one triangle, changed as the test needs. */
function mesh({ manifest, blocks }: Mesh = {}): string {
  const folder = join(root, String(made++))
  mkdirSync(folder)
  const fields = { vertexCount: 3, faceCount: 1, ...(manifest as object) }
  // A manifest given as text goes out as it is, which allows broken JSON. One given as an object
  // is written behind a byte order mark, so that the accepted meshes also show that the reader
  // copes with it.
  writeFileSync(
    join(folder, 'malha.json'),
    typeof manifest === 'string' ? manifest : `\uFEFF${JSON.stringify(fields)}`,
  )
  const all = { 'vertices.f32': TRIANGLE, 'faces.u32': new Uint32Array([0, 1, 2]), ...blocks }
  for (const [name, values] of Object.entries(all)) writeFileSync(join(folder, name), values)
  return folder
}

/**
 * The edges (1, 0, 0) and (0, 1, 0) of face 0, 1, 2 have the cross product (0, 0, 1), which is
 * expected at each of the three vertices.
 */
const UP = new Float32Array([0, 0, 1, 0, 0, 1, 0, 0, 1])

test('a mesh is answered with what its manifest leaves out', async () => {
  // The count of 2.5 must come back as 3, 'LH ' with its trailing space as the left side, and a
  // structure that is not text as an empty one.
  const folder = mesh({
    manifest: { vertexCount: 2.5, format: 'GIFTI 1.0', hemisphere: 'LH ', structure: 7 },
  })
  const expected = {
    filePath: folder,
    format: 'gifti',
    vertexCount: 3,
    hemisphere: 'esquerdo',
    structure: '',
    vertices: TRIANGLE,
    faces: new Uint32Array([0, 1, 2]),
    normals: UP,
    bounds: [0, 0, 0, 1, 1, 0],
    center: [0.5, 0.5, 0],
    overlays: [],
  }
  expect(await readSurface(folder)).toMatchObject({ ok: true, data: expected })
  const path = join(folder, 'malha.json')
  expect(await readSurface(path)).toMatchObject({ ok: true, data: { ...expected, filePath: path } })
})

// Bounds from -1 to 3 in x and -1 to 1 in y and z have their middle at (1, 0, 0). Where the
// minimum 5 lies above the maximum 1, the centre is expected to come from the vertices instead. In
// the reversed face, 0 - n keeps a zero positive; -n would give -0, which the matcher tells from
// 0.
test.each<[string, Mesh, object]>([
  ['bounds given', { manifest: { bounds: [-1, -1, -1, 3, 1, 1] } }, { center: [1, 0, 0] }],
  ['bounds upside down', { manifest: { bounds: [5, 0, 0, 1, 1, 1] } }, { center: [0.5, 0.5, 0] }],
  [
    'the other side',
    { blocks: { 'faces.u32': new Uint32Array([0, 2, 1]) } },
    { normals: UP.map((n) => 0 - n) },
  ],
  [
    'no triangles',
    { manifest: { faceCount: 0 }, blocks: { 'faces.u32': new Uint32Array() } },
    { normals: UP },
  ],
  [
    'normals given',
    { manifest: { files: { normais: 'n' } }, blocks: { n: TRIANGLE } },
    { normals: TRIANGLE },
  ],
  [
    'normals cut',
    { manifest: { files: { normals: 'n' } }, blocks: { n: new Uint8Array(8) } },
    { normals: UP },
  ],
  ['bytes left over', { blocks: { 'vertices.f32': bytesOf(TRIANGLE, 3) } }, { vertices: TRIANGLE }],
  ['a block elsewhere', { manifest: { files: { vertices: '../vertices.f32' } } }, { vertices: TRIANGLE }],
])('%s', async (_, given, expected) => {
  expect(await readSurface(mesh(given))).toMatchObject({ ok: true, data: expected })
})

// Four bytes too many make one more whole float and refuse the mesh, whereas the three in the
// table above are less than a float and pass. Index 3 is out of range because three vertices are
// numbered 0 to 2.
test.each<[string, Mesh, string]>([
  ['no object', { manifest: '[]' }, 'manifesto-invalido'],
  ['no JSON', { manifest: '{' }, 'manifesto-invalido'],
  ['a count as text', { manifest: { vertexCount: '100' } }, 'manifesto-invalido'],
  ['no vertices', { manifest: { vertexCount: 0.4 } }, 'manifesto-invalido'],
  ['too many vertices', { manifest: { vertexCount: 5_000_001 } }, 'malha-grande'],
  ['a vertex too many', { blocks: { 'vertices.f32': bytesOf(TRIANGLE, 4) } }, 'malha-incompleta'],
  ['a block missing', { manifest: { files: { faces: 'f' } } }, 'malha-incompleta'],
  ['a vertex that is not there', { blocks: { 'faces.u32': new Uint32Array([0, 1, 3]) } }, 'malha-corrompida'],
])('refused: %s', async (_, given, code) => {
  expect(await readSurface(mesh(given))).toMatchObject({ ok: false, code })
})

test('declared maps come along, and one that does not fit is left out', async () => {
  // The label without a value is dropped; the one with nothing but a value gets an empty name and
  // a default colour.
  const labels = [{ value: 2, name: 'V1', color: [255, 0, 0] }, { name: 'no value' }, { value: 3 }]
  // The last three must vanish without failing the mesh: two values for three vertices, a path
  // outside the folder, and an entry that is no object.
  const overlays = [
    { file: 'a.f32', min: 0, max: 9 },
    { file: 'b.f32', name: 'regions', kind: 'rotulos', labels, min: 0 },
    { file: 'short.f32' },
    { file: '/etc/passwd' },
    'no declaration',
  ]
  // NaN takes no part in the range, so b.f32 comes back with 2 to 3. Its lone min of 0 is not
  // used, while a.f32 keeps its complete pair of 0 and 9.
  const values = new Float32Array([2, Number.NaN, 3])
  const blocks = { 'a.f32': values, 'b.f32': values, 'short.f32': new Float32Array(2) }
  const answer = await readSurface(mesh({ manifest: { overlays }, blocks }))
  expect(answer.ok && answer.data.overlays).toEqual([
    { name: 'a.f32', data: values, min: 0, max: 9, kind: 'continuo' },
    {
      name: 'regions',
      data: values,
      min: 2,
      max: 3,
      kind: 'rotulos',
      labels: [labels[0], { value: 3, name: '', color: [0.72, 0.72, 0.75] }],
    },
  ])
})

test('one more map is taken from a block or from another mesh folder, by its name', async () => {
  const surfacePath = mesh({ blocks: { 'Area.F32': TRIANGLE.subarray(0, 3), 'long.f32': TRIANGLE } })
  const one = { 'curv.f32': new Float32Array(3), 'thickness.f32': new Float32Array([1, 2, 3]) }
  const overlays = [
    { file: 'curv.f32', name: 'curv' },
    { file: 'thickness.f32', name: 'thickness' },
  ]
  // The folder's own name ends in .thickness, and that must pick the second declared map, not the
  // first. The side comes from the manifest's rh, in spite of the lh in the name.
  const named = join(root, 'lh.thickness')
  mkdirSync(named)
  writeFileSync(
    join(named, 'malha.json'),
    JSON.stringify({ vertexCount: 3, faceCount: 0, hemisphere: 'rh', overlays }),
  )
  for (const [name, values] of Object.entries(one)) writeFileSync(join(named, name), values)

  const read = (overlayPath: string) => readSurfaceOverlay({ surfacePath, overlayPath })
  expect(await read(join(surfacePath, 'Area.F32'))).toMatchObject({
    ok: true,
    data: { name: 'Area', max: 0 },
  })
  expect(await read(named)).toMatchObject({
    ok: true,
    data: { name: 'thickness', min: 1, max: 3, hemisphere: 'direito' },
  })
  expect(await read(join(surfacePath, 'long.f32'))).toMatchObject({ ok: false, code: 'overlay-incompativel' })
  expect(await read(surfacePath)).toMatchObject({ ok: false, code: 'overlay-ausente' })
  expect(await read(join(root, 'nothing.curv'))).toMatchObject({ ok: false, code: 'arquivo-inexistente' })
})

/**
 * Appends `more` zero bytes to the values. It copies the whole underlying buffer, so `values` must
 * not be a view on part of a larger one.
 */
function bytesOf(values: Float32Array, more: number): Uint8Array {
  const bytes = new Uint8Array(values.byteLength + more)
  bytes.set(new Uint8Array(values.buffer))
  return bytes
}
