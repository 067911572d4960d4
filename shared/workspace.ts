import type { ImageKind } from './files'

/** Longer names are cut. */
export const MAX_PROJECT_NAME = 160

export interface Project {
  id: string
  name: string
  rootPath: string
  description?: string
  datasetId: string | null
  createdAt: string
  updatedAt: string
  isBids: boolean
}

export interface ProjectCreateRequest {
  name: string
  rootPath: string
  description?: string
  datasetId?: string
}

export interface BidsEntities {
  sub?: string
  ses?: string
  task?: string
  acq?: string
  /** The contrast agent. */
  ce?: string
  run?: string
  suffix?: string
  modality?: string
}

export interface FileEntry {
  path: string
  name: string
  /** Lower case, one part or two ("nii.gz"); "dir" for a folder. */
  ext: string
  size: number
  modifiedAt: string
  kind: ImageKind
  bids: BidsEntities | null
  needsConversion: boolean
}

export interface TableData {
  columns: string[]
  rows: (string | number | null)[][]
  totalRows: number
  /** Present and true when the file was longer than what is read. */
  truncated?: true
}

export interface BidsSession {
  id: string | null
  files: FileEntry[]
}

export interface BidsSubject {
  id: string
  sessions: BidsSession[]
}

export interface BidsDataset {
  rootPath: string
  name?: string
  bidsVersion?: string
  authors?: string[]
  subjects: BidsSubject[]
  participantsTsv: TableData | null
  modalities: string[]
  fileCount: number
  /** Present and true when files are missing: the scan stopped at its limits, or could not read some. */
  truncated?: true
  /** Present and true when it stopped at the most files. */
  cut?: true
}

export interface WrittenFile {
  path: string
  bytes: number
}
