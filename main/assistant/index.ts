import type {
  AssistantContext,
  AssistantReply,
  AssistantRequest,
  AssistantStatus,
} from '../../shared/assistant'
import type { IpcResult } from '../../shared/result'
import { indisponivel } from '../app'

export async function status(): Promise<IpcResult<AssistantStatus>> {
  return indisponivel()
}

export async function scanFolder(_folder: string): Promise<IpcResult<AssistantContext>> {
  return indisponivel()
}

export async function generate(_request: AssistantRequest): Promise<IpcResult<AssistantReply>> {
  return indisponivel()
}
