import { CHANNELS } from '../../bridge/channels'
import { DRAFT_KINDS, type DraftKind } from '../../shared/drafts'
import { success } from '../../shared/result'
import { exigirId, exigirObjeto, exigirTextoComBrancos, recusar, registrarResult } from '../app'
import { dropDraft, keepDraft, listDrafts, readDraft } from '.'

export function registrarRascunhos(): void {
  registrarResult(CHANNELS.draftList, async ([kinds, of]) => {
    const asked = DRAFT_KINDS.filter((kind) => Array.isArray(kinds) && kinds.includes(kind))
    return success(await listDrafts(asked, typeof of === 'string' ? of : null))
  })
  registrarResult(CHANNELS.draftRead, async ([id]) =>
    success(await readDraft(exigirId(id, 'campo.rascunho'))),
  )
  registrarResult(CHANNELS.draftDrop, async ([id]) =>
    success(await dropDraft(exigirId(id, 'campo.rascunho'))),
  )
  registrarResult(CHANNELS.draftKeep, async ([request]) => {
    const { id, kind, of, text, bytes } = exigirObjeto(request, 'campo.rascunho')
    const isWhole =
      DRAFT_KINDS.includes(kind as DraftKind) && typeof text === 'string' && bytes instanceof Uint8Array
    if (!isWhole) recusar('erro.ipc.pedido_invalido')
    const draft = { kind: kind as DraftKind, of: exigirTextoComBrancos(of, 'campo.rascunho'), text, bytes }
    return success(await keepDraft({ id: exigirId(id, 'campo.rascunho'), ...draft }))
  })
}
