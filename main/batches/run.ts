/*
 * Runs the items of a batch as jobs, several at a time, and stores its record after each change. A
 * run stays in a map under its batch's id until it ends, and there waiting, cancelling and the
 * list of reused jobs find it. Its workers draw from one queue; an item is answered from the cache
 * or by a job, and what succeeded goes into the collection. At the end the results are checked,
 * the tables written and the last state stored.
 */
import type { BatchItem, BatchRecord } from '../../shared/batches'
import { messageOf } from '../../shared/result'
import type { ScriptCode } from '../../shared/scripts'
import { emit, log, t } from '../app'
import { cancelJob, getJob, installedVersions, jobEnd, runJob } from '../jobs'
import { type CacheMaterial, chaveDeCache, guardarNoCache, validResult } from './cache'
import { descreverAmbiente } from './environment'
import { chaveDoItem, hasResult, type PreparedItem } from './items'
import {
  type BatchRunOptions,
  type Collection,
  gravarSaida,
  haveFiles,
  lerColeta,
  type RunContext,
  resultsOf,
} from './output'
import { estimarRecursos, paralelismoEfetivo } from './parallelism'
import { abandoned, gravarLote, markRunning } from './store'

/** What a batch runs on: its items that need a run, its card, and how. */
export interface RunPlan {
  /**
   * Items that already have a result may be in it; the run skips them.
   */
  queue: PreparedItem[]
  cartao: ScriptCode
  paralelismo?: number
  opcoes?: BatchRunOptions
}

/**
 * Holds a run just while it works, so a missing entry means that nobody works on the batch.
 */
const runs = new Map<string, BatchRun>()

/** Resolves when the run that works on a batch has ended; at once when there is none. */
export async function aguardarLote(batchId: string): Promise<void> {
  await runs.get(batchId)?.end
}

/** The jobs of earlier batches whose results will be in the tables of those that run. */
export function reusedJobs(): string[] {
  return Array.from(runs.values()).flatMap((run) => run.reused())
}

/** Starts working on a batch, and doesn't wait for it. */
export function iniciarExecucao(lote: BatchRecord, plan: RunPlan): void {
  // Must come before the first write: the store drops old records beyond its limit unless they are
  // marked, and its repair would take an unmarked batch for an interrupted one.
  markRunning(lote.id, true)
  const run = new BatchRun(lote, plan)
  runs.set(lote.id, run)
  // Errors of the work are caught in begin, so this cleanup also follows a run that failed.
  run.begin().finally(() => {
    runs.delete(lote.id)
    markRunning(lote.id, false)
  })
}

/** Stops what runs and lets nothing else start; null when nobody works on the batch. */
export function stopRun(batchId: string): BatchRecord | null {
  return runs.get(batchId)?.cancel() ?? null
}

export function emitBatch(batch: BatchRecord, tipo: 'estado' | 'fim'): void {
  emit('batchEvent', { batchId: batch.id, tipo, batch })
}

/** All that an item's result depends on. */
export function materialOf(
  { meta, code }: ScriptCode,
  ambiente: string,
  { params }: Pick<BatchRecord, 'params'>,
  { entradas, papeis }: Pick<PreparedItem, 'entradas' | 'papeis'>,
): CacheMaterial {
  // Roles and paths belong together by index, so both lists must have the same order and length.
  const inputs = entradas.map((path, i) => [papeis[i]!, path] as [string, string])
  return { cartao: meta.id, codigo: code, ambiente, params, entradas: inputs }
}

class BatchRun {
  end = Promise.resolve()
  private cancelado = false
  /** The jobs that are being followed. */
  private readonly jobs = new Set<string>()
  /**
   * The index of each item in the record. It holds for the whole run because updates replace items
   * without moving them.
   */
  private readonly places: Map<string, number>
  private collection: Collection = new Map()
  private contexto!: RunContext
  private readonly versionOf = installedVersions()

  constructor(
    private lote: BatchRecord,
    private readonly plan: RunPlan,
  ) {
    this.places = new Map(lote.itens.map((item, i) => [chaveDoItem(item), i]))
  }

  begin(): Promise<void> {
    this.change({ estado: 'rodando' })
    emitBatch(this.lote, 'estado')
    this.end = this.work().catch((error) => {
      log.error('[lote] Falha inesperada no motor de lote:', messageOf(error))
    })
    return this.end
  }

  cancel(): BatchRecord {
    // Set before anything else, so that workers take no further item. Running items keep their
    // state here: their jobs are told to stop, and runAsJob records how they ended.
    this.cancelado = true
    for (const id of this.jobs) void cancelJob(id)
    const itens = this.lote.itens.map((item) => (item.estado === 'pendente' ? abandoned(item) : item))
    this.change({ estado: 'cancelado', itens })
    return this.lote
  }

  reused(): string[] {
    return Array.from(this.collection.values()).flatMap(({ reaproveitado, jobId }) =>
      reaproveitado ? jobId : [],
    )
  }

  private change(fields: Partial<BatchRecord>): void {
    this.lote = { ...this.lote, ...fields }
    gravarLote(this.lote)
  }

  private async work(): Promise<void> {
    const { queue, cartao, paralelismo, opcoes } = this.plan
    const { params } = this.lote
    const estimativa = await estimarRecursos(queue)
    const plano = paralelismoEfetivo(paralelismo, estimativa)
    const ambiente = await descreverAmbiente(cartao.meta, cartao.code, params)
    // Has to be there before the first worker starts, which reads the environment and adds its
    // keys.
    this.contexto = { ambiente, estimativa, plano, chaves: new Map(), opcoes }
    // Brings back what the batch gathered earlier. Items with a result skip the queue, and finish
    // looks for their tables here.
    this.collection = await lerColeta(this.lote)

    const waiting = queue.filter(({ item }) => !hasResult(item)).values()
    const worker = async () => {
      // Each worker takes the next one: they share the iterator.
      for (const prepared of waiting) {
        if (this.cancelado) return
        await this.runItem(prepared)
      }
    }
    // With a value of 3 and ten items, three start at once and the fourth waits for the first to
    // end. The tables come after the last worker.
    await Promise.all(Array.from({ length: plano.valor }, worker))
    await this.finish()
  }

  private async runItem({ item, entradas, papeis }: PreparedItem): Promise<void> {
    // Went wrong while it was prepared: it is recorded as it is, and no job starts.
    if (item.estado === 'erro') return this.put(item)
    const { cartao } = this.plan
    const key = chaveDoItem(item)
    const material = materialOf(cartao, this.contexto.ambiente, this.lote, { entradas, papeis })
    const chave = await chaveDeCache(material)
    // Without a key the item still runs, but its result isn't offered to later batches.
    if (chave) this.contexto.chaves.set(key, chave)
    const { participanteId, sessaoId } = item
    const known = await validResult(chave, material, this.versionOf)
    // Carries the id of the earlier job and no time of its own, and counts as reused in the
    // summary.
    if (known) {
      const { jobId, artefatos } = known
      this.collection.set(key, { participanteId, sessaoId, jobId, reaproveitado: true, artefatos })
      return this.put({ participanteId, sessaoId, estado: 'pulado', jobId, duracaoS: 0 })
    }
    // Somebody may have cancelled during the waits above; going on would put "rodando" over an
    // item already marked as cancelled.
    if (this.cancelado) return

    this.put({ participanteId, sessaoId, estado: 'rodando' })
    const done = await this.runAsJob(item, entradas)
    // What failed or was cancelled stays out of the cache and the collection, and so out of the
    // tables.
    if (done.estado === 'ok' && done.jobId) {
      const { jobId } = done
      const artefatos = resultsOf({ jobId, artefatos: [] })
      if (chave) guardarNoCache({ chave, jobId, criadoEm: new Date().toISOString(), artefatos })
      this.collection.set(key, { participanteId, sessaoId, jobId, reaproveitado: false, artefatos })
    }
    this.put(done)
  }

  private async runAsJob({ participanteId, sessaoId }: BatchItem, inputFiles: string[]): Promise<BatchItem> {
    const { id, scriptId, scriptTitulo, params } = this.lote
    const participante = [participanteId, sessaoId].filter(Boolean).join(' ')
    const label = t('lote.rotulo_execucao', { cartao: scriptTitulo, participante })
    // The card as it was at the beginning: somebody may be editing it.
    const { code } = this.plan.cartao
    const started = await runJob({ scriptId, code, inputFiles, params, label }, id)
    if (!started.ok) return { participanteId, sessaoId, estado: 'erro', erro: started.error, duracaoS: 0 }

    const jobId = started.data.id
    // Nothing is awaited between this and the next check, so a cancellation either finds the job
    // in the set or is seen by the check.
    this.jobs.add(jobId)
    // While the job was being prepared, nobody could stop it.
    if (this.cancelado) void cancelJob(jobId)
    await jobEnd(jobId)
    this.jobs.delete(jobId)
    const job = getJob(jobId)
    // Milliseconds become whole seconds: 1499 gives 1, 1500 gives 2, and a job without a duration
    // gives 0.
    const item = { participanteId, sessaoId, jobId, duracaoS: Math.round((job?.durationMs ?? 0) / 1000) }
    if (job?.state === 'succeeded') return { ...item, estado: 'ok' }
    if (job?.state === 'canceled') return { ...item, estado: 'cancelado' }
    // Also reached when the job is no longer known. An empty message is replaced as well as a
    // missing one.
    return { ...item, estado: 'erro', erro: job?.error || t('erro.lote.execucao_sem_resultado') }
  }

  private put(item: BatchItem): void {
    const { itens } = this.lote
    this.change({ itens: itens.with(this.places.get(chaveDoItem(item))!, item) })
    emit('batchEvent', { batchId: this.lote.id, tipo: 'item', batch: this.lote, item })
  }

  /** Somebody may have removed a run while others went on. */
  private async hasTables(item: BatchItem): Promise<boolean> {
    const artefatos = this.collection.get(chaveDoItem(item))?.artefatos ?? []
    return haveFiles(artefatos.filter(({ type }) => type === 'table'))
  }

  private async finish(): Promise<void> {
    const itens: BatchItem[] = []
    for (const item of this.lote.itens) {
      const { participanteId, sessaoId } = item
      // An item without a result has nothing to lose; one with a result becomes an error when its
      // tables are gone.
      const isWhole = !hasResult(item) || (await this.hasTables(item))
      const erro = t('erro.lote.resultado_removido')
      if (isWhole) itens.push(this.cancelado ? abandoned(item) : item)
      else itens.push({ participanteId, sessaoId, estado: 'erro', erro })
    }
    // Counted after that check, so a removed result is among the errors.
    const count = (estado: BatchItem['estado']) => itens.filter((item) => item.estado === estado).length
    const counts = { ok: count('ok'), erro: count('erro'), reaproveitados: count('pulado') }
    // Two errors and nothing else make the batch an error; one success beside nine errors still
    // completes it.
    const isFruitless = counts.ok + counts.reaproveitados === 0 && counts.erro > 0
    const estado = this.cancelado ? 'cancelado' : isFruitless ? 'erro' : 'concluido'
    const { id, saida } = this.lote
    const ended: BatchRecord = { ...this.lote, estado, itens, terminadoEm: new Date().toISOString() }
    // Whoever sees that a batch has ended finds its tables. One that could not write them owes them: it can be resumed.
    const isWritten = !saida || (await gravarSaida(saida, ended, this.collection, this.contexto))
    // Without its tables the batch gets no time of ending.
    const { terminadoEm: _, ...owing } = ended
    const last: BatchRecord = isWritten ? ended : { ...owing, estado: 'erro' }
    // Asked again because somebody may have cancelled while the tables were written; that wins
    // over success and error.
    this.change(this.cancelado ? { ...last, estado: 'cancelado' } : last)
    emitBatch(this.lote, 'fim')
    const { ok, erro, reaproveitados } = counts
    log.info(
      `[lote] Lote ${id} terminou: ${this.lote.estado}, ${ok} ok, ${erro} com erro, ${reaproveitados} reaproveitado(s).`,
    )
  }
}
