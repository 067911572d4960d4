import { messageOf } from '../../shared/result'
import { standInFor } from './environment'
import { codeOf } from './refusal'

type Send = (address: string, init?: RequestInit) => Promise<Response>

let send: Send = (address, init) => fetch(standInFor(address), init)

/** Every call that the back end makes over the network. */
export function sendRequest(address: string, init?: RequestInit): Promise<Response> {
  return send(address, init)
}

/** For tests, which put a local server in the place of an outside one. */
export function useSender(next: Send): void {
  send = next
}

/** What went wrong on the way: the platform itself says only "fetch failed". */
export function reasonOfNetwork(error: unknown): string {
  const cause = error instanceof Error ? error.cause : undefined
  return cause instanceof Error ? cause.message || codeOf(cause) || cause.name : messageOf(error)
}
