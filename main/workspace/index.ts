import type { IpcResult } from '../../shared/result'
import type {
  BidsDataset,
  FileEntry,
  Project,
  ProjectCreateRequest,
  TableData,
  WrittenFile,
} from '../../shared/workspace'
import { indisponivel } from '../app'

export function listProjects(): Project[] {
  return []
}

export async function createProject(_request: ProjectCreateRequest): Promise<IpcResult<Project>> {
  return indisponivel()
}

export async function importProject(): Promise<IpcResult<Project | null>> {
  return indisponivel()
}

export async function removeProject(_id: string): Promise<void> {}

export async function listFiles(_projectId: string, _subPath?: string): Promise<IpcResult<FileEntry[]>> {
  return indisponivel()
}

export async function scanBids(_rootPath: string): Promise<IpcResult<BidsDataset>> {
  return indisponivel()
}

export async function readTable(_path: string, _maxRows?: number): Promise<IpcResult<TableData>> {
  return indisponivel()
}

export async function readText(_path: string, _maxBytes?: number): Promise<IpcResult<string>> {
  return indisponivel()
}

export async function statFile(_path: string): Promise<IpcResult<FileEntry>> {
  return indisponivel()
}

/** Checks path and content itself: both come from the page as they are. */
export async function gravarArquivo(_path: unknown, _content: unknown): Promise<IpcResult<WrittenFile>> {
  return indisponivel()
}
