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

/** One of the host's folders; null when it can't tell. */
export function hostFolder(kind: Parameters<Host['folder']>[0]): string | null {
  const host = currentHost()
  try {
    return host.folder(kind)
  } catch {
    return null
  }
}

export function hasHost(): boolean {
  return host !== null
}

/**
 * A value made at its first use and kept as long as the host is. Module state that depends on the
 * user's folders lives in one of these, so that a test begins afresh with each host it brings.
 */
export function perHost<T>(create: () => T): () => T {
  let owner: Host | null = null
  let value: T
  return () => {
    const now = currentHost()
    if (now !== owner) {
      value = create()
      owner = now
    }
    return value
  }
}
