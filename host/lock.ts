import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'

/**
 * Makes this process the only one of its profile, or tells the one that is. Answers null to a second one.
 */
export async function takeLock(userData: string, onSecond: () => void): Promise<{ release(): void } | null> {
  const address = lockAddress(userData)
  for (;;) {
    const server = await listen(address, onSecond)
    if (server) return { release: () => server.close() }
    if (await tell(address)) return null
    // On macOS the socket of a killed process stays behind as a file that nobody answers.
    if (address.startsWith('/')) rmSync(address, { force: true })
  }
}

/** Longer socket names than about 100 characters are cut silently, so the folder goes in as a hash. */
function lockAddress(userData: string): string {
  const name = `lumacrest-${createHash('sha256').update(userData).digest('hex').slice(0, 24)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  return process.platform === 'linux' ? `\0${name}` : `/tmp/${name}`
}

/** null when the address is taken. */
function listen(address: string, onSecond: () => void): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      socket.on('error', () => {})
      socket.end()
      onSecond()
    })
    server.on('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(null) : reject(error),
    )
    server.listen(address, () => resolve(server.unref()))
  })
}

function tell(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.on('connect', () => resolve(true))
    socket.on('error', () => resolve(false))
    socket.resume()
  })
}
