type Send = (address: string, init?: RequestInit) => Promise<Response>

let send: Send = (address, init) => fetch(address, init)

/** Every call that the back end makes over the network. */
export function sendRequest(address: string, init?: RequestInit): Promise<Response> {
  return send(address, init)
}

/** For tests, which put a local server in the place of an outside one. */
export function useSender(next: Send): void {
  send = next
}
