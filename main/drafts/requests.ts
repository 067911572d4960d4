import { CHANNELS } from '../../bridge/channels'
import { DRAFT_KINDS } from '../../shared/drafts'
import { success } from '../../shared/result'
import { exigirId, exigirObjeto, recusar, registrarResult, requireTextWithBlanks } from '../app'
import { handToJobs } from '../jobs'
import { dropDraft, keepDraft, listDrafts, readDraft, volumesWithDrafts } from '.'

export function registerDrafts(): void {
  handToJobs({ volumesWithUnsavedWork: volumesWithDrafts })
  // The work on a volume is kept also while its disk can't be reached.
  const opcoes = { namesOnly: true }

  registrarResult(
    CHANNELS.draftList,
    async ([kinds, of]) => {
      const asked = DRAFT_KINDS.filter((kind) => Array.isArray(kinds) && kinds.includes(kind))
      return success(await listDrafts(asked, typeof of === 'string' ? of : null))
    },
    opcoes,
  )
  registrarResult(CHANNELS.draftRead, async ([id]) =>
    success(await readDraft(exigirId(id, 'campo.rascunho'))),
  )
  registrarResult(CHANNELS.draftDrop, async ([id]) =>
    success(await dropDraft(exigirId(id, 'campo.rascunho'))),
  )
  registrarResult(
    CHANNELS.draftKeep,
    async ([request]) => {
      const { id, kind, of, person, proposal, text, bytes } = exigirObjeto(request, 'campo.rascunho')
      const known = DRAFT_KINDS.find((each) => each === kind)
      if (
        !known ||
        typeof person !== 'number' ||
        typeof text !== 'string' ||
        !(bytes instanceof Uint8Array)
      ) {
        recusar('erro.ipc.pedido_invalido')
      }
      await keepDraft({
        id: exigirId(id, 'campo.rascunho'),
        kind: known,
        of: requireTextWithBlanks(of, 'campo.rascunho'),
        person,
        ...(typeof proposal === 'string' && { proposal }),
        text,
        bytes,
      })
      return success(null)
    },
    // It looks itself at whose work it is.
    { ...opcoes, publico: true },
  )
}
