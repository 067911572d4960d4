import { create } from 'zustand'
import type { DatasetSearchPage, PublicDatasetNode } from '../../shared/openneuro'
import { rememberSearch } from '../openneuro'
import { api, tellFailure, whileSignedIn } from '../shell'
import { isSearched, type Search } from './search'

const PAGE_SIZE = 24
export const MAX_RESULTS = 300

export interface Found {
  state: 'found'
  search: Search
  nodes: PublicDatasetNode[]
  pageInfo: DatasetSearchPage['pageInfo']
  loadingMore: boolean
  /** How far down the list was left, in pixels. */
  place: number
  foundAt: number
}

export type Results = { state: 'none' } | { state: 'loading' } | { state: 'failed'; reason: string } | Found

export type Layout = 'grid' | 'list'

/** What the search on the screen has found so far, and how that is shown. */
export const useResults = create<{ results: Results; layout: Layout }>()(() => ({
  results: { state: 'none' },
  layout: 'grid',
}))

/** For whoever comes back, as from the page of a dataset. */
let left: (Found & { leftAt: number }) | null = null
/** As long as the back end keeps its answers. */
const LEFT_FOR_MS = 5 * 60_000
/** Whoever reads on comes back again and again, all day long. */
const FOUND_FOR_MS = 60 * 60_000

whileSignedIn(() => () => {
  left = null
})

/** The answer to any other search is dropped. */
let newest = 0

/**
 * Searches, unless this is the search that was left a moment ago and isn't asked for `anew`. Answers how to leave it, at
 * some place of its list.
 */
export function searchWhileShown(search: Search, anew = false): (place: number) => void {
  if (!anew && left && isSame(left.search, search) && isFresh(left)) show(left)
  else if (isSearched(search)) findFirst(search)
  return (place) => {
    newest++
    const { results } = useResults.getState()
    if (results.state === 'found') left = { ...results, loadingMore: false, place, leftAt: Date.now() }
    show({ state: 'none' })
  }
}

function isFresh({ leftAt, foundAt }: { leftAt: number; foundAt: number }): boolean {
  return Date.now() - leftAt < LEFT_FOR_MS && Date.now() - foundAt < FOUND_FOR_MS
}

function isSame(a: Search, b: Search): boolean {
  return a.words === b.words && a.modality === b.modality && a.sort === b.sort && a.all === b.all
}

async function findFirst(search: Search) {
  const mine = ++newest
  show({ state: 'loading' })
  const answer = await find(search, null)
  if (mine !== newest) return
  if (!answer.ok) return show({ state: 'failed', reason: answer.error })
  const { nodes, pageInfo } = answer.data
  show({ state: 'found', search, nodes, pageInfo, loadingMore: false, place: 0, foundAt: Date.now() })
  const { words: q, modality } = search
  if (q || modality) rememberSearch({ q, modality, count: pageInfo.hasNextPage ? null : nodes.length })
}

export function canLoadMore({ nodes, pageInfo }: Found): boolean {
  return pageInfo.hasNextPage && Boolean(pageInfo.endCursor) && nodes.length < MAX_RESULTS
}

export async function loadMore() {
  const { results } = useResults.getState()
  if (results.state !== 'found' || results.loadingMore || !canLoadMore(results)) return
  const mine = newest
  show({ ...results, loadingMore: true })
  const answer = await find(results.search, results.pageInfo.endCursor)
  if (mine !== newest) return
  if (!answer.ok) {
    show(results)
    return tellFailure('explorar.erro.mais_resultados', answer.error)
  }
  // Datasets published meanwhile push known ones on to the next page.
  const known = new Set(results.nodes.map(({ id }) => id))
  const nodes = [...results.nodes, ...answer.data.nodes.filter(({ id }) => !known.has(id))]
  show({ ...results, nodes: nodes.slice(0, MAX_RESULTS), pageInfo: answer.data.pageInfo })
}

function find({ words, modality, sort }: Search, after: string | null) {
  return api.neuro.search({
    ...(words && { q: words }),
    ...(modality && { modality }),
    sort,
    first: PAGE_SIZE,
    ...(after && { after }),
  })
}

function show(results: Results) {
  useResults.setState({ results })
}
