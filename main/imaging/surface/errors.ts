import type { IpcFailure } from '../../../shared/result'
import { failure } from '../../../shared/result'

/** Ends a reading with the answer that the caller gets. */
export class SurfaceError extends Error {
  constructor(readonly answer: IpcFailure) {
    super(answer.error)
  }
}

export function recusa(code: string, sentence: string): SurfaceError {
  return new SurfaceError(failure(code, sentence))
}

export function detalheDe(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
