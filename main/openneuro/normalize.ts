import type {
  DatasetDescription,
  DatasetSearchPage,
  DatasetSnapshot,
  DatasetSummary,
  PublicDatasetNode,
  SnapshotFile,
} from '../../shared/openneuro'
import { isRecord, lista, numeroOuNulo } from '../../shared/values'

/** From the repository's loosely typed answers to our records. What lacks its name is null. */

export function normalizeNode(raw: unknown): PublicDatasetNode | null {
  if (!isRecord(raw)) return null
  const id = textOrNull(raw.id)
  const latestSnapshot = normalizeSnapshot(raw.latestSnapshot)
  if (!id || !latestSnapshot) return null
  const { analytics } = raw
  return {
    id,
    created: textOrNull(raw.created),
    publishDate: textOrNull(raw.publishDate),
    analytics: isRecord(analytics)
      ? { downloads: numeroOuNulo(analytics.downloads), views: numeroOuNulo(analytics.views) }
      : null,
    ...(typeof raw.public === 'boolean' && { public: raw.public }),
    latestSnapshot,
  }
}

export function normalizeSnapshot(raw: unknown): DatasetSnapshot | null {
  if (!isRecord(raw)) return null
  const id = textOrNull(raw.id)
  const tag = textOrNull(raw.tag)
  if (!tag) return null
  return {
    ...(id && { id }),
    tag,
    created: textOrNull(raw.created),
    size: numeroOuNulo(raw.size),
    readme: textOrNull(raw.readme),
    description: normalizeDescription(raw.description),
    summary: normalizeSummary(raw.summary),
    ...(Array.isArray(raw.files) && { files: normalizeFiles(raw.files) }),
  }
}

export function normalizeDescription(raw: unknown): DatasetDescription {
  const description = isRecord(raw) ? raw : {}
  return {
    Name: textOrNull(description.Name),
    Authors: textsOrNull(description.Authors),
    DatasetDOI: textOrNull(description.DatasetDOI),
    License: textOrNull(description.License),
    Acknowledgements: textOrNull(description.Acknowledgements),
    Funding: textsOrNull(description.Funding),
    ReferencesAndLinks: textsOrNull(description.ReferencesAndLinks),
  }
}

export function normalizeSummary(raw: unknown): DatasetSummary | null {
  if (!isRecord(raw)) return null
  return {
    modalities: textsOrNull(raw.modalities) ?? [],
    subjects: textsOrNull(raw.subjects) ?? [],
    sessions: textsOrNull(raw.sessions) ?? [],
    tasks: textsOrNull(raw.tasks) ?? [],
    totalFiles: numeroOuNulo(raw.totalFiles),
    size: numeroOuNulo(raw.size),
  }
}

export function normalizeFiles(raw: unknown): SnapshotFile[] {
  return lista(raw)
    .map(normalizeFile)
    .filter((file) => file !== null)
}

export function normalizeFile(raw: unknown): SnapshotFile | null {
  if (!isRecord(raw)) return null
  const filename = textOrNull(raw.filename)?.trim()
  if (!filename) return null
  return {
    id: textOrNull(raw.id) ?? filename,
    filename,
    size: numeroOuNulo(raw.size),
    urls: textsOrNull(raw.urls) ?? [],
    directory: raw.directory === true,
  }
}

export function normalizePageInfo(raw: unknown): DatasetSearchPage['pageInfo'] {
  const { hasNextPage, endCursor } = isRecord(raw) ? raw : {}
  return { hasNextPage: hasNextPage === true, endCursor: textOrNull(endCursor) }
}

export function textOrNull(value: unknown): string | null {
  return typeof value === 'string' && value ? value : null
}

function textsOrNull(value: unknown): string[] | null {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : null
}
