import type { DicomSeries } from '../../../shared/imaging'
import type { DicomCandidate } from './candidates'

const CACHE_SLOTS = 4

interface ScanCacheEntry {
  signature: string
  series: DicomSeries[]
}

/** The last scans, the longest unused first. */
const entries = new Map<string, ScanCacheEntry>()

export function cacheGet(key: string, signature: string): DicomSeries[] | undefined {
  const entry = entries.get(key)
  if (entry?.signature !== signature) return undefined
  entries.delete(key)
  entries.set(key, entry)
  return entry.series
}

export function cacheSet(key: string, signature: string, series: DicomSeries[]): void {
  entries.delete(key)
  entries.set(key, { signature, series })
  if (entries.size > CACHE_SLOTS) entries.delete(entries.keys().next().value!)
}

/** Changes when a file is added, removed or written, or when the files come in another order. */
export function signatureOf(files: DicomCandidate[]): string {
  let hash = 2166136261
  for (const { filePath, size, mtimeMs } of files) {
    const text = `${filePath}|${size}|${Math.round(mtimeMs)}`
    for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619)
  }
  return `${files.length}:${(hash >>> 0).toString(16)}`
}
