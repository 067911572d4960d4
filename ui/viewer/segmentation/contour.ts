import type { Triple } from '../../../shared/imaging'
import { t } from '../../shell'
import type { Plane } from '../kit'
import type { VolumeView } from '../planes/view'
import { contornoSugerido } from './algorithms/contour'
import { aplicarPreVisualizacao } from './algorithms/labels'
import { pintarCapsula } from './algorithms/stroke'
import { executarPesado, runOnTarget } from './runTool'
import { editorOf, showPreview } from './state'

/** Draws with the contour tool: the scribble grows until it is applied or discarded. */
export function drawScribble(view: VolumeView, de: Triple, ate: Triple, plano: Plane) {
  const { estado, scribbled, parametros } = editorOf(view).getState()
  if (!estado) return
  const scribble = scribbled ?? new Uint8Array(estado.rotulos.length)
  pintarCapsula(scribble, estado.dims, estado.pixDims, de, ate, parametros.raioTraco, 1, { plano })
  showPreview(view, { scribbled: scribble })
}

export function calcularContorno(view: VolumeView) {
  executarPesado(view, 'contorno', () => {
    const { estado, scribbled, parametros } = editorOf(view).getState()
    if (!estado || !scribbled) return null
    // Before it is computed, so that a failure leaves no half of one.
    showPreview(view, { contorno: null })
    const { data } = view.getState().frame
    const { previa, voxels, faixa } = contornoSugerido(data, estado.dims, estado.pixDims, scribbled, {
      vizinhancaMm: parametros.vizinhancaContorno,
      tolerancia: parametros.toleranciaContorno,
      suavizarVoxels: parametros.suavizarContorno,
      margemMm: parametros.margemContorno,
      conectividade: 26,
    })
    if (!previa || voxels === 0) return t('ferramentas.contorno.sem_proposta')
    showPreview(view, { contorno: { mascara: previa, voxels, inf: faixa.inf, sup: faixa.sup } })
    return null
  })
}

export function aplicarContorno(view: VolumeView) {
  const { contorno } = editorOf(view).getState()
  if (!contorno) return
  runOnTarget(view, 'contorno', ({ rotulos, alvo, bloqueados }) => {
    aplicarPreVisualizacao(rotulos, contorno.mascara, alvo, bloqueados)
    return (changed) => {
      showPreview(view, NO_CONTOUR)
      return changed ? null : t('segmentacao.resultado.nenhuma_mudanca')
    }
  })
}

export function descartarContorno(view: VolumeView) {
  showPreview(view, NO_CONTOUR)
  editorOf(view).setState({ resultado: null })
}

const NO_CONTOUR = { scribbled: null, contorno: null }
