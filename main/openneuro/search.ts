import { MODALITIES } from '../../shared/constants'
import type {
  DatasetSearchPage,
  DatasetSearchParams,
  PublicDatasetNode,
  SnapshotFile,
} from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { dataOf, envelope, perHost, Refusal, t } from '../app'
import { logSearch } from '../portal'
import { acceptedId, acceptedTag, isDatasetId } from './accepted'
import { ask, gql } from './client'
import { normalizeFiles, normalizeNode, normalizePageInfo } from './normalize'
import { DATASET_QUERY, FILES_QUERY, SEARCH_QUERY } from './queries'

const SEARCH_CACHE_MAX_ENTRIES = 80
const SEARCH_CACHE_TTL_MS = 5 * 60_000
const MAX_WORDS = 200
const DEFAULT_PAGE_SIZE = 12
const MAX_PAGE_SIZE = 100
const MAX_TREE_ID = 300

const KNOWN_MODALITIES: string[] = MODALITIES.map(({ value }) => value).filter(Boolean)
const CURSOR_RE = /^[\w+/=-]{1,1024}$/

/** By the search's parameters, the one that was used last at the end. */
const cache = perHost(() => new Map<string, { storedAt: number; page: DatasetSearchPage }>())

/** A page of public datasets. */
export function search(params: DatasetSearchParams): Promise<IpcResult<DatasetSearchPage>> {
  return envelope(async () => {
    const wanted = normalizeSearchParams(params)
    const key = JSON.stringify(wanted)
    const known = recall(key)
    if (known) return known

    const { keywords, modality, sort, first, after } = wanted
    const q = { sortBy: sort, ...(keywords && { keywords: [keywords] }), ...(modality && { modality }) }
    const { advancedSearch } = dataOf(await gql(SEARCH_QUERY, { q, first, after }))
    if (!isRecord(advancedSearch)) throw new Refusal('NO_RESULTS', t('erro.acervo.sem_resultados'))
    const edges = Array.isArray(advancedSearch.edges) ? advancedSearch.edges : []
    const page = {
      nodes: edges.map((edge) => normalizeNode(edge?.node)).filter((node) => node !== null),
      pageInfo: normalizePageInfo(advancedSearch.pageInfo),
    }
    remember(key, page)
    logSearch(params, page.nodes.length)
    return page
  })
}

function recall(key: string): DatasetSearchPage | null {
  const entry = cache().get(key)
  if (!entry) return null
  cache().delete(key)
  if (Date.now() - entry.storedAt >= SEARCH_CACHE_TTL_MS) return null
  cache().set(key, entry)
  return entry.page
}

function remember(key: string, page: DatasetSearchPage): void {
  const entries = cache()
  entries.delete(key)
  entries.set(key, { storedAt: Date.now(), page })
  if (entries.size > SEARCH_CACHE_MAX_ENTRIES) entries.delete(entries.keys().next().value!)
}

function normalizeSearchParams({
  q = '',
  modality = '',
  sort,
  first = DEFAULT_PAGE_SIZE,
  after,
}: DatasetSearchParams) {
  const keywords = q
    .replace(/[\s\u0000-\u001f\u007f]+/g, ' ')
    .trim()
    .slice(0, MAX_WORDS)
  const modalidade = modality.trim().toLowerCase()
  if (modalidade && !KNOWN_MODALITIES.includes(modalidade)) {
    throw new Refusal('INVALID_MODALITY', t('erro.acervo.modalidade_desconhecida', { modalidade }))
  }
  if (after && !CURSOR_RE.test(after)) throw new Refusal('INVALID_CURSOR', t('erro.acervo.cursor_invalido'))
  return {
    keywords,
    modality: modalidade,
    sort: sort ?? (keywords ? 'relevance' : 'newest'),
    first: Math.min(Math.max(Math.trunc(first), 1), MAX_PAGE_SIZE),
    after: after || null,
  }
}

/** One dataset with its latest version, and the files at that version's root. */
export function getDataset(id: string): Promise<IpcResult<PublicDatasetNode>> {
  return envelope(async () => {
    const dataset = acceptedId(id)
    const absent = () => new Refusal('NOT_FOUND', t('erro.acervo.dataset_nao_encontrado', { dataset }))
    const answer = await ask(DATASET_QUERY, { id: dataset }, absent)
    const node = normalizeNode(answer.dataset)
    if (node) return node
    throw isRecord(answer.dataset)
      ? new Refusal('NO_SNAPSHOT', t('erro.acervo.dataset_sem_versao', { dataset }))
      : absent()
  })
}

/** What one folder of a version holds; `tree` is the folder's id, null for the root. */
export function getSnapshotFiles(
  datasetId: string,
  tag: string,
  tree: string | null,
): Promise<IpcResult<SnapshotFile[]>> {
  return envelope(async () => {
    const dataset = datasetId.trim()
    if (!isDatasetId(dataset)) throw new Refusal('INVALID_ID', t('erro.acervo.dataset_invalido'))
    const versao = acceptedTag(tag)
    if (tree && (tree.length > MAX_TREE_ID || /[\s\u0000-\u001f\u007f]/.test(tree))) {
      throw new Refusal('INVALID_TREE', t('erro.acervo.diretorio_invalido'))
    }
    const absent = () => new Refusal('NOT_FOUND', t('erro.acervo.versao_nao_encontrada', { versao, dataset }))
    const variables = { datasetId: dataset, tag: versao, tree: tree || null }
    const { snapshot } = await ask(FILES_QUERY, variables, absent)
    if (!isRecord(snapshot)) throw absent()
    return normalizeFiles(snapshot.files)
  })
}
