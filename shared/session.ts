/** The longest name of an object that a file becomes. */
export const MAX_OBJECT_NAME = 64

export interface RSessionObject {
  name: string
  className: string
  summary: string
  sizeBytes: number
}

export interface RSessionState {
  status: 'parada' | 'iniciando' | 'pronta' | 'ocupada' | 'erro'
  id: string | null
  startedAt: string | null
  objects: RSessionObject[]
  memoryBytes: number | null
  rVersion: string | null
  /** Why the session is stopped or failed. */
  error?: string
}

export type RSessionEvent =
  | { type: 'status'; state: RSessionState }
  | { type: 'stdout' | 'stderr'; text: string }
  | { type: 'plot'; requestId: string; path: string }
  | {
      type: 'result'
      requestId: string
      ok: boolean
      value?: string
      error?: string
      durationMs: number
    }

/** The answer to code and to a loaded file; an error in R is an answer too. */
export interface RSessionEvalResult {
  requestId: string
  ok: boolean
  output: string
  error?: string
  plots: string[]
  durationMs: number
}

export interface RSessionLoadRequest {
  path: string
  objectName: string
}
