import { existsSync } from 'node:fs'
import { basename } from 'node:path'
import type { BatchItem, BatchRecord } from '../../shared/batches'
import { createStore, encodeRecords, log, perHost } from '../app'
import { folderInWorkspace } from './output'

const MAX_BATCHES = 100
const WRITE_EVERY_MS = 500

const store = createStore<{ lotes: BatchRecord[] }>(
  'lotes.json',
  { lotes: [] },
  {
    encode: ({ lotes }) => encodeRecords(lotes, { before: '{ "lotes": ', after: ' }' }),
    writeEveryMs: WRITE_EVERY_MS,
  },
)

const running = perHost(() => ({ ids: new Set<string>(), isRepaired: false }))

export function isBatchRunning(id: string): boolean {
  return running().ids.has(id)
}

/** While somebody works on a batch its record stays, however old. */
export function markRunning(id: string, isRunning: boolean): void {
  if (isRunning) running().ids.add(id)
  else running().ids.delete(id)
}

/** Adds a batch, or replaces the one with its id. Records are never changed in place. */
export function gravarLote(lote: BatchRecord): void {
  const others = store.get().lotes.filter(({ id }) => id !== lote.id)
  const at = others.findIndex(({ criadoEm }) => criadoEm <= lote.criadoEm)
  const lotes = others.toSpliced(at < 0 ? others.length : at, 0, lote)
  store.set({ lotes: lotes.filter(({ id }, i) => i < MAX_BATCHES || isBatchRunning(id)) })
}

/** The newest first. */
export function listarLotes(limite = MAX_BATCHES): BatchRecord[] {
  repararInterrompidos()
  const lotes = store.get().lotes.slice(0, limite >= 1 ? Math.floor(limite) : MAX_BATCHES)
  return lotes.map(asItLiesNow)
}

export function obterLote(id: string): BatchRecord | null {
  repararInterrompidos()
  const lote = store.get().lotes.find((lote) => lote.id === id)
  return lote ? asItLiesNow(lote) : null
}

/** Workspaces move: to another computer, with a renamed home. */
function asItLiesNow(lote: BatchRecord): BatchRecord {
  const saida = lote.saida && folderInWorkspace(basename(lote.saida))
  return saida && saida !== lote.saida && existsSync(saida) ? { ...lote, saida } : lote
}

/** No run of an earlier start goes on. */
function repararInterrompidos(): void {
  const now = running()
  if (now.isRepaired) return
  now.isRepaired = true
  const { lotes } = store.get()
  const isInterrupted = ({ id, estado }: BatchRecord) =>
    (estado === 'pendente' || estado === 'rodando') && !isBatchRunning(id)
  if (!lotes.some(isInterrupted)) return
  store.set({
    lotes: lotes.map((lote) =>
      isInterrupted(lote) ? { ...lote, estado: 'cancelado', itens: lote.itens.map(abandoned) } : lote,
    ),
  })
  log.info('[lote] Lote(s) interrompido(s) pelo encerramento do aplicativo marcados como cancelados.')
}

/** An item that nobody will finish. */
export function abandoned(item: BatchItem): BatchItem {
  return item.estado === 'pendente' || item.estado === 'rodando' ? { ...item, estado: 'cancelado' } : item
}
