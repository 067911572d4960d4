import { t } from '../../shell'
import type { VolumeView } from '../planes/view'
import { aplicarPreVisualizacao } from './algorithms/labels'
import { limiar } from './algorithms/threshold'
import { orPutBack, runOnTarget } from './runTool'
import { editorOf, showPreview } from './state'

/** So that limits that are being dragged are looked up once, where they rest. */
const ATRASO_PREVIA = 110

/** Shows what lies between the limits while the tool is chosen, until the answered function is called. */
export function followLimits(view: VolumeView): () => void {
  const store = editorOf(view)
  let timer: ReturnType<typeof setTimeout> | undefined
  let followed: unknown[] = []
  const follow = () => {
    const { ferramenta, estado, parametros, thresholdPreview, isComputingPreview } = store.getState()
    const isLive = ferramenta === 'limiar' && estado !== null
    const inputs = [isLive, parametros.limInf, parametros.limSup, view.getState().frame.data]
    if (inputs.every((input, i) => input === followed[i])) return
    followed = inputs
    clearTimeout(timer)
    if (isLive) {
      timer = setTimeout(() => orPutBack(view, () => calculate(view)), ATRASO_PREVIA)
      store.setState({ isComputingPreview: true })
    } else if (thresholdPreview || isComputingPreview) descartarPrevia(view)
  }
  const unsubscribe = [store.subscribe(follow), view.subscribe(follow)]
  follow()
  return () => {
    clearTimeout(timer)
    for (const stop of unsubscribe) stop()
  }
}

/** Unless it is known already. */
function calculate(view: VolumeView) {
  const store = editorOf(view)
  const { estado, parametros, thresholdPreview, isComputingPreview } = store.getState()
  if (!estado || !isComputingPreview) return
  // Should the memory run out, there is none rather than an old one.
  showPreview(view, { thresholdPreview: null, isComputingPreview: false })
  const mascara = thresholdPreview?.mascara ?? new Uint8Array(estado.rotulos.length)
  const { data } = view.getState().frame
  const { min, max } = view.volume.stats
  // The sliders end where the first frame's values do, and other frames may hold more.
  const isAt = (limit: number, end: number) => Math.abs(limit - end) <= 1e-6 * (max - min)
  const from = isAt(parametros.limInf, min) ? -Infinity : parametros.limInf
  const to = isAt(parametros.limSup, max) ? Infinity : parametros.limSup
  const voxels = limiar(data, from, to, mascara)
  showPreview(view, { thresholdPreview: { mascara, voxels } })
}

/** Adds what lies between the limits to the active segment. */
export function aplicarLimiar(view: VolumeView) {
  const { thresholdPreview, isComputingPreview } = editorOf(view).getState()
  if (!thresholdPreview && !isComputingPreview) return
  runOnTarget(view, 'limiar', ({ rotulos, alvo, bloqueados }) => {
    // The limits as they stand now, however shortly before they were moved.
    calculate(view)
    const preview = editorOf(view).getState().thresholdPreview
    if (preview) aplicarPreVisualizacao(rotulos, preview.mascara, alvo, bloqueados)
    return (changed) => (changed ? null : t('segmentacao.resultado.nenhuma_mudanca'))
  })
}

/** Until a limit is moved. */
export function descartarPrevia(view: VolumeView) {
  showPreview(view, { thresholdPreview: null, isComputingPreview: false })
}
