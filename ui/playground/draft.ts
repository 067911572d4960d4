import { api, createKeeper, type Keeper, tellFailure, unwrap } from '../shell'
import { usePlayground } from './state'

// What is written in the editor outlives the window.

const WAIT_MS = 1000

interface Draft {
  text: string
  keeper: Keeper
}

/** Of the person whose things are on the screen. */
let own: Draft | null = null

usePlayground.subscribe(({ code }, before) => {
  if (!own || code === before.code) return
  own.text = code
  if (code.trim()) own.keeper.change()
  else own.keeper.settle()
})

/** From here on the editor changes without its person. */
export function leaveDraft() {
  own = null
}

/** Puts back what the signed-in person had written when the window closed. */
export async function bringDraftBack() {
  const read = async () => ({ text: draft.text, bytes: new Uint8Array() })
  const keeper = createKeeper({ kind: 'playground', of: 'editor', waitMs: WAIT_MS, read })
  const draft: Draft = { text: '', keeper }
  own = draft
  try {
    const [kept] = unwrap(await api.drafts.list(['playground']))
    if (!kept) return
    const { text } = unwrap(await api.drafts.read(kept.id))
    if (own !== draft) return
    keeper.adopt(kept.id)
    // Somebody may have begun to write meanwhile.
    usePlayground.setState(({ code }) => ({ code: code ? `${text}\n${code}` : text }))
  } catch (error) {
    tellFailure('nifti.rascunho.erro_recuperar', error)
  }
}
