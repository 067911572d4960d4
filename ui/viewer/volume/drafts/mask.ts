import type { DraftContent } from '../../../../shared/drafts'
import type { ReviewDecision } from '../../../../shared/rigor'
import { type KeptContent, t } from '../../../shell'
import { carregarSobreposicao, overlayOf } from '../../planes/overlay'
import type { VolumeView } from '../../planes/view'
import { criarSegmentacao, type SegmentationState } from '../../segmentation/algorithms/labels'
import { mayReplace } from '../../segmentation/files'
import { readingTime } from '../../segmentation/review/actions'
import { editarComoSegmentos } from '../../segmentation/review/adopt'
import type { Review } from '../../segmentation/review/review'
import { type Editing, editorOf, SEGMENTATION_TAB } from '../../segmentation/state'
import { replaceSegmentation } from '../../segmentation/undo'
import { reverseRows, rowsSince } from '../earlier'
import { decodeRuns, encodeRuns } from './runs'

/** Takes less than 3 ms of a frame. */
const PIECE_VOXELS = 2 ** 18
const MIN_REST_MS = 4
/** How long a page that is never idle may keep us waiting. */
const MAX_IDLE_MS = 100
/** Then what is drawn meanwhile no longer delays it. */
const PATIENCE_MS = 30_000

interface KeptMask extends Pick<Editing, 'segmentoAtivo' | 'foraDoLugar'> {
  /** The path of the volume that it was drawn on, which may be a conversion. Older drafts lack it. */
  volume?: string
  estado: Omit<SegmentationState, 'rotulos'>
  revisao: KeptReview | null
}

interface KeptReview extends Pick<Review, 'ferramentas' | 'revisor' | 'duracaoAnterior'> {
  proposta: string
  decisoes: [number, ReviewDecision][]
  observacao: string
  duracaoMs: number | null
}

/** The mask as it is at one moment, read when nobody draws. */
export async function readMask(view: VolumeView, urgent: boolean): Promise<KeptContent | null> {
  const bytes = await readLabels(view, urgent)
  const { estado, revisao, segmentoAtivo, foraDoLugar } = editorOf(view).getState()
  if (!bytes || !estado) return null
  const { dims, pixDims, segmentos } = estado
  const kept: KeptMask = {
    volume: view.volume.filePath,
    estado: { dims, pixDims, segmentos },
    segmentoAtivo,
    foraDoLugar,
    revisao: revisao && keptOf(revisao),
  }
  return { text: JSON.stringify(kept), bytes, proposal: revisao?.proposta.caminho }
}

/** In pieces, each while the page has nothing else to do, and anew when the labels change meanwhile. */
async function readLabels(view: VolumeView, urgent: boolean): Promise<Uint8Array | null> {
  const store = editorOf(view)
  const patientUntil = urgent ? 0 : performance.now() + PATIENCE_MS
  for (;;) {
    const { estado, version } = store.getState()
    if (!estado) return null
    const { rotulos } = estado
    const isDisturbed = () =>
      performance.now() < patientUntil && (view.drag !== null || store.getState().version !== version)
    const pieces: Uint8Array<ArrayBuffer>[] = []
    let idle = urgent ? null : await whenIdle()
    for (let from = 0; from < rotulos.length && !isDisturbed(); from += PIECE_VOXELS) {
      pieces.push(encodeRuns(rotulos.subarray(from, from + PIECE_VOXELS)))
      if (idle && idle.timeRemaining() < MIN_REST_MS) idle = await whenIdle()
    }
    if (!isDisturbed()) return new Uint8Array(await new Blob(pieces).arrayBuffer())
  }
}

function whenIdle(): Promise<IdleDeadline> {
  return new Promise((resolve) => requestIdleCallback(resolve, { timeout: MAX_IDLE_MS }))
}

/** Puts a kept mask over the volume. Answers false when the person would rather keep the one that is there. */
export async function recoverMask(
  view: VolumeView,
  { text, bytes }: DraftContent,
  of: string,
): Promise<boolean> {
  const { estado, revisao, volume = of, ...others }: KeptMask = JSON.parse(text)
  const { dims } = view.volume
  if (estado.dims.some((count, axis) => count !== dims[axis])) {
    const sizes = { mascara: estado.dims.join('×'), volume: dims.join('×') }
    throw new Error(t('nifti.segmentacao.incompativel', sizes))
  }
  const rows = await rowsSince(view, volume)
  if (!rows) return false
  // Without the model's output, what was corrected in it is still a mask.
  const hasProposal = revisao !== null && rows === 'same' && (await showProposal(view, revisao.proposta))
  if (!(await (hasProposal ? takeUp(view) : mayReplace(view)))) return false
  const { rotulos } = criarSegmentacao(estado.dims, estado.pixDims)
  decodeRuns(bytes, rotulos)
  if (rows === 'reversed') reverseRows(rotulos, estado.dims)
  const review = hasProposal ? editorOf(view).getState().revisao : null
  replaceSegmentation(
    view,
    { ...estado, rotulos },
    { ...others, revisao: review && withKept(review, revisao!), changes: 1, statsSujas: true },
  )
  view.setState({ tab: SEGMENTATION_TAB })
  return true
}

async function showProposal(view: VolumeView, path: string): Promise<boolean> {
  const isShown = () => overlayOf(view).getState().layer?.path === path
  if (!isShown()) await carregarSobreposicao(view, path)
  return isShown()
}

/** Answers whether the proposal has taken the place of what was there. */
async function takeUp(view: VolumeView): Promise<boolean> {
  const { estado } = editorOf(view).getState()
  await editarComoSegmentos(view)
  return editorOf(view).getState().estado !== estado
}

function keptOf(review: Review): KeptReview {
  const { proposta, verdict, ferramentas, revisor, duracaoAnterior } = review
  const { decisoes, observacao } = verdict
  const duracaoMs = readingTime(review)
  const kept = { ferramentas, revisor, duracaoAnterior }
  return { proposta: proposta.caminho, decisoes: [...decisoes], observacao, duracaoMs, ...kept }
}

/** The time between the two doesn't count as the review's. */
function withKept(
  review: Review,
  { proposta: _, decisoes, observacao, duracaoMs, ...kept }: KeptReview,
): Review {
  return { ...review, ...kept, verdict: { decisoes: new Map(decisoes), observacao }, readMs: duracaoMs ?? 0 }
}
