import type { Host } from '../../host/host'

let host: Host | null = null

/** Called once, first of all, by the start of the back end and by tests. */
export function useHost(next: Host): void {
  host = next
}

export function currentHost(): Host {
  if (!host) throw new Error('The back end has no host yet')
  return host
}
