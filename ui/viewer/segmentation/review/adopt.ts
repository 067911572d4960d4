import type { Triple } from '../../../../shared/imaging'
import { api, baseName, number, t, tellFailure, tn, useStore as useShell } from '../../../shell'
import { escalaSegura } from '../../kit'
import type { DocAttachment } from '../../panel'
import { atualizarSobreposicao, overlayOf } from '../../planes/overlay'
import { MAX_SIDE_WIDTH, type VolumeView } from '../../planes/view'
import { isTooLarge, mayReplace } from '../files'
import { editorOf, isBusy, SEGMENTATION_TAB } from '../state'
import { replaceSegmentation } from '../undo'
import { findCompanions } from './companions'
import { reconhecerTabelaDeRotulos } from './label-tables'
import { pareceVolumeDeRotulos, sobreposicaoParaSegmentos } from './proposal'
import { type ReviewModel, resolverPesoSha256 } from './record'
import { beginReview } from './review'

const WIDE_WINDOW = 1300

/** Makes what lies over the volume a proposal: segments that a person checks and corrects. */
export async function editarComoSegmentos(view: VolumeView) {
  const store = editorOf(view)
  const { layer } = overlayOf(view).getState()
  if (!layer || isTooLarge(view) || isBusy(store.getState())) return
  const { toast } = useShell.getState()
  const { path, volume, misplaced } = layer
  store.setState({ abrindo: true })
  try {
    const found = pareceVolumeDeRotulos(volume.data)
    if (!found.ehRotulos) {
      return toast({ kind: 'warning', title: t('mascara.editar.recusa'), message: whyNot(found) })
    }
    const tabela = reconhecerTabelaDeRotulos(path, found.valores)
    const modelo = tabela && (await modelOf(tabela.modelo))
    const companions = await findCompanions(path)
    // Last, so that nothing is drawn between the answer and the change.
    if (!(await mayReplace(view)) || view.ended.aborted) return
    const { dims, header } = view.volume
    const source = { dims: dims as Triple, pixDims: escalaSegura(header.pixDims), dados: volume.data }
    const proposal = sobreposicaoParaSegmentos(source, tabela, path)
    replaceSegmentation(view, proposal.estado, {
      segmentoAtivo: proposal.segmentos[0]?.id,
      foraDoLugar: misplaced && { path, misplaced },
      revisao: beginReview(proposal, modelo, companions),
    })
    atualizarSobreposicao(view, { visivel: false })
    view.setState({
      tab: SEGMENTATION_TAB,
      // Room for the review beside the editor, where that leaves enough for the planes.
      ...(innerWidth >= WIDE_WINDOW && { sideWidth: MAX_SIDE_WIDTH }),
    })
    toast({
      kind: 'success',
      title: tn('mascara.editar.pronta', proposal.segmentos.length, { arquivo: baseName(path) }),
      message: t('mascara.editar.bloqueada'),
    })
  } catch (error) {
    tellFailure('mascara.editar.erro', error)
  } finally {
    store.setState({ abrindo: false })
  }
}

function whyNot({ naoInteiros, distintos }: ReturnType<typeof pareceVolumeDeRotulos>): string {
  if (naoInteiros) return t('mascara.editar.motivo_continuo', { quantos: number(naoInteiros) })
  if (distintos === 0) return t('mascara.editar.motivo_vazio')
  return t('mascara.editar.motivo_muitos', { quantos: number(distintos) })
}

async function modelOf(id: string): Promise<ReviewModel> {
  const entry = (await api.models.list()).find((entry) => entry.id === id)
  const pesoSha256 = resolverPesoSha256(entry)
  return { id, titulo: entry?.titulo ?? id, ...(pesoSha256 && { pesoSha256 }) }
}

/** Does so by itself with the overlay whose review the Viewer's address asks for, once each time it is asked for. */
export function followAddress(view: VolumeView): () => void {
  let asked: DocAttachment | undefined
  const follow = () => {
    const { attachment } = view.getState()
    const { layer } = overlayOf(view).getState()
    if (!attachment?.revisar || attachment === asked) return
    if (!layer || layer.path !== attachment.overlay || layer.probabilidade) return
    const state = editorOf(view).getState()
    if (isBusy(state)) return
    asked = attachment
    // A review that is under way goes on.
    if (state.revisao?.proposta.caminho === layer.path) view.setState({ tab: SEGMENTATION_TAB })
    else editarComoSegmentos(view)
  }
  const unsubscribe = [view, overlayOf(view), editorOf(view)].map((store) => store.subscribe(follow))
  unsubscribe.push(
    view.subscribe(({ attachment }, before) => {
      // To be compared with its correction, the proposal must be seen again.
      if (attachment !== before.attachment && !attachment?.revisar)
        atualizarSobreposicao(view, { visivel: true })
    }),
  )
  follow()
  return () => {
    for (const stop of unsubscribe) stop()
  }
}
