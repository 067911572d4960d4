import { isRecord } from '../../shared/is-record'

const SEARCH_LOG_KEY = 'lumacrest.searchLog'
const MAX_SEARCH_ENTRIES = 100

/** A search of the public datasets that somebody made in this window. */
export interface SearchLogEntry {
  q: string
  modality: string
  /** null while more pages exist than were read. */
  count: number | null
  at: string | null
}

/** The newest first; what has no time comes last. */
export function readSearchLog(): SearchLogEntry[] {
  return storedEntries()
    .flatMap(entryOf)
    .slice(0, MAX_SEARCH_ENTRIES)
    .sort((a, b) => timeOf(b.at) - timeOf(a.at) || 0)
}

function storedEntries(): unknown[] {
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(SEARCH_LOG_KEY) || '[]')
    return Array.isArray(stored) ? stored : []
  } catch {
    return []
  }
}

function entryOf(value: unknown): SearchLogEntry[] {
  if (!isRecord(value)) return []
  const text = (member: unknown) => (typeof member === 'string' ? member.trim() : '')
  const [q, modality] = [text(value.q), text(value.modality)]
  if (!q && !modality) return []
  const count = typeof value.count === 'number' && Number.isFinite(value.count) ? value.count : null
  return [{ q, modality, count, at: text(value.at) || null }]
}

function timeOf(iso: string | null): number {
  const time = Date.parse(iso ?? '')
  return Number.isNaN(time) ? -Infinity : time
}
