import { APP_NAME, MASK_MAX_VOXELS } from '../../../shared/constants'
import { ENDINGS } from '../../../shared/files'
import type { NiftiVolume } from '../../../shared/imaging'
import { api, baseName, t, tellFailure, tn, unwrap, useStore as useShell } from '../../shell'
import { escalaSegura, length, PALETA_MARCACOES, stemOf } from '../kit'
import { isPlaced, misplacementOf, ontoGrid } from '../planes/grids'
import { readVolume } from '../planes/read'
import type { VolumeView } from '../planes/view'
import { criarSegmentacao, labelValues, totalVoxels } from './algorithms/labels'
import { readLabels } from './algorithms/reading'
import { estatisticas } from './algorithms/statistics'
import { refreshCompanions } from './review/actions'
import { mascaraPublicavel } from './review/measures'
import { ehMesmoArquivo } from './review/names'
import { ask, editorOf, isBusy, isUnsaved, refusedSegments, SEGMENTATION_TAB } from './state'
import { replaceSegmentation } from './undo'

const REPLACE = {
  titulo: 'nifti.segmentacao.substituir_titulo',
  texto: 'nifti.segmentacao.substituir_texto',
  confirmar: 'nifti.segmentacao.substituir',
} as const

const PLACE = {
  titulo: 'mascara.gravar.lugar_titulo',
  texto: 'mascara.gravar.lugar_texto',
  confirmar: 'mascara.gravar.lugar_confirmar',
} as const

/** Begins a mask in which nothing is labelled yet. */
export function criarMascaraVazia(view: VolumeView) {
  try {
    if (!isTooLarge(view)) replaceSegmentation(view, emptyMask(view))
  } catch (error) {
    tellFailure('segmentacao.aviso.sem_memoria', error)
  }
}

function emptyMask({ volume: { dims, header } }: VolumeView) {
  return criarSegmentacao(dims, escalaSegura(header.pixDims))
}

/** A mask that no file could hold must not be begun: people would find out after hours of work. */
export function isTooLarge({ volume: { dims } }: VolumeView): boolean {
  if (totalVoxels(dims) <= MASK_MAX_VOXELS) return false
  const title = t('nifti.segmentacao.grande_demais', { dims: dims.join('×') })
  useShell.getState().toast({ kind: 'error', title })
  return true
}

/** Asks before unsaved work would go with the segments that there are. */
export async function mayReplace(view: VolumeView): Promise<boolean> {
  return !isUnsaved(editorOf(view).getState()) || (await ask(view, REPLACE))
}

/**
 * The mask is written where the volume lies. When its file said something else, only a person knows whether that was
 * wrong, or the mask is.
 */
export async function mayPlace(view: VolumeView): Promise<boolean> {
  const { foraDoLugar } = editorOf(view).getState()
  return !foraDoLugar || (await ask(view, { ...PLACE, valores: { arquivo: baseName(foraDoLugar.path) } }))
}

/** Lets the person choose a file, whose labels take the place of those that there are. */
export async function abrirMascara(view: VolumeView) {
  const store = editorOf(view)
  const { toast } = useShell.getState()
  if (isTooLarge(view) || isBusy(store.getState())) return
  store.setState({ abrindo: true })
  try {
    const [path] = await api.fs.pickFiles([
      { name: t('nifti.dialogo.filtro'), extensions: ENDINGS.volumeDialog },
    ])
    if (!path) return
    const mask = ontoGrid(view.volume, await readVolume(path))
    if (view.ended.aborted) return
    const { dims } = view.volume
    if (mask.dims.some((count, axis) => count !== dims[axis])) {
      const sizes = { mascara: mask.dims.join('×'), volume: dims.join('×') }
      return toast({ kind: 'error', title: t('nifti.segmentacao.incompativel', sizes) })
    }
    const estado = emptyMask(view)
    const { ids, dropped, rounded } = readLabels(mask.data, estado.rotulos)
    if (ids.size === 0) return toast({ kind: 'warning', title: t('nifti.segmentacao.vazia') })
    estado.segmentos = [...ids].map(([valor, id], i) => ({
      id,
      valor,
      nome: `${t('nifti.segmentacao.titulo')} ${valor}`,
      cor: PALETA_MARCACOES[i % PALETA_MARCACOES.length]!,
      visivel: true,
      bloqueado: false,
    }))
    if (!(await mayReplace(view))) return
    const misplaced = misplacementOf(view.volume, mask)
    const frames = mask.timePoints - 1
    const warnings = [
      rounded > 0 && tn('mascara.aviso.arredondados', rounded),
      frames > 0 && tn('mascara.aviso.so_primeiro', frames),
      mayBeReversed(view.volume, mask) && t('mascara.aviso.lados'),
      dropped && t('mascara.aviso.descartados', { ...dropped, voxels: tn('mascara.voxels', dropped.voxels) }),
    ]
    replaceSegmentation(view, estado, {
      segmentoAtivo: estado.segmentos[0]!.id,
      foraDoLugar: misplaced && { path, misplaced },
      aviso: warnings.filter(Boolean).join(' ') || null,
    })
    view.setState({ tab: SEGMENTATION_TAB })
    toast({ kind: 'success', title: t('nifti.segmentacao.carregada', { arquivo: baseName(path) }) })
  } catch (error) {
    tellFailure('nifti.segmentacao.erro_abrir', error)
  } finally {
    store.setState({ abrindo: false })
  }
}

/** Whether a mask whose first row or slice is the upper one lies on a scan that doesn't say which is. */
function mayBeReversed(scan: NiftiVolume, mask: NiftiVolume): boolean {
  return (
    !isPlaced(scan) && isPlaced(mask) && mask.header.orientation.some((side) => side === 'P' || side === 'I')
  )
}

export async function gravarSegmentacao(view: VolumeView) {
  const store = editorOf(view)
  const { estado, revisao } = store.getState()
  const { toast } = useShell.getState()
  if (!estado || isBusy(store.getState())) return
  const { dims, pixDims, rotulos, segmentos } = estado
  const refused = refusedSegments(store.getState())
  if (estatisticas(rotulos, dims, pixDims).every(({ id }) => refused.includes(id))) {
    return toast({ kind: 'warning', title: t('nifti.segmentacao.vazia') })
  }
  if (!(await mayPlace(view))) return
  const {
    original,
    volume: { filePath },
  } = view
  try {
    // The names of reviews are for those that are signed.
    const name =
      revisao?.suggestedReview && !revisao.modelo
        ? baseName(revisao.suggestedReview)
        : `${stemOf(revisao?.proposta.caminho ?? filePath)}_mascara.nii.gz`
    const besideScan = original.slice(0, -baseName(original).length) + name
    const destPath = await api.fs.saveDialog(besideScan, [{ name: 'NIfTI', extensions: ['nii', 'gz'] }])
    if (!destPath) return
    if (revisao && ehMesmoArquivo(destPath, revisao.proposta.caminho)) {
      const arquivo = baseName(revisao.proposta.caminho)
      return tellFailure('nifti.segmentacao.erro_salvar', t('mascara.gravar.protegida', { arquivo }))
    }
    store.setState({ isSaving: true })
    // What is drawn while the file is written is not in it.
    const { dados: data } = mascaraPublicavel(rotulos, refused)
    const { changes } = store.getState()
    const valores = labelValues(segmentos)
    const written = unwrap(
      await api.img.writeMask({ sourcePath: filePath, destPath, dims, data, valores, descricao: APP_NAME }),
    )
    if (store.getState().estado?.rotulos === rotulos) {
      store.setState({ lastMask: written.path, savedChanges: changes })
      await refreshCompanions(view)
    }
    const sum = (of: 'voxels' | 'volumeMm3') => written.contagem.reduce((sum, label) => sum + label[of], 0)
    const title = t('nifti.segmentacao.salva', {
      arquivo: baseName(written.path),
      voxels: tn('mascara.voxels', sum('voxels')),
      volume: length(sum('volumeMm3') / 1000, 2),
    })
    toast({ kind: 'success', title })
  } catch (error) {
    tellFailure('nifti.segmentacao.erro_salvar', error)
  } finally {
    store.setState({ isSaving: false })
  }
}
