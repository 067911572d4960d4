/*
 * Starts, resumes and cancels batches, which run one card over the items of a cohort. Start and
 * resume first check what can be refused, then store the record, announce it and hand a queue to
 * the runner, so the caller has an answer while the items still run. A refusal is thrown and
 * reaches the caller as a failed result through `envelope`. On resuming, a stored result stays
 * only if the cache key made from today's card, environment, parameters and files still leads to
 * the same job.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import type { BatchItem, BatchRecord, BatchRequest } from '../../shared/batches'
import type { IpcResult } from '../../shared/result'
import { type ScriptCode, secretParameter } from '../../shared/scripts'
import { isRecord, textoDe } from '../../shared/values'
import { envelope, log, paths, Refusal, recusar, requireAnswers, t } from '../app'
import { getJob, installedVersions } from '../jobs'
import { readScript } from '../scripts'
import { chaveDeCache, validResult } from './cache'
import { type BatchCohort, carregarCoorte } from './cohort'
import { descreverAmbiente } from './environment'
import { chaveDoItem, hasResult, montarItens, type PreparedItem } from './items'
import {
  type BatchRunOptions,
  gravarMapeamento,
  haveFiles,
  lerColeta,
  mapeamentoDoRegistro,
  pastaDoLote,
} from './output'
import { requireParameters } from './parameters'
import { emitBatch, iniciarExecucao, materialOf, stopRun } from './run'
import { abandoned, gravarLote, isBatchRunning, markRunning, obterLote } from './store'

/**
 * Exactly 5000 items still pass; a larger cohort is refused as a whole, not cut.
 */
const MAX_ITEMS = 5000

/** Starts a batch, or goes on with the one that the request names; answers while it runs. */
export function rodarLote(pedido: BatchRequest, opcoes?: BatchRunOptions): Promise<IpcResult<BatchRecord>> {
  // The rest of the request is ignored then: cohort, card and parameters come from the stored
  // record.
  if (isRecord(pedido) && textoDe(pedido.retomarDe)) return retomarLote(textoDe(pedido.retomarDe))
  return envelope(async () => {
    const { cohortId, scriptId, mapeamento, params = {}, paralelismo } = requireRequest(pedido)
    const coorte = await requireCohort(cohortId)
    const cartao = await requireCard(scriptId, params)
    const queue = await montarItens(coorte, Object.keys(mapeamento))
    if (queue.length === 0) recusar('erro.lote.coorte_vazia', undefined, 'COORTE_VAZIA')
    // Has to come before `pastaDoLote`, which could otherwise create the missing folder.
    requireWorkspace()
    if (queue.length > MAX_ITEMS) recusar('erro.lote.itens_demais', { teto: `${MAX_ITEMS}` }, 'ITENS_DEMAIS')

    const id = randomUUID()
    // There may be no output folder; the mapping is then not written and the record has no
    // `saida`.
    const saida = await pastaDoLote(id, scriptId)
    if (saida) gravarMapeamento(saida, mapeamento)
    const lote: BatchRecord = {
      id,
      cohortId,
      cohortNome: coorte.nome || cohortId,
      scriptId,
      scriptTitulo: cartao.meta.title || scriptId,
      criadoEm: new Date().toISOString(),
      estado: 'pendente',
      itens: queue.map(({ item }) => item),
      params,
      ...(saida && { saida }),
    }
    // Stored before the runner starts, so its updates find a record to replace.
    gravarLote(lote)
    emitBatch(lote, 'estado')
    iniciarExecucao(lote, { queue, cartao, paralelismo, opcoes })
    // The runner may have changed the record already, so the stored one is the better answer.
    return obterLote(id) ?? lote
  })
}

/** Runs what has no result that would be the same today, with the cohort as it is now. */
export function retomarLote(id: string): Promise<IpcResult<BatchRecord>> {
  return envelope(async () => {
    const lote = requireBatch(id)
    if (isBatchRunning(id)) recusar('erro.lote.em_andamento', undefined, 'EM_ANDAMENTO')
    // Nothing is awaited between the check and this mark, so of two calls at the same time the
    // second is refused.
    markRunning(id, true)
    let hasStarted = false
    try {
      const coorte = await requireCohort(lote.cohortId)
      const cartao = await requireCard(lote.scriptId, lote.params)
      await requireAnswers(lote.saida)
      requireWorkspace()
      const papeis = Object.keys(await mapeamentoDoRegistro(lote))
      if (papeis.length === 0) recusar('erro.lote.mapeamento_vazio', undefined, 'MAPEAMENTO_VAZIO')
      const { terminadoEm, ...others } = lote
      const built = await montarItens(coorte, papeis)
      // Outdated results lose their state first; then the stored items are joined with the cohort
      // of today.
      const { itens, queue } = juntar(await withoutOutdated(lote, cartao, papeis, built), built)
      // A run that was cut short at its very end still owes its tables.
      if (terminadoEm && queue.every(({ item }) => hasResult(item))) {
        // Stored even though the call is then refused: `itens` may have changed with the cohort.
        const done: BatchRecord = { ...lote, itens, estado: 'concluido' }
        gravarLote(done)
        emitBatch(done, 'estado')
        recusar('erro.lote.nada_a_retomar', undefined, 'NADA_A_RETOMAR')
      }
      // Goes without `terminadoEm`, so a run that is cut short now can be told from one that has
      // ended.
      const next: BatchRecord = { ...others, itens, estado: 'pendente' }
      gravarLote(next)
      emitBatch(next, 'estado')
      iniciarExecucao(next, { queue, cartao })
      hasStarted = true
      return obterLote(id) ?? next
    } finally {
      // After a start the mark has to stay, as the batch does run. After a refusal or failure it
      // has to go, or the batch could never be resumed.
      if (!hasStarted) markRunning(id, false)
    }
  })
}

export function cancelarLote(id: string): Promise<IpcResult<BatchRecord>> {
  return envelope(() => {
    const lote = requireBatch(id)
    // `stopRun` gives the record of a run that is under way. Without one, the stored record is
    // marked as cancelled here.
    const cancelled = stopRun(id) ?? { ...lote, estado: 'cancelado', itens: lote.itens.map(abandoned) }
    gravarLote(cancelled)
    emitBatch(cancelled, 'estado')
    log.info(`[lote] Lote ${id} cancelado pelo pesquisador.`)
    return cancelled
  })
}

/**
 * Takes anything, as the request comes from outside. Missing ids or an empty mapping are refused,
 * while unusable `params` become {} and a `paralelismo` that is no number counts as not asked for.
 */
function requireRequest(pedido: unknown): BatchRequest {
  const { cohortId, scriptId, mapeamento, params, paralelismo } = isRecord(pedido) ? pedido : {}
  const ids = { cohortId: textoDe(cohortId), scriptId: textoDe(scriptId) }
  if (!ids.cohortId || !ids.scriptId) {
    recusar('erro.lote.requisicao_invalida', undefined, 'REQUISICAO_INVALIDA')
  }
  if (!isRecord(mapeamento) || Object.keys(mapeamento).length === 0) {
    recusar('erro.lote.mapeamento_vazio', undefined, 'MAPEAMENTO_VAZIO')
  }
  return {
    ...ids,
    mapeamento: mapeamento as Record<string, string>,
    params: isRecord(params) ? params : {},
    paralelismo: typeof paralelismo === 'number' ? paralelismo : undefined,
  }
}

function requireBatch(id: string): BatchRecord {
  return obterLote(id) ?? recusar('erro.lote.lote_desconhecido', { id }, 'LOTE_DESCONHECIDO')
}

async function requireCohort(id: string): Promise<BatchCohort> {
  const coorte = await carregarCoorte(id)
  if (!coorte) recusar('erro.lote.coorte_desconhecida', { id }, 'COORTE_DESCONHECIDA')
  await requireAnswers(coorte.rootPath)
  return coorte
}

/** With its drive away, a new folder would take its place unnoticed. */
function requireWorkspace(): void {
  const pasta = paths.workspaceDir()
  if (!existsSync(pasta)) recusar('erro.lote.pasta_de_trabalho_ausente', { pasta }, 'PASTA_AUSENTE')
}

/** The card, when a batch can run it with these parameters. */
export async function requireCard(id: string, params: Record<string, unknown>): Promise<ScriptCode> {
  const card = await readScript(id)
  // Passes on the reader's own message, with a general code where it gives none.
  if (!card.ok) throw new Refusal(card.code ?? 'CARTAO_DESCONHECIDO', card.error)
  // A batch keeps its parameters, and writes them into its results.
  if (secretParameter(card.data.meta)) {
    recusar('erro.lote.cartao_com_segredo', { cartao: card.data.meta.title }, 'CARTAO_COM_SEGREDO')
  }
  // Checks the names of the parameters, not their values.
  requireParameters(card.data, Object.keys(params))
  return card.data
}

/** The items, of which those whose results are gone, or would be others today, have none. */
async function withoutOutdated(
  lote: BatchRecord,
  cartao: ScriptCode,
  papeis: string[],
  built: PreparedItem[],
): Promise<BatchRecord['itens']> {
  const collection = await lerColeta(lote)
  const ambiente = await descreverAmbiente(cartao.meta, cartao.code, lote.params)
  const versionOf = installedVersions()
  const fresh = new Map(built.map((prepared) => [chaveDoItem(prepared.item), prepared]))
  // A result holds if its artifacts are in the collection, their files exist, and the key of today
  // leads to this very job. A valid result of another job is not enough.
  const isCurrent = async (item: BatchItem) => {
    const key = chaveDoItem(item)
    const artefatos = collection.get(key)?.artefatos
    if (!artefatos || !(await haveFiles(artefatos))) return false
    // Whoever has left the cohort since has no files there any more.
    const entradas = fresh.get(key)?.entradas ?? getJob(item.jobId ?? '')?.inputFiles ?? []
    const material = materialOf(cartao, ambiente, lote, { entradas, papeis })
    return (await validResult(await chaveDeCache(material), material, versionOf))?.jobId === item.jobId
  }
  const itens: BatchRecord['itens'] = []
  for (const item of lote.itens) {
    const isOutdated = hasResult(item) && !(await isCurrent(item))
    // Just the state changes; it is enough for `juntar` to queue the item as new.
    itens.push(isOutdated ? { ...item, estado: 'pendente' } : item)
  }
  return itens
}

/** What a batch has done and still holds stays; all else begins anew with the files of today, newcomers last. */
function juntar(stored: BatchRecord['itens'], built: PreparedItem[]) {
  const fresh = new Map(built.map((prepared) => [chaveDoItem(prepared.item), prepared]))
  const queue: PreparedItem[] = []
  const itens = stored.map((item) => {
    const isDone = hasResult(item)
    const prepared = fresh.get(chaveDoItem(item))
    // What is left in the map after the loop are the newcomers.
    fresh.delete(chaveDoItem(item))
    if (prepared) {
      // A finished item keeps its record but gets the files of today. List and queue share one
      // object for it.
      queue.push(isDone ? { ...prepared, item } : prepared)
      return queue.at(-1)!.item
    }
    const { participanteId, sessaoId } = item
    const erro = t('erro.lote.participante_fora_da_coorte', { participante: participanteId })
    // Whoever has left has no files to run with: a finished result stays in the list, anything
    // else becomes an error that says why.
    return isDone ? item : { participanteId, sessaoId, estado: 'erro' as const, erro }
  })
  queue.push(...fresh.values())
  return { itens: [...itens, ...Array.from(fresh.values(), ({ item }) => item)], queue }
}
