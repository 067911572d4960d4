import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Triple } from '../../../shared/imaging'
import { sampleView } from '../planes/dev/sampleView'
import type { VolumeView } from '../planes/view'
import { ACTIONS } from './actions'
import { PilhaDesfazer } from './algorithms/history'
import { criarMascaraVazia } from './files'
import { controlsOf } from './gestures'
import { alterarSegmento, apagarSegmento, criarSegmento } from './segments'
import { editorOf, setParameters } from './state'
import type { Tool } from './tools'
import { abrirPasso, desfazer, fecharPasso, refazer } from './undo'

beforeEach(() => {
  vi.stubGlobal('requestAnimationFrame', (action: () => void) => queueMicrotask(action))
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const DIMS: Triple = [14, 12, 10]

/** Intensities in two halves, and a mask with one segment. */
function edited(dims = DIMS): VolumeView {
  const data = Float32Array.from({ length: dims[0] * dims[1] * dims[2] }, (_, i) =>
    i % dims[0] < dims[0] / 2 ? 1 : 7,
  )
  const view = sampleView({ dims, data })
  criarMascaraVazia(view)
  criarSegmento(view)
  return view
}

const stateOf = (view: VolumeView) => {
  const { estado } = editorOf(view).getState()
  return { labels: estado!.rotulos.slice(), segments: estado!.segmentos }
}

function stroke(view: VolumeView, ferramenta: Tool, from: Triple, to: Triple) {
  editorOf(view).setState({ ferramenta })
  const controls = controlsOf(view)
  controls.iniciarGesto()
  controls.traco(from, from, 'axial')
  controls.traco(from, to, 'axial')
  controls.concluirGesto()
}

async function run(view: VolumeView, tool: keyof typeof ACTIONS) {
  ACTIONS[tool](view)
  await vi.waitFor(() => expect(editorOf(view).getState().ocupadoLocal).toBeNull())
}

test('a long session is taken back to its beginning and done again to its end', async () => {
  const view = edited()
  const store = editorOf(view)
  let seed = 7
  const random = (count: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % count
  }
  const anyVoxel = () => DIMS.map(random) as Triple
  const anySegment = () => {
    const { segmentos } = store.getState().estado!
    return segmentos[random(segmentos.length)]!.id
  }
  setParameters(view, { raioMm: 2, margemMm: 1, minVoxelsComponentes: 0, raioSuavizar: 1 })
  const tools = Object.keys(ACTIONS) as (keyof typeof ACTIONS)[]
  const acts = [
    () => stroke(view, 'pincel', anyVoxel(), anyVoxel()),
    () => stroke(view, 'pincel', anyVoxel(), anyVoxel()),
    () => stroke(view, 'borracha', anyVoxel(), anyVoxel()),
    () => stroke(view, 'clique', anyVoxel(), anyVoxel()),
    () => run(view, tools[random(tools.length)]!),
    () => criarSegmento(view),
    () => store.setState({ segmentoAtivo: anySegment() }),
    () => alterarSegmento(view, anySegment(), { nome: `n${random(99)}` }),
    () => alterarSegmento(view, anySegment(), { bloqueado: random(3) === 0 }),
    () =>
      random(3) === 0 && store.getState().estado!.segmentos.length > 1 && apagarSegmento(view, anySegment()),
  ]
  const steps: ReturnType<typeof stateOf>[] = []
  for (let i = 0; i < 400; i++) {
    const before = stateOf(view)
    const { passos } = store.getState().historico
    await acts[random(acts.length)]!()
    if (store.getState().historico.passos > passos) steps.push(before)
  }
  expect(steps.length).toBeGreaterThan(100)
  steps.push(stateOf(view))
  for (const step of steps.slice(0, -1).reverse()) {
    desfazer(view)
    expect(stateOf(view)).toEqual(step)
  }
  expect(store.getState().historico).toMatchObject({ passos: 0, podeRefazer: true })
  for (const step of steps.slice(1)) {
    refazer(view)
    expect(stateOf(view)).toEqual(step)
  }
  expect(store.getState().historico.podeRefazer).toBe(false)
})

test('a new segment is told apart from those that there are', () => {
  const view = edited()
  criarSegmento(view)
  apagarSegmento(view, 1)
  criarSegmento(view)
  const { segments } = stateOf(view)
  expect(segments.map(({ id, nome }) => [id, nome])).toEqual([
    [2, 'Segmento 2'],
    [1, 'Segmento 3'],
  ])
  expect(segments[0]!.cor).not.toBe(segments[1]!.cor)
})

test('when the steps leave their room, the lists of segments go with them', () => {
  const view = edited([128, 128, 128])
  const { rotulos } = editorOf(view).getState().estado!
  for (let i = 0; i < 34; i++) {
    alterarSegmento(view, 1, { nome: String(i) })
    const step = abrirPasso(view, 'segmentacao.ferramenta.pincel')
    rotulos.fill((i + 1) % 2)
    fecharPasso(view, step)
  }
  // Each step holds all voxels twice.
  expect(editorOf(view).getState().historico).toMatchObject({ passos: 32, bytes: 128 * 1024 ** 2 })
  for (let i = 0; i < 40; i++) desfazer(view)
  expect(stateOf(view).segments[0]!.nome).toBe('2')
})

test('what fails half-way leaves the mask as it was, and says so', async () => {
  const view = edited()
  stroke(view, 'pincel', [3, 3, 3], [9, 3, 3])
  const before = stateOf(view)
  const runOut = () =>
    vi.spyOn(PilhaDesfazer.prototype, 'confirmar').mockImplementationOnce(() => {
      throw new RangeError('Array buffer allocation failed')
    })
  for (const act of [
    () => run(view, 'margem'),
    () => run(view, 'componentes'),
    () => stroke(view, 'pincel', [3, 8, 3], [9, 8, 3]),
    () => apagarSegmento(view, 1),
  ]) {
    runOut()
    await act()
    expect(stateOf(view)).toEqual(before)
    expect(editorOf(view).getState()).toMatchObject({
      aviso: expect.stringContaining('memória'),
      historico: { passos: 1 },
    })
  }
  await run(view, 'margem')
  expect(editorOf(view).getState()).toMatchObject({ aviso: null, historico: { passos: 2 } })
})

test('no change of the labels escapes the steps', async () => {
  const view = edited()
  const controls = controlsOf(view)
  const empty = stateOf(view).labels
  editorOf(view).setState({ ferramenta: 'pincel' })
  controls.iniciarGesto()
  controls.traco([3, 3, 3], [3, 3, 3], 'axial')
  // Not while the button is held.
  desfazer(view)
  expect(stateOf(view).labels).not.toEqual(empty)
  // The release was lost, and an action comes in between.
  await run(view, 'margem')
  controls.traco([3, 3, 3], [9, 9, 3], 'axial')
  controls.concluirGesto()
  expect(editorOf(view).getState().historico.passos).toBe(2)
  desfazer(view)
  desfazer(view)
  expect(stateOf(view).labels).toEqual(empty)
})

test('what a step did is no longer told once it is taken back', () => {
  const view = edited()
  stroke(view, 'clique', [3, 3, 3], [3, 3, 3])
  expect(editorOf(view).getState().resultado).toContain('Voxels que mudaram')
  desfazer(view)
  expect(editorOf(view).getState().resultado).toBeNull()
})
