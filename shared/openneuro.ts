export interface DatasetSearchParams {
  q?: string
  modality?: string
  sort?: 'newest' | 'oldest' | 'activity' | 'relevance'
  first?: number
  after?: string
}

export interface SnapshotFile {
  id: string
  filename: string
  size: number | null
  urls: string[]
  directory: boolean
}

export interface RepositoryStats {
  datasets: number | null
  participants: number | null
}

export interface DownloadFileRequest {
  datasetId: string
  datasetName?: string
  file: SnapshotFile
  destDir?: string
}

export interface DownloadDatasetRequest {
  datasetId: string
  tag: string
  destDir?: string
  maxFiles?: number
}

export interface DownloadTask {
  id: string
  datasetId: string
  datasetName?: string
  filename: string
  destPath: string
  state: 'queued' | 'downloading' | 'done' | 'error' | 'canceled'
  receivedBytes: number
  /** null while it is unknown. */
  totalBytes: number | null
  startedAt: string
  finishedAt?: string
  error?: string
}
