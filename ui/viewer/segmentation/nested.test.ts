import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Triple } from '../../../shared/imaging'
import { sampleView } from '../planes/dev/sampleView'
import type { VolumeView } from '../planes/view'
import { ACTIONS } from './actions'
import { controlsOf } from './gestures'
import { reconhecerTabelaDeRotulos } from './review/label-tables'
import { sobreposicaoParaSegmentos } from './review/proposal'
import { beginReview } from './review/review'
import { alterarSegmento } from './segments'
import { editorOf, setParameters } from './state'
import type { Tool } from './tools'
import { replaceSegmentation } from './undo'

beforeEach(() => {
  vi.stubGlobal('requestAnimationFrame', (action: () => void) => queueMicrotask(action))
})
afterEach(() => vi.unstubAllGlobals())

const DIMS: Triple = [17, 17, 9]
const AWAY = Float64Array.from({ length: 17 * 17 * 9 }, (_, i) =>
  Math.hypot((i % 17) - 8, (Math.floor(i / 17) % 17) - 8, 2 * (Math.floor(i / 289) - 4)),
)

/** An unlocked proposal over a scan in which all that the model marked is bright. */
function propose(path: string, dados: ArrayLike<number>): VolumeView {
  const view = sampleView({ dims: DIMS, pixDims: [1, 1, 2], data: Float32Array.from(dados, (one) => +!!one) })
  const tabela = reconhecerTabelaDeRotulos(path)
  const proposal = sobreposicaoParaSegmentos({ dims: DIMS, pixDims: [1, 1, 2], dados }, tabela, path)
  const companions = { probabilityMap: null, suggestedReview: null, isForbidden: false, anteriores: [] }
  proposal.estado.segmentos = proposal.estado.segmentos.map((one) => ({ ...one, bloqueado: false }))
  replaceSegmentation(view, proposal.estado, { revisao: beginReview(proposal, null, companions) })
  return view
}

const labelsOf = (view: VolumeView) => editorOf(view).getState().estado!.rotulos

async function use(view: VolumeView, ferramenta: Tool, segmentoAtivo: number, at: Triple = [8, 8, 4]) {
  editorOf(view).setState({ ferramenta, segmentoAtivo })
  if (ferramenta in ACTIONS) {
    ACTIONS[ferramenta as keyof typeof ACTIONS](view)
    return vi.waitFor(() => expect(editorOf(view).getState().ocupadoLocal).toBeNull())
  }
  const controls = controlsOf(view)
  controls.iniciarGesto()
  controls.traco(at, at, 'axial')
  controls.concluirGesto()
}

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
    const nested = propose('/d/glioma-rotulos.nii', tumour)
    const single = propose(
      '/d/glioma-rotulos.nii',
      tumour.map((label) => (label ? 2 : 0)),
    )
    for (const view of [nested, single]) {
      setParameters(view, parameters)
      await use(view, tool, 2)
    }
    const expected = labelsOf(single).map((label, i) => (label && tumour[i] === 1 ? 1 : label))
    expect([...labelsOf(nested)]).toEqual([...expected])
  },
)

test('lesions are locked and hidden with their class', async () => {
  const view = propose(
    '/d/wmh-segmentacao.nii',
    AWAY.map((mm, i) => (mm <= 3 ? 77 : i < 9 ? 77 : 41 * +(mm < 5))),
  )
  alterarSegmento(view, 77, { bloqueado: true, visivel: false })
  const { segmentos } = editorOf(view).getState().estado!
  expect(segmentos.filter(({ bloqueado, visivel }) => bloqueado && !visivel).map(({ id }) => id)).toEqual([
    77, 1, 2,
  ])
  const before = [...labelsOf(view)]
  setParameters(view, { raioMm: 4 })
  await use(view, 'pincel', 41)
  expect([...labelsOf(view)]).toEqual(before)
})
