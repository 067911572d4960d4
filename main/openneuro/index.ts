import type {
  DatasetSearchPage,
  DatasetSearchParams,
  DownloadDatasetRequest,
  DownloadFileRequest,
  DownloadTask,
  PublicDatasetNode,
  RepositoryStats,
  SnapshotFile,
} from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { indisponivel } from '../app'

export async function search(_parameters: DatasetSearchParams): Promise<IpcResult<DatasetSearchPage>> {
  return indisponivel()
}

export async function getDataset(_id: string): Promise<IpcResult<PublicDatasetNode>> {
  return indisponivel()
}

export async function getSnapshotFiles(
  _id: string,
  _tag: string,
  _tree: string | null,
): Promise<IpcResult<SnapshotFile[]>> {
  return indisponivel()
}

export async function getStats(): Promise<RepositoryStats> {
  return { datasets: null, participants: null }
}

export async function downloadFile(_request: DownloadFileRequest): Promise<IpcResult<DownloadTask>> {
  return indisponivel()
}

export async function downloadDataset(_request: DownloadDatasetRequest): Promise<IpcResult<DownloadTask[]>> {
  return indisponivel()
}

export function listDownloads(): DownloadTask[] {
  return []
}

export function cancelDownload(_id: string): void {}

export function clearDownloads(): void {}
