import { isRecord, lista, numeroOuNulo, trimmed } from '../../shared/values'
import { navigate, ROUTES, type RouteParams, whileSignedIn } from '../shell'

/** One search of the public datasets that was made in this window. */
export interface SearchLogEntry {
  /** The words; may be empty when there is a modality. */
  q: string
  modality: string
  /** How many datasets it found; null when there were more than one page of them. */
  count: number | null
  /** ISO time. */
  at: string | null
}

const SEARCH_LOG_KEY = 'lumacrest.searchLog'
const MAX_SEARCH_ENTRIES = 100

/** The newest first. */
export function readSearchLog(): SearchLogEntry[] {
  return stored()
    .map(entryOf)
    .filter((entry) => entry !== null)
    .slice(0, MAX_SEARCH_ENTRIES)
    .sort((a, b) => timeOf(b.at) - timeOf(a.at) || 0)
}

/** The same search again, such as after a look at one of its datasets, takes the place of the first. */
export function rememberSearch(search: Omit<SearchLogEntry, 'at'>) {
  const [newest, ...others] = readSearchLog()
  const isSame = newest?.q === search.q && newest.modality === search.modality
  const earlier = newest && !isSame ? [newest, ...others] : others
  const log = [{ ...search, at: new Date().toISOString() }, ...earlier].slice(0, MAX_SEARCH_ENTRIES)
  try {
    sessionStorage.setItem(SEARCH_LOG_KEY, JSON.stringify(log))
  } catch {
    // The storage is full or forbidden; searching goes on without a history.
  }
}

let lastSearch: RouteParams = {}

whileSignedIn(() => () => setLastSearch({}))

/** @param params What the address of the search says. */
export function setLastSearch(params: RouteParams) {
  lastSearch = params
}

/** To the search that was on the screen last; to the start of one when there was none. */
export function backToSearch() {
  navigate(ROUTES.explore, lastSearch)
}

function stored(): unknown[] {
  try {
    const log: unknown = JSON.parse(sessionStorage.getItem(SEARCH_LOG_KEY) ?? '[]')
    return lista(log)
  } catch {
    return []
  }
}

function entryOf(raw: unknown): SearchLogEntry | null {
  if (!isRecord(raw)) return null
  const q = trimmed(raw.q)
  const modality = trimmed(raw.modality)
  if (!q && !modality) return null
  return { q, modality, count: numeroOuNulo(raw.count), at: trimmed(raw.at) || null }
}

function timeOf(iso: string | null): number {
  return (iso && Date.parse(iso)) || Number.NEGATIVE_INFINITY
}
