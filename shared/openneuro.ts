export interface DatasetSearchParams {
  q?: string
  modality?: string
  sort?: 'newest' | 'oldest' | 'activity' | 'relevance'
  first?: number
  after?: string
}

export interface DatasetSearchPage {
  /** In the repository's order. */
  nodes: PublicDatasetNode[]
  pageInfo: { hasNextPage: boolean; endCursor: string | null }
}

export interface PublicDatasetNode {
  /** Like "ds004215". */
  id: string
  created: string | null
  publishDate: string | null
  analytics: { downloads: number | null; views: number | null } | null
  public?: boolean
  latestSnapshot: DatasetSnapshot
}

/** One published version of a dataset. */
export interface DatasetSnapshot {
  id?: string
  tag: string
  created: string | null
  size: number | null
  readme: string | null
  description: DatasetDescription
  summary: DatasetSummary | null
  /** The entries of the version's root. Search results have none. */
  files?: SnapshotFile[]
}

/** What the dataset's `dataset_description.json` says. */
export interface DatasetDescription {
  Name: string | null
  Authors: string[] | null
  DatasetDOI: string | null
  License: string | null
  Acknowledgements: string | null
  Funding: string[] | null
  ReferencesAndLinks: string[] | null
}

export interface DatasetSummary {
  modalities: string[]
  subjects: string[]
  sessions: string[]
  tasks: string[]
  totalFiles: number | null
  size: number | null
}

/** A file or folder of a version. */
export interface SnapshotFile {
  /** Of a folder: what lists its entries. */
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
  /** The version that lists the file. If its folder is here and lacks the file, that is where the file goes. */
  tag?: string
  destDir?: string
}

/** A file of a version, by its path from the version's root. */
export interface DownloadedFileRequest {
  datasetId: string
  tag: string
  filename: string
  /** Where the version has it: what came from there holds the same, whichever version it was brought for. */
  urls?: string[]
}

/** A copy of a published file on this computer. */
export interface DownloadedFile {
  path: string
  /** What a person has made of another version's file; empty when it isn't known which. */
  otherVersion?: string
}

export interface DownloadDatasetRequest {
  datasetId: string
  tag: string
  destDir?: string
  maxFiles?: number
}

/** Which downloads: all of a whole version. */
/** What a whole version is cut at when its request names no limit. */
export const WHOLE_VERSION_FILES = 500

export interface WholeVersionId {
  datasetId: string
  tag: string
}

export interface DownloadTask {
  id: string
  datasetId: string
  datasetName?: string
  /** The whole version that the file comes with, if it does. */
  wholeVersion?: string
  /** The version of which a file was brought alone. */
  tag?: string
  /** The path inside the dataset, with "/" between its parts. */
  filename: string
  url: string
  destPath: string
  state: 'queued' | 'downloading' | 'done' | 'error' | 'canceled'
  receivedBytes: number
  /** null while it is unknown. */
  totalBytes: number | null
  startedAt: string
  finishedAt?: string
  error?: string
  /** The application was closed before the end. */
  interrupted?: true
  /** Of what a file that came alone held. */
  sha256?: string
  /** Another download has put something else into its place: the version that it came from, if that is known. */
  replacedBy?: string
  /** Where the file is now that a person had made of an earlier download. */
  keptPath?: string
}
