import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Triple } from '../../../shared/imaging'
import { labelsOf, propose, use } from './dev/proposed'
import type { ToolParameters } from './parameters'
import { setParameters } from './state'
import type { Tool } from './tools'
import { desfazer } from './undo'

beforeEach(() => {
  vi.stubGlobal('requestAnimationFrame', (action: () => void) => queueMicrotask(action))
})
afterEach(() => vi.unstubAllGlobals())

const DIMS: Triple = [44, 36, 12]

/** Twenty lesions of 4 to 80 voxels, by their numbers. */
const LESIONS = new Uint8Array(44 * 36 * 12)
for (let n = 0; n < 20; n++) {
  const [columns, rows, slices] = [2 + (n % 3), 2 + (n % 4), 1 + (n % 4)]
  for (let i = 0; i < columns * rows * slices; i++) {
    const x = 2 + 8 * (n % 5) + (i % columns)
    const y = 2 + 8 * Math.floor(n / 5) + (Math.floor(i / columns) % rows)
    LESIONS[x + 44 * (y + 36 * (2 + (n % 3) + Math.floor(i / columns / rows)))] = n + 1
  }
}

/** What a file names so holds of a lesion, and the segment that stands for all. */
const FORMS: [path: string, id: number, labelOf: (lesion: number) => number][] = [
  ['/d/mascara.nii', 1, () => 1],
  ['/d/em-lesoes.nii', 1, () => 1],
  // Some with a core, some of it alone.
  ['/d/glioma-rotulos.nii', 2, (lesion) => [2, 1, 4][lesion % 3]!],
]

const HARMLESS: [Tool, Partial<ToolParameters>][] = [
  ['suavizar', { modoSuavizar: 'mediana' }],
  ['suavizar', { modoSuavizar: 'abertura' }],
  ['suavizar', { modoSuavizar: 'gaussiana' }],
  ['componentes', {}],
  ['sementes', {}],
  ['preencher_fatias', {}],
  ['propagar', {}],
]

test.each(FORMS)('%s: no tool takes a lesion for a part of another', async (path, id, labelOf) => {
  const scan = Float32Array.from(LESIONS, (lesion) => (lesion ? 9 : 0))
  const missed = (lesion: number) => lesion === 7
  const open = () => {
    const dados = LESIONS.map((lesion) => (lesion && !missed(lesion) ? labelOf(lesion) : 0))
    return propose({ path, dims: DIMS, pixDims: [1, 1, 3], dados, scan })
  }
  const marked = (labels: Uint8Array) => labels.map(Number).map((label) => +(label > 0))
  for (const [tool, parameters] of HARMLESS) {
    const view = open()
    setParameters(view, parameters)
    const before = marked(labelsOf(view))
    await use(view, tool, id, [0, 0, 0])
    expect([tool, parameters, marked(labelsOf(view))]).toEqual([tool, parameters, before])
  }
  const view = open()
  await use(view, 'clique', id, [11, 11, 3])
  expect(marked(labelsOf(view))).toEqual(marked(LESIONS))
})

test('what was last drawn on the slice on display is carried on, and no other lesion', async () => {
  const scan = Float32Array.from(LESIONS, (lesion) => (lesion ? 9 : 0))
  const dados = LESIONS.map((lesion) => +(lesion === 12))
  const view = propose({ path: '/d/mascara.nii', dims: DIMS, pixDims: [1, 1, 3], dados, scan })
  setParameters(view, { cliqueSoCorte: true })
  // Two lesions on one slice, and one on the next.
  await use(view, 'clique', 1, [27, 3, 4])
  await use(view, 'clique', 1, [18, 11, 4])
  await use(view, 'clique', 1, [35, 27, 5])
  const carryOn = async (z: number) => {
    view.setState(({ position: [x, y] }) => ({ position: [x, y, z] }))
    await use(view, 'propagar', 1, [0, 0, 0])
    return [4, 8, 12, 20].map((n) => labelsOf(view).filter((label, i) => label && LESIONS[i] === n).length)
  }
  expect(await carryOn(4)).toEqual([10, 60, 80, 15])
  expect(await carryOn(5)).toEqual([10, 60, 80, 60])
  for (let i = 0; i < 4; i++) desfazer(view)
  expect(await carryOn(4)).toEqual([40, 0, 80, 0])
})

test('of a mask that was just opened, what is drawn on the slice on display is carried on', async () => {
  const scan = Float32Array.from(LESIONS, (lesion) => (lesion ? 9 : 0))
  const isOnSlice = (i: number) => Math.floor(i / (DIMS[0] * DIMS[1])) === 3
  const dados = LESIONS.map((lesion, i) => +(lesion === 12 || (lesion === 8 && isOnSlice(i))))
  const view = propose({ path: '/d/mascara.nii', dims: DIMS, pixDims: [1, 1, 3], dados, scan })
  view.setState({ position: [0, 0, 3] })
  await use(view, 'propagar', 1, [0, 0, 0])
  expect([8, 12].map((n) => labelsOf(view).filter((label, i) => label && LESIONS[i] === n).length)).toEqual([
    60, 80,
  ])
})
