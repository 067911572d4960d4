import type { Triple } from '../../../../shared/imaging'
import type { MaskReviewRecord } from '../../../../shared/rigor'
import { api, t, tellFailure, unwrap } from '../../../shell'
import { ontoGrid } from '../../planes/grids'
import type { VolumeView } from '../../planes/view'
import { orPutBack } from '../runTool'
import { acrescentar, newValue } from '../segments'
import { editorOf, isBusy } from '../state'
import { abrirPasso, fecharPasso, publicar } from '../undo'
import { changeReview, destravarProposta } from './actions'
import type { EarlierReview } from './companions'
import type { Decisions } from './measures'
import { revisedLabels } from './revised'
import { resumedDecisions } from './verdict'

/** Takes up an earlier review where it was left: what was decided, and what was corrected. */
export async function continueReview(view: VolumeView, { registro, mascara }: EarlierReview) {
  const store = editorOf(view)
  if (isBusy(store.getState())) return
  store.setState({ abrindo: true })
  try {
    const labels = mascara && isUntouched(view) ? await readRevised(view, mascara, registro) : null
    if (view.ended.aborted) return
    const decisoes = decisionsOf(view, registro, labels?.ids)
    destravarProposta(view)
    // Work that was begun meanwhile stays.
    if (labels && isUntouched(view)) bringBack(view, labels, registro, decisoes)
    changeReview(view, ({ verdict, revisor, ferramentas }) => ({
      duracaoAnterior: registro.duracaoS ?? 0,
      // Its corrections were made with them.
      ferramentas: [...ferramentas, ...(registro.ferramentas ?? [])],
      verdict: {
        decisoes,
        observacao: registro.observacao || verdict.observacao,
      },
      revisor: {
        ...revisor,
        nome: registro.revisor?.nome || revisor.nome,
        email: registro.revisor?.email || revisor.email,
      },
    }))
  } catch (error) {
    tellFailure('revisao.anterior.erro', error)
  } finally {
    store.setState({ abrindo: false })
  }
}

/** Without a record, what the mask lacks was refused. */
function decisionsOf(view: VolumeView, registro: MaskReviewRecord, saved: number[] | undefined): Decisions {
  const { proposta, segmentos = [] } = editorOf(view).getState().revisao?.proposta ?? {}
  if (registro.segmentos.length > 0 || !saved) return resumedDecisions(registro, segmentos)
  const missing = segmentos.filter(({ id }) => !saved.includes(id) && proposta?.includes(id))
  return new Map(missing.map(({ id }) => [id, 'recusado']))
}

/** Whether the labels still are as proposed. */
function isUntouched(view: VolumeView): boolean {
  const { estado, revisao } = editorOf(view).getState()
  if (!estado || !revisao) return false
  const { rotulos } = estado
  const { proposta } = revisao.proposta
  for (let i = 0; i < rotulos.length; i++) if (rotulos[i] !== proposta[i]) return false
  return true
}

async function readRevised(view: VolumeView, mascara: string, registro: MaskReviewRecord) {
  const { volume } = view
  const { dims, data } = ontoGrid(volume, unwrap(await api.img.nifti(mascara)))
  if (dims.some((count, axis) => count !== volume.dims[axis])) {
    const sizes = { mascara: dims.join('×'), volume: volume.dims.join('×') }
    throw new Error(t('nifti.segmentacao.incompativel', sizes))
  }
  const { revisao } = editorOf(view).getState()
  return revisao && revisedLabels(data, volume.dims as Triple, revisao.proposta, registro)
}

/** As one step. */
function bringBack(
  view: VolumeView,
  { rotulos: revised, novos }: ReturnType<typeof revisedLabels>,
  registro: MaskReviewRecord,
  decisoes: Decisions,
) {
  const { estado, revisao } = editorOf(view).getState()
  if (!estado || !revisao) return
  const { rotulos, segmentos } = estado
  const { proposta } = revisao.proposta
  const refused = new Uint8Array(256)
  for (const [id, decisao] of decisoes) if (decisao === 'recusado') refused[id] = 1
  const nameOf = (id: number) => registro.segmentos.find((one) => one.id === id)?.nome
  const valor = newValue(editorOf(view).getState())
  const segments = acrescentar(
    segmentos.map((segment) => ({ ...segment, nome: nameOf(segment.id) || segment.nome })),
    novos
      .filter(({ id }) => !segmentos.some((segment) => segment.id === id))
      .map((novo, k) => ({ valor: valor + k, ...novo })),
  )
  orPutBack(view, () => {
    const step = abrirPasso(view, 'revisao.anterior.continuar')
    for (let i = 0; i < rotulos.length; i++) {
      // The file lacks what was refused, which can still be taken up.
      rotulos[i] = revised[i] || (refused[proposta[i]!] ? proposta[i]! : 0)
    }
    publicar(view, segments)
    fecharPasso(view, step)
  })
}
