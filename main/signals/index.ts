import type { IpcResult } from '../../shared/result'
import type { SignalRecording, SignalWindow, SignalWindowRequest } from '../../shared/signals'
import { indisponivel } from '../app'

export async function openRecording(_path: string): Promise<IpcResult<SignalRecording>> {
  return indisponivel()
}

export async function readRecordingWindow(_request: SignalWindowRequest): Promise<IpcResult<SignalWindow>> {
  return indisponivel()
}
