import type { Triple } from '../../../../shared/imaging'
import type { MaskReviewRecord } from '../../../../shared/rigor'
import { api, t, tellFailure, unwrap } from '../../../shell'
import type { Segment } from '../../kit'
import { ontoGrid } from '../../planes/grids'
import type { VolumeView } from '../../planes/view'
import { mayReplace } from '../files'
import { orPutBack } from '../runTool'
import { acrescentar, newValue } from '../segments'
import { editorOf, isBusy } from '../state'
import { abrirPasso, fecharPasso, publicar } from '../undo'
import { changeReview, destravarProposta } from './actions'
import type { EarlierReview } from './companions'
import type { Decisions } from './measures'
import { revisedLabels } from './revised'
import { resumedDecisions } from './verdict'

/**
 * Takes up an earlier review where it was left: what was decided together with what was corrected, in place of what was
 * done here.
 */
export async function continueReview(view: VolumeView, { registro, mascara }: EarlierReview) {
  const store = editorOf(view)
  if (isBusy(store.getState())) return
  store.setState({ abrindo: true })
  try {
    const labels = mascara ? await readRevised(view, mascara, registro) : null
    // Last, so that nothing is drawn between the answer and the change.
    if (view.ended.aborted || !(await mayReplace(view))) return
    const decisoes = decisionsOf(view, registro, labels?.ids)
    destravarProposta(view)
    if (labels) bringBack(view, labels, registro, decisoes)
    changeReview(view, ({ verdict, revisor, ferramentas }) => {
      const { nome = '', email = '' } = registro.revisor ?? {}
      return {
        duracaoAnterior: registro.duracaoS ?? 0,
        // Its corrections were made with them.
        ferramentas: labels ? (registro.ferramentas ?? []) : ferramentas,
        verdict: { decisoes, observacao: registro.observacao || verdict.observacao },
        // Whoever goes on signs for it.
        revisor: revisor.nome.trim() ? revisor : { ...revisor, nome, email },
      }
    })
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
  const proposed = revisao.proposta.segmentos.map((one): Segment => {
    const now = segmentos.find(({ id }) => id === one.id) ?? { ...one, bloqueado: false }
    return { ...now, nome: nameOf(one.id) || now.nome }
  })
  const segments = acrescentar(
    proposed,
    novos.map((novo, k) => ({ valor: valor + k, ...novo })),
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
