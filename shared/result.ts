/**
 * The envelope of every operation that can fail: data, or a sentence in the user's language. `note` says what people
 * should know though it worked.
 */
export type IpcResult<T = null> = { ok: true; data: T; note?: string } | IpcFailure

export type IpcFailure = { ok: false; error: string; code?: string }

export function success<T>(data: T): { ok: true; data: T } {
  return { ok: true, data }
}

export function failure(code: string, error: string): IpcFailure {
  return { ok: false, error, code }
}

/** What anything that was thrown says of itself. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error ?? '')
}
