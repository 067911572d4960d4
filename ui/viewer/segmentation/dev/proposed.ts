import { expect, vi } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { sampleView } from '../../planes/dev/sampleView'
import type { VolumeView } from '../../planes/view'
import { ACTIONS } from '../actions'
import { controlsOf } from '../gestures'
import { reconhecerTabelaDeRotulos } from '../review/label-tables'
import { sobreposicaoParaSegmentos } from '../review/proposal'
import { beginReview } from '../review/review'
import { editorOf } from '../state'
import type { Tool } from '../tools'
import { replaceSegmentation } from '../undo'

interface Proposed {
  path: string
  dims: Triple
  pixDims: Triple
  dados: ArrayLike<number>
  /** Else all that the model marked is bright. */
  scan?: Float32Array
}

/** An unlocked proposal for tests. */
export function propose({ path, dims, pixDims, dados, scan }: Proposed): VolumeView {
  const view = sampleView({ dims, pixDims, data: scan ?? Float32Array.from(dados, (one) => +!!one) })
  const tabela = reconhecerTabelaDeRotulos(path)
  const proposal = sobreposicaoParaSegmentos({ dims, pixDims, dados }, tabela, path)
  const companions = { probabilityMap: null, suggestedReview: null, isForbidden: false, anteriores: [] }
  proposal.estado.segmentos = proposal.estado.segmentos.map((one) => ({ ...one, bloqueado: false }))
  replaceSegmentation(view, proposal.estado, { revisao: beginReview(proposal, null, companions) })
  return view
}

export const labelsOf = (view: VolumeView) => editorOf(view).getState().estado!.rotulos

/** Uses a tool as a person does: by its button, or by a click at a voxel. */
export async function use(view: VolumeView, ferramenta: Tool, segmentoAtivo: number, at: Triple) {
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
