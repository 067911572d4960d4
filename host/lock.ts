import { createHash, randomBytes } from 'node:crypto'
import { linkSync, openSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join } from 'node:path'

/**
 * Makes this process the only one of its profile until it ends. Answers false to a second one, and tells the first.
 *
 * The lock is a socket in the profile, out of reach of the computer's other users. A killed process leaves its socket
 * behind, and whoever removed it by its name could hit the one of a start that was faster. So each lock has a number:
 * the highest counts, and nobody removes it.
 */
export async function takeLock(userData: string, onSecond: () => void): Promise<boolean> {
  if (process.platform === 'win32') return takePipe(userData, onSecond)
  const folder = shortPath(userData)
  for (;;) {
    const last = highestLock(userData)
    if (last > 0 && (await answers(join(folder, `lock-${last}`)))) return false
    // It gets its number only once it answers.
    const unnumbered = `lock-start-${randomBytes(8).toString('hex')}`
    const server = await listen(join(folder, unnumbered), onSecond)
    const name = `lock-${last + 1}`
    const isNew = link(join(userData, unnumbered), join(userData, name))
    if (isNew && highestLock(userData) === last + 1) {
      removeLocks(userData, (other) => other !== name)
      return true
    }
    removeLocks(userData, (other) => other === unnumbered || (isNew && other === name))
    server?.close()
  }
}

/** Socket paths beyond about 100 bytes are cut. */
function shortPath(folder: string): string {
  return process.platform === 'linux' ? `/proc/self/fd/${openSync(folder, 'r')}` : folder
}

function highestLock(userData: string): number {
  return Math.max(0, ...readdirSync(userData).map((name) => Number(/^lock-(\d+)$/.exec(name)?.[1] ?? 0)))
}

function removeLocks(userData: string, which: (name: string) => boolean): void {
  const locks = readdirSync(userData).filter((name) => /^lock-(\d+|start-\w+)$/.test(name))
  for (const name of locks.filter(which)) rmSync(join(userData, name), { force: true })
}

/** Answers false when the new name is taken, or the old one was cleared away by a faster start. */
function link(from: string, to: string): boolean {
  try {
    linkSync(from, to)
    return true
  } catch (error) {
    if (['EEXIST', 'ENOENT'].includes((error as NodeJS.ErrnoException).code ?? '')) return false
    throw error
  }
}

/** Pipes have no files: a killed process leaves nothing. */
async function takePipe(userData: string, onSecond: () => void): Promise<boolean> {
  const name = createHash('sha256').update(userData).digest('hex').slice(0, 24)
  const address = `\\\\.\\pipe\\lumacrest-${name}`
  for (;;) {
    if (await listen(address, onSecond)) return true
    if (await answers(address)) return false
  }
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

function answers(address: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const socket = connect(address)
    socket.on('connect', () => resolve(true))
    socket.on('error', (error: NodeJS.ErrnoException) =>
      ['ECONNREFUSED', 'ENOENT'].includes(error.code ?? '') ? resolve(false) : reject(error),
    )
    socket.resume()
  })
}
