import type { DownloadDatasetRequest, DownloadFileRequest, DownloadTask } from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { indisponivel } from '../app'

export { getDataset, getSnapshotFiles, search } from './search'
export { getStats } from './statistics'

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
