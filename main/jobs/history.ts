import type { JobRecord } from '../../shared/jobs'
import { createStore, log, pause, perHost, t } from '../app'
import { isFinal, normalizarRegistro } from './records'

export const JOBS_FILE = 'jobs.json'

/**
 * The list of every job of the application, newest first, in memory and in its file. Records are never
 * changed in place: whoever gets one may keep it, and must not change its lists and tables.
 */

const file = createStore<unknown[]>(JOBS_FILE, [], { encode })

const history = perHost(() => {
  const stored = file.get().flatMap((value) => normalizarRegistro(value) ?? [])
  const repaired = stored.map((record) => (isFinal(record.state) ? record : interrupted(record)))
  if (repaired.some((record, i) => record !== stored[i])) {
    file.set(repaired)
    log.warn('[jobs] Execuções pendentes do encerramento anterior marcadas como falhas.')
  }
  return indexed(repaired)
})

export function allJobs(): readonly JobRecord[] {
  return history().records
}

export function findJob(id: string): JobRecord | null {
  return history().byId.get(id) ?? null
}

export function keepJobs(records: readonly JobRecord[]): void {
  const sorted = newestFirst(records)
  Object.assign(history(), indexed(sorted))
  file.set(sorted)
}

function indexed(records: JobRecord[]) {
  return { records, byId: new Map(records.map((record) => [record.id, record])) }
}

function newestFirst(records: readonly JobRecord[]): JobRecord[] {
  const dated = records.map((record) => ({ record, time: Date.parse(record.startedAt) || 0 }))
  return dated.sort((a, b) => b.time - a.time).map(({ record }) => record)
}

/** No process of an earlier start is left to finish this job. When it ended nobody knows. */
function interrupted(record: JobRecord): JobRecord {
  return { ...record, state: 'failed', error: t('erro.execucao.interrompida_pelo_app') }
}

const encoded = new WeakMap<object, Uint8Array>()
const OPEN = Buffer.from('[\n')
const BETWEEN = Buffer.from(',\n')
const CLOSE = Buffer.from('\n]\n')

/** The list as two-space JSON. A record's bytes are made once: with its tables they can be megabytes. */
async function encode(records: unknown[]): Promise<Uint8Array[]> {
  if (records.length === 0) return [Buffer.from('[]\n')]
  const pieces: Uint8Array[] = []
  for (const record of records as object[]) {
    let bytes = encoded.get(record)
    if (!bytes) {
      bytes = Buffer.from(`  ${JSON.stringify(record, null, 2).replaceAll('\n', '\n  ')}`)
      encoded.set(record, bytes)
      await pause.ifDue()
    }
    pieces.push(pieces.length ? BETWEEN : OPEN, bytes)
  }
  return [...pieces, CLOSE]
}
