import type { IpcResult } from '../../shared/result'
import type { RSessionEvalResult, RSessionLoadRequest, RSessionState } from '../../shared/session'
import { indisponivel } from '../app'

export function getSessionState(): RSessionState {
  return { status: 'parada', id: null, startedAt: null, objects: [], memoryBytes: null, rVersion: null }
}

export async function startSession(): Promise<IpcResult<RSessionState>> {
  return indisponivel()
}

export async function evalInSession(_code: string): Promise<IpcResult<RSessionEvalResult>> {
  return indisponivel()
}

export async function interruptSession(): Promise<void> {}

/** Resolves when the session has stopped; never rejects. */
export async function stopSession(): Promise<void> {}

export async function loadImageIntoSession(
  _request: RSessionLoadRequest,
): Promise<IpcResult<RSessionEvalResult>> {
  return indisponivel()
}
