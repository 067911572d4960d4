import type { RSessionEvent, RSessionState } from '../../shared/session'
import { emit, perHost } from '../app'

/** What everybody may know of the session. */

const NOTHING_RUNS = { id: null, startedAt: null, objects: [], memoryBytes: null }

const held = perHost((): { state: RSessionState } => ({
  state: { status: 'parada', rVersion: null, ...NOTHING_RUNS },
}))

export function getSessionState(): RSessionState {
  return structuredClone(held().state)
}

export function changeState(change: Partial<RSessionState>): void {
  const { error, ...state } = { ...held().state, ...change }
  held().state = error ? { ...state, error } : state
  tell({ type: 'status', state: getSessionState() })
}

/** There is no process any more, or not yet; `error` says why. The last version of R stays known. */
export function changeToNoProcess(status: 'parada' | 'erro', error?: string): void {
  changeState({ status, error, ...NOTHING_RUNS })
}

export function tell(event: RSessionEvent): void {
  emit('rSession', event)
}

/** A note of ours among what R prints. */
export function note(text: string): void {
  tell({ type: 'stderr', text })
}
