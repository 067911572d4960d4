import { createStore } from 'zustand'
import type { Draft } from '../../../../shared/drafts'
import { api, createKeeper, type Ending, tellFailure, unwrap } from '../../../shell'
import { serializar } from '../../kit'
import { perView, type VolumeView } from '../../planes/view'
import { ask, editorOf, isUnsaved } from '../../segmentation/state'
import { ANNOTATIONS_TAB, annotationsOf, readAnnotations } from '../annotations/state'
import { readMask, recoverMask } from './mask'

const KINDS = ['mask', 'annotations'] as const
const WAIT_MS = 10_000

interface Drafts {
  /** What was left of earlier times, the newest first. */
  offered: Draft[]
  /** The id of the one that is being read. */
  reading: string | null
}

export const draftsOf = perView((view) => {
  // A conversion may be made anew, under another path.
  const of = view.original
  return {
    store: createStore<Drafts>(() => ({ offered: [], reading: null })),
    mask: createKeeper({ kind: 'mask', of, waitMs: WAIT_MS, read: (urgent) => readMask(view, urgent) }),
    annotations: createKeeper({
      kind: 'annotations',
      of,
      waitMs: WAIT_MS,
      async read() {
        const { marcacoes } = annotationsOf(view).getState()
        // The volume that they were made on, which may be a conversion.
        const volumePath = view.volume.filePath
        return marcacoes && { text: serializar({ ...marcacoes, volumePath }), bytes: new Uint8Array() }
      },
    }),
  }
})

/** Keeps what is unsaved, and finds what was left of earlier times, until the answered function is called. */
export function followDrafts(view: VolumeView): () => void {
  const { store, mask, annotations } = draftsOf(view)
  api.drafts
    .list(KINDS, view.original)
    .then((answer) => answer.ok && store.setState({ offered: answer.data }))
  const unsubscribe = [
    editorOf(view).subscribe((state, before) => {
      if (!isUnsaved(state)) return mask.settle()
      const { changes, estado, revisao } = state
      const isSame =
        changes === before.changes &&
        estado === before.estado &&
        revisao?.verdict === before.revisao?.verdict &&
        isUnsaved(before)
      if (!isSame) mask.change()
    }),
    annotationsOf(view).subscribe(({ marcacoes, areAnnotationsUnsaved }, before) => {
      if (!areAnnotationsUnsaved || !marcacoes?.marcacoes.length) annotations.settle()
      else if (marcacoes !== before.marcacoes) annotations.change()
    }),
  ]
  return () => {
    for (const stop of unsubscribe) stop()
    // What ends without being saved or given up, as after an error, is offered again.
    mask.flush()
    annotations.flush()
  }
}

export async function leaveDrafts(view: VolumeView, ending: Ending) {
  const { mask, annotations } = draftsOf(view)
  await Promise.all([mask.leave(ending), annotations.leave(ending)])
}

export async function recover(view: VolumeView, { id, kind, of }: Draft) {
  const { store, ...keepers } = draftsOf(view)
  store.setState({ reading: id })
  try {
    const content = unwrap(await api.drafts.read(id))
    const isBack =
      kind === 'mask' ? await recoverMask(view, content, of) : await recoverAnnotations(view, content.text)
    if (!isBack || (kind !== 'mask' && kind !== 'annotations')) return
    keepers[kind].adopt(id)
    remove(view, id)
  } catch (error) {
    tellFailure('nifti.rascunho.erro_recuperar', error)
  } finally {
    store.setState({ reading: null })
  }
}

async function recoverAnnotations(view: VolumeView, text: string): Promise<boolean> {
  const marcacoes = await readAnnotations(view, text)
  if (!marcacoes) return false
  const store = annotationsOf(view)
  const now = store.getState()
  const isFree = !now.areAnnotationsUnsaved || !now.marcacoes?.marcacoes.length
  if (!isFree && !(await ask(view, REPLACE))) return false
  store.setState({ marcacoes, areAnnotationsUnsaved: true })
  view.setState({ tab: ANNOTATIONS_TAB })
  return true
}

const REPLACE = {
  titulo: 'nifti.segmentacao.substituir_titulo',
  texto: 'nifti.rascunho.substituir_marcacoes',
  confirmar: 'nifti.rascunho.recuperar',
} as const

export async function discard(view: VolumeView, { id }: Draft) {
  const isSure = await ask(view, {
    titulo: 'nifti.rascunho.descartar_titulo',
    texto: 'nifti.rascunho.descartar_texto',
    confirmar: 'nifti.rascunho.descartar',
  })
  if (!isSure) return
  const answer = await api.drafts.drop(id)
  if (answer.ok) remove(view, id)
  else tellFailure('nifti.rascunho.erro_descartar', answer.error)
}

function remove(view: VolumeView, id: string) {
  draftsOf(view).store.setState(({ offered }) => ({ offered: offered.filter((draft) => draft.id !== id) }))
}
