import type { MaskReviewRecord } from '../../../../shared/rigor'
import { api, t, tellFailure, unwrap } from '../../../shell'
import type { VolumeView } from '../../planes/view'
import { readLabels } from '../algorithms/reading'
import { orPutBack } from '../runTool'
import { acrescentar } from '../segments'
import { editorOf, isBusy } from '../state'
import { abrirPasso, fecharPasso, publicar } from '../undo'
import { destravarProposta, mudarRevisao } from './actions'
import type { EarlierReview } from './companions'
import type { Decisions } from './measures'
import { decisoesDaRevisao } from './record'

/** Takes up an earlier review where it was left: what was decided, and what was corrected. */
export async function continuarRevisao(view: VolumeView, { registro, mascara }: EarlierReview) {
  const store = editorOf(view)
  if (isBusy(store.getState())) return
  store.setState({ abrindo: true })
  try {
    const labels = mascara && isUntouched(view) ? await readRevised(view, mascara) : null
    if (view.ended.aborted) return
    const decisoes = decisionsOf(view, registro, labels?.ids)
    destravarProposta(view)
    // Work that was begun meanwhile stays.
    if (labels && isUntouched(view)) bringBack(view, labels, registro, decisoes)
    mudarRevisao(view, ({ parecer, revisor, ferramentas }) => ({
      // Its corrections were made with them.
      ferramentas: [...ferramentas, ...(registro.ferramentas ?? [])],
      parecer: {
        decisoes,
        observacao: registro.observacao || parecer.observacao,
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
  const proposed = editorOf(view).getState().revisao?.proposta.segmentos
  if (registro.segmentos.length > 0 || !saved || !proposed) return decisoesDaRevisao(registro)
  return new Map(proposed.filter(({ id }) => !saved.includes(id)).map(({ id }) => [id, 'recusado']))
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

async function readRevised({ volume }: VolumeView, mascara: string) {
  const { dims, data } = unwrap(await api.img.nifti(mascara))
  if (dims.some((count, axis) => count !== volume.dims[axis])) {
    const sizes = { mascara: dims.join('×'), volume: volume.dims.join('×') }
    throw new Error(t('nifti.segmentacao.incompativel', sizes))
  }
  const rotulos = new Uint8Array(data.length)
  return { rotulos, ids: readLabels(data, rotulos).ids }
}

/** As one step. */
function bringBack(
  view: VolumeView,
  { rotulos: revised, ids }: Awaited<ReturnType<typeof readRevised>>,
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
  const added = ids.filter((id) => !segmentos.some((segment) => segment.id === id))
  const segments = acrescentar(
    segmentos.map((segment) => ({ ...segment, nome: nameOf(segment.id) || segment.nome })),
    added.map((id) => ({ id, nome: nameOf(id) || t('rotulos.desconhecido', { valor: id }) })),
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
