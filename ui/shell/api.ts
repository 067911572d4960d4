import type { Lumacrest } from '../../bridge/lumacrest'
import type { IpcResult } from '../../shared/result'

declare global {
  /** Put into the page by its host before any of the page's own code runs. */
  var lumacrest: Lumacrest | undefined
}

/** The interface's one handle on the back end: `api.jobs.run(…)`, `api.jobs.onEvent(…)`. */
export let api = globalThis.lumacrest as Lumacrest

/** Reaches another back end from now on; for tests and for the browser without a host. */
export function connectBridge(bridge: Lumacrest) {
  api = bridge
}

/** The data of a good answer; a refusal is thrown as an error with its sentence. */
export function unwrap<T>(result: IpcResult<T>): T {
  if (result.ok) return result.data
  throw new Error(result.error)
}

/** The readable text of whatever was thrown. */
export function errorMessage(thrown: unknown): string {
  if (thrown instanceof Error) return thrown.message || thrown.name
  return String(thrown)
}
