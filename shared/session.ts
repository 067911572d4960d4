export interface RSessionState {
  status: 'parada' | 'iniciando' | 'pronta' | 'ocupada' | 'erro'
  id: string | null
  startedAt: string | null
  objects: unknown[]
  memoryBytes: number | null
  rVersion: string | null
  error?: string | null
}

export type RSessionEvent =
  | { type: 'status'; state: RSessionState }
  | { type: 'stdout' | 'stderr'; text: string }
  | { type: 'plot'; requestId: string; path: string }
  | {
      type: 'result'
      requestId: string
      ok: boolean
      value: string | null
      error: string | null
      durationMs: number
    }

export interface RSessionLoadRequest {
  path: string
  objectName: string
}
