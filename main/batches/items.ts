/*
 * Turns the sessions of a cohort into items that a batch can run. Each role that the card asks for
 * must lead to exactly one existing file. Whatever prevents that becomes an item in state `erro`
 * with its reason, not an exception, so one incomplete session doesn't stop the others. Items come
 * out in the order of participants and sessions.
 */
import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { BatchItem } from '../../shared/batches'
import { rolesLike } from '../../shared/cohort-tables'
import type { CohortSession } from '../../shared/cohorts'
import type { TextKey } from '../../shared/i18n'
import { safeResolve, t } from '../app'
import type { BatchCohort } from './cohort'

/** An item with the files that it runs on; `papeis` names the role of each. */
export interface PreparedItem {
  item: BatchItem
  entradas: string[]
  papeis: string[]
}

/** Tells one participant's session from the others, in a batch and all that it writes. */
export function chaveDoItem({
  participanteId,
  sessaoId,
}: Pick<BatchItem, 'participanteId' | 'sessaoId'>): string {
  // Participant P01 with session 2 gives `P01|2`, and without a session `P01|`.
  return `${participanteId}|${sessaoId ?? ''}`
}

export function hasResult({ estado }: BatchItem): boolean {
  // `pulado` stands for an item whose result was taken over from an earlier run, so it counts as
  // much as `ok`.
  return estado === 'ok' || estado === 'pulado'
}

/** An item for each session of a cohort; those that lack a file bear the reason. */
export async function montarItens({ participantes }: BatchCohort, papeis: string[]): Promise<PreparedItem[]> {
  const items: PreparedItem[] = []
  for (const { id, sessoes } of participantes) {
    for (const session of sessoes) items.push(await buildItem(id, session, papeis))
    // A participant without sessions still gets one item; otherwise they would vanish from the
    // batch without a trace.
    if (sessoes.length === 0) items.push(failed(id, null, 'erro.lote.sem_sessao', { participante: id }))
  }
  return items
}

async function buildItem(
  participanteId: string,
  { id: sessaoId, arquivos }: CohortSession,
  papeis: string[],
): Promise<PreparedItem> {
  const entradas: string[] = []
  for (const papel of papeis) {
    const roles = rolesLike(arquivos, papel)
    // Several files for one role are ambiguous. The item fails and names them all, because picking
    // one could run the card on the wrong file.
    if (roles.length > 1) {
      const files = roles.map((role) => `${role} (${basename(arquivos[role]!)})`)
      const values = { papel, participante: participanteId, arquivos: files.join(', ') }
      return failed(participanteId, sessaoId, 'erro.lote.papel_repetido', values)
    }
    // A role that is absent and a path for which `safeResolve` gives nothing end in the same
    // error.
    const arquivo = safeResolve(arquivos[roles[0] ?? ''])
    if (!arquivo) {
      const values = { papel, participante: participanteId }
      return failed(participanteId, sessaoId, 'erro.lote.papel_ausente', values)
    }
    if (!(await stat(arquivo).catch(() => null))) {
      return failed(participanteId, sessaoId, 'erro.lote.arquivo_ausente', { papel, arquivo })
    }
    // Files are added in the order of `papeis`, so the same index finds a file and its role. The
    // first role that fails ends the item.
    entradas.push(arquivo)
  }
  return { item: { participanteId, sessaoId, estado: 'pendente' }, entradas, papeis }
}

function failed(
  participanteId: string,
  sessaoId: string | null,
  reason: TextKey,
  values: Record<string, string>,
): PreparedItem {
  const item: BatchItem = { participanteId, sessaoId, estado: 'erro', erro: t(reason, values) }
  // Files found before the failure are dropped: a failed item has nothing to run on.
  return { item, entradas: [], papeis: [] }
}
