import { stat } from 'node:fs/promises'
import type { BatchItem } from '../../shared/batches'
import type { Chave } from '../../shared/i18n'
import { isRecord, lista, textoDe } from '../../shared/values'
import { safeResolve, t } from '../app'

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
  return `${participanteId}|${sessaoId ?? ''}`
}

export function hasResult({ estado }: BatchItem): boolean {
  return estado === 'ok' || estado === 'pulado'
}

/** An item for each session of a cohort; those that lack a file bear the reason. */
export async function montarItens(
  coorte: Record<string, unknown>,
  papeis: string[],
): Promise<PreparedItem[]> {
  const items: PreparedItem[] = []
  for (const { id, sessoes } of lista(coorte.participantes).filter(isRecord)) {
    const participanteId = textoDe(id)
    if (!participanteId) continue
    const sessions = lista(sessoes).filter(isRecord)
    for (const session of sessions) items.push(await buildItem(participanteId, session, papeis))
    if (sessions.length === 0) {
      items.push(failed(participanteId, null, 'erro.lote.sem_sessao', { participante: participanteId }))
    }
  }
  return items
}

async function buildItem(
  participanteId: string,
  session: Record<string, unknown>,
  papeis: string[],
): Promise<PreparedItem> {
  const sessaoId = textoDe(session.id) || null
  const files = isRecord(session.arquivos) ? session.arquivos : {}
  const entradas: string[] = []
  for (const papel of papeis) {
    const arquivo = Object.hasOwn(files, papel) ? safeResolve(files[papel]) : null
    if (!arquivo) {
      const values = { papel, participante: participanteId }
      return failed(participanteId, sessaoId, 'erro.lote.papel_ausente', values)
    }
    if (!(await stat(arquivo).catch(() => null))) {
      return failed(participanteId, sessaoId, 'erro.lote.arquivo_ausente', { papel, arquivo })
    }
    entradas.push(arquivo)
  }
  return { item: { participanteId, sessaoId, estado: 'pendente' }, entradas, papeis }
}

function failed(
  participanteId: string,
  sessaoId: string | null,
  reason: Chave,
  values: Record<string, string>,
): PreparedItem {
  const item: BatchItem = { participanteId, sessaoId, estado: 'erro', erro: t(reason, values) }
  return { item, entradas: [], papeis: [] }
}
