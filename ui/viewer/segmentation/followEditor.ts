import { baseName, t } from '../../shell'
import { publicarMascara, retirarMascara } from '../kit'
import type { VolumeView } from '../planes/view'
import { estatisticas } from './algorithms/statistics'
import { changeReview, followReading } from './review/actions'
import { followAddress } from './review/adopt'
import { countEdits } from './review/measures'
import { editorOf, isUnsaved } from './state'
import { followLimits } from './threshold'

/** So that the labels are counted once, when they rest. */
const ATRASO_ESTATISTICAS = 220

/** Keeps up to date what follows from the mask, until the answered function is called. */
export function followEditor(view: VolumeView): () => void {
  const unsubscribe = [
    followLabels(view),
    followUnsaved(view),
    followLimits(view),
    publish(view),
    followReading(view),
    followAddress(view),
  ]
  return () => {
    for (const stop of unsubscribe) stop()
  }
}

function followLabels(view: VolumeView): () => void {
  const store = editorOf(view)
  let timer: ReturnType<typeof setTimeout> | undefined
  const count = () => {
    const { estado, revisao } = store.getState()
    if (!estado) return
    const { rotulos, dims, pixDims } = estado
    store.setState({ estatisticas: estatisticas(rotulos, dims, pixDims), statsSujas: false })
    if (revisao) {
      const contagem = countEdits(revisao.proposta.proposta, rotulos)
      changeReview(view, () => ({ contagem }))
    }
  }
  const unsubscribe = store.subscribe(({ version, statsSujas }, before) => {
    if (version === before.version) return
    clearTimeout(timer)
    timer = setTimeout(count, ATRASO_ESTATISTICAS)
    if (!statsSujas) store.setState({ statsSujas: true })
  })
  return () => {
    clearTimeout(timer)
    unsubscribe()
  }
}

/** Tells the Viewer what would be lost. */
function followUnsaved(view: VolumeView): () => void {
  const arquivo = baseName(view.volume.filePath)
  const unsaved = { unsaved: () => t('nifti.segmentacao.nao_salva', { arquivo }) }
  return editorOf(view).subscribe((state) => {
    // Names, colours and steps are in no file.
    const segmentation = isUnsaved(state) ? unsaved : state.estado && 'keep'
    if (segmentation !== (view.getState().marks.segmentation ?? null))
      view.setState(({ marks }) => ({ marks: { ...marks, segmentation } }))
  })
}

/** Lets others use the segments as they change. */
function publish(view: VolumeView): () => void {
  const { filePath, header } = view.volume
  const unsubscribe = editorOf(view).subscribe(({ estado, version, segmentoAtivo }, before) => {
    const isSame = estado === before.estado && version === before.version
    if (!estado || (isSame && segmentoAtivo === before.segmentoAtivo)) return
    const { dims, rotulos, segmentos } = estado
    const mask = { dims, rotulos, segmentos, segmentoAtivo, afim: header.affine }
    publicarMascara({ ...mask, chave: filePath, rotulo: baseName(filePath) })
  })
  return () => {
    unsubscribe()
    retirarMascara(filePath)
  }
}
