import type { PublicDatasetNode } from '../../shared/openneuro'

export function datasetTitle({ id, latestSnapshot: { description } }: PublicDatasetNode): string {
  return description.Name?.trim() || id
}

/** Bytes of the newest version; null when nobody has counted them. */
export function datasetSize({ latestSnapshot: { size, summary } }: PublicDatasetNode): number | null {
  return size ?? summary?.size ?? null
}
