import type { IpcResult } from '../../shared/result'
import { lista } from '../../shared/values'
import { dataOf, envelope, getSettings, log, perHost, Refusal, t } from '../app'
import { asRecord } from './answers'
import { isAuthError, isOfflineError } from './failures'
import { accountRequest, getToken } from './held-session'

const MAX_PENDING = 20
const SYNC_TIMEOUT_MS = 10_000
const MAX_COUNT = 1_000_000

interface PendingRecord {
  path: '/history/search' | '/history/download'
  body: Record<string, string | number>
}

/** What the account's history at the portal still lacks, oldest first. Never written to disk. */
const queue = perHost(() => ({ pending: [] as PendingRecord[], sending: false }))

/** Hands a search to the account's history; never fails or delays its caller. */
export function logSearch(parameters: { q?: string; modality?: string }, resultCount: number): void {
  enqueue({
    path: '/history/search',
    body: {
      query: line(parameters.q, 500),
      modality: line(parameters.modality, 50),
      results_count: count(resultCount),
    },
  })
}

/** Hands a finished download to the account's history; never fails or delays its caller. */
export function logDownload(download: {
  datasetId: string
  datasetName?: string
  filename: string
  kind?: string
}): void {
  const datasetId = line(download.datasetId, 30)
  if (!datasetId) return
  enqueue({
    path: '/history/download',
    body: {
      dataset_id: datasetId,
      dataset_name: line(download.datasetName, 400),
      filename: line(download.filename, 500),
      kind: line(download.kind, 30) || 'file',
    },
  })
}

/** The account's history as the portal keeps it. */
export function fetchHistory(): Promise<IpcResult<{ searches: unknown[]; downloads: unknown[] }>> {
  return envelope(async () => {
    if (!getToken()) throw new Refusal('unauthenticated', t('erro.portal.historico_sem_sessao'))
    const answer = dataOf(await accountRequest('/history', { timeoutMs: SYNC_TIMEOUT_MS }))
    void flush()
    const { searches, downloads } = asRecord(answer)
    return {
      searches: lista(searches),
      downloads: lista(downloads),
    }
  })
}

export function pendingCount(): number {
  return queue().pending.length
}

export function clearPending(): void {
  queue().pending = []
}

function enqueue(record: PendingRecord): void {
  if (!canSync()) return
  const { pending } = queue()
  pending.push(record)
  if (pending.length > MAX_PENDING) pending.shift()
  void flush()
}

function canSync(): boolean {
  try {
    return getToken() !== null && getSettings().syncHistoryWithPortal === true
  } catch {
    return false
  }
}

/** Sends what is waiting now; what comes in meanwhile waits for the next record. */
async function flush(): Promise<void> {
  const state = queue()
  if (state.sending || !canSync()) return
  state.sending = true
  try {
    for (let left = state.pending.length; left > 0 && getToken(); left--) {
      const record = state.pending[0]
      if (!record) break
      const answer = await accountRequest(record.path, { json: record.body, timeoutMs: SYNC_TIMEOUT_MS })
      if (!answer.ok) {
        if (isOfflineError(answer.code) || isAuthError(answer.code)) break
        log.info(`[portal-sync] registro descartado em ${record.path}: ${answer.error}`)
      }
      // A full queue may have dropped it already.
      if (state.pending[0] === record) state.pending.shift()
    }
  } catch (error) {
    log.warn('[portal-sync] falha inesperada ao sincronizar o histórico:', error)
  } finally {
    state.sending = false
  }
}

function line(value: unknown, maxLength: number): string {
  return typeof value === 'string' ? value.replace(/\s+/g, ' ').trim().slice(0, maxLength) : ''
}

function count(value: number): number {
  return Number.isFinite(value) && value > 0 ? Math.min(Math.trunc(value), MAX_COUNT) : 0
}
