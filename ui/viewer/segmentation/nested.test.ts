import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Triple } from '../../../shared/imaging'
import { labelValues } from './algorithms/labels'
import { labelsOf, propose, use } from './dev/proposed'
import { emptySegment } from './review/actions'
import { mascaraPublicavel } from './review/measures'
import { alterarSegmento } from './segments'
import { editorOf, innerSegments, setParameters } from './state'
import type { Tool } from './tools'

beforeEach(() => {
  vi.stubGlobal('requestAnimationFrame', (action: () => void) => queueMicrotask(action))
})
afterEach(() => vi.unstubAllGlobals())

const DIMS: Triple = [17, 17, 9]
const AWAY = Float64Array.from({ length: 17 * 17 * 9 }, (_, i) =>
  Math.hypot((i % 17) - 8, (Math.floor(i / 17) % 17) - 8, 2 * (Math.floor(i / 289) - 4)),
)

const GRID = { dims: DIMS, pixDims: [1, 1, 2] as Triple }

test.each<[Tool, Parameters<typeof setParameters>[1]]>([
  ['margem', { margemMm: 2 }],
  ['margem', { margemMm: -2 }],
  ['ilhas', { modoIlhas: 'preencher_buracos' }],
  ['ilhas', { modoIlhas: 'maior' }],
  ['suavizar', { modoSuavizar: 'abertura', raioSuavizar: 2 }],
  ['componentes', { minVoxelsComponentes: 9 }],
  ['pincel', { raioMm: 7 }],
  ['borracha', { raioMm: 2 }],
  ['clique', { raioClique: 9 }],
])(
  '%s with %o changes a tumour as if it were one, and the core in it stays the core',
  async (tool, parameters) => {
    // A core that reaches the border, and a piece of the tumour elsewhere.
    const tumour = AWAY.map((mm, i) => (mm <= 5 ? (mm <= 3 || i % 17 > 10 ? 1 : 2) : i < 4 ? 2 : 0))
    const nested = propose({ ...GRID, path: '/d/glioma-rotulos.nii', dados: tumour })
    const single = propose({
      ...GRID,
      path: '/d/glioma-rotulos.nii',
      dados: tumour.map((label) => (label ? 2 : 0)),
    })
    for (const view of [nested, single]) {
      setParameters(view, parameters)
      await use(view, tool, 2, [8, 8, 4])
    }
    const expected = labelsOf(single).map((label, i) => (label && tumour[i] === 1 ? 1 : label))
    expect([...labelsOf(nested)]).toEqual([...expected])
  },
)

test.each<[Tool, Parameters<typeof setParameters>[1]]>([
  ['margem', { margemMm: -1 }],
  ['suavizar', { modoSuavizar: 'abertura', raioSuavizar: 2 }],
  ['ilhas', { modoIlhas: 'maior' }],
  ['borracha', { raioMm: 2 }],
  ['clique', { raioClique: 9 }],
])('what %s with %o takes from a core stays in the tumour', async (tool, parameters) => {
  // Only the middle of the core is bright, and a part of it lies apart.
  const dados = AWAY.map((mm, i) => (mm > 7 ? 0 : mm <= 5 || i % 17 === 15 ? 1 : 2))
  const scan = Float32Array.from(AWAY, (mm) => +(mm <= 3))
  const view = propose({ ...GRID, path: '/d/glioma-rotulos.nii', dados, scan })
  setParameters(view, parameters)
  await use(view, tool, 1, [8, 8, 4])
  const after = [...labelsOf(view)]
  expect(after.filter((label) => label === 1).length).toBeLessThan(dados.filter((one) => one === 1).length)
  expect(after.map((label) => label > 0)).toEqual([...dados].map((label) => label > 0))
})

test.each<[Tool, Parameters<typeof setParameters>[1], at: Triple]>([
  ['ilhas', { modoIlhas: 'maior' }, [0, 0, 0]],
  ['borracha', { raioMm: 2 }, [1, 1, 0]],
  ['clique', { raioClique: 4 }, [1, 1, 0]],
])('what %s with %o takes from a core far from any tumour is gone', async (tool, parameters, at) => {
  const isVessel = (i: number) => i % 17 < 3 && Math.floor(i / 17) < 3
  const dados = AWAY.map((mm, i) => (mm <= 3 || isVessel(i) ? 1 : mm <= 5 ? 2 : 0))
  const view = propose({ ...GRID, path: '/d/glioma-rotulos.nii', dados })
  setParameters(view, parameters)
  editorOf(view).setState({ modoClique: 'remover' })
  await use(view, tool, 1, at)
  expect([...labelsOf(view)]).toEqual([...dados].map((label, i) => (isVessel(i) ? 0 : label)))
})

test('clearing a core takes away what refusing it would', async () => {
  const dados = AWAY.map((mm) => (mm <= 2 ? 4 : mm <= 4 ? 1 : mm <= 6 ? 2 : 0))
  const view = propose({ ...GRID, path: '/d/glioma-rotulos.nii', dados })
  emptySegment(view, 1)
  expect([...labelsOf(view)]).toEqual([...mascaraPublicavel(Uint8Array.from(dados), [1]).dados])
})

test('a core that was split is still the tumour’s, and the same in files', async () => {
  const dados = AWAY.map((mm, i) => (mm > 7 ? 0 : mm <= 5 || i % 17 === 15 ? 1 : 2))
  const view = propose({ ...GRID, path: '/d/glioma-rotulos.nii', dados })
  await use(view, 'componentes', 1, [0, 0, 0])
  const state = editorOf(view).getState()
  expect(innerSegments(state, 2)).toEqual([1, 3])
  const values = labelValues(state.estado!.segmentos)
  expect([...labelsOf(view)].map((label) => values[label])).toEqual([...dados])
})

test('lesions are locked and hidden with their class', async () => {
  const view = propose({
    ...GRID,
    path: '/d/wmh-segmentacao.nii',
    dados: AWAY.map((mm, i) => (mm <= 3 ? 77 : i < 9 ? 77 : 41 * +(mm < 5))),
  })
  alterarSegmento(view, 77, { bloqueado: true, visivel: false })
  const { segmentos } = editorOf(view).getState().estado!
  expect(segmentos.filter(({ bloqueado, visivel }) => bloqueado && !visivel).map(({ id }) => id)).toEqual([
    77, 1, 2,
  ])
  const before = [...labelsOf(view)]
  setParameters(view, { raioMm: 4 })
  await use(view, 'pincel', 41, [8, 8, 4])
  expect([...labelsOf(view)]).toEqual(before)
})
