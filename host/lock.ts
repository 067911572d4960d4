import { createHash, randomBytes } from 'node:crypto'
import { linkSync, lstatSync, mkdirSync, openSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * Makes this process the only one of its profile until it ends. Answers false to a second one, once the first has shown
 * itself; if that ends without doing so, the second takes its place.
 *
 * The lock is a socket in the profile, out of reach of the computer's other users. A killed process leaves its socket
 * behind, and whoever removed it by its name could hit the one of a start that was faster. So each lock has a number:
 * the highest counts, and nobody removes it.
 */
export async function takeLock(userData: string, onSecond: () => unknown): Promise<boolean> {
  if (process.platform === 'win32') return takePipe(userData, onSecond)
  try {
    return await takeSocket(userData, onSecond)
  } catch (error) {
    if (!isUnsupported(error)) throw error
    return takeSocket(folderBeside(userData), onSecond)
  }
}

/** What the first process tells a second one. */
const SHOWN = 'shown'

/** Network shares and memory sticks may know no sockets, hard links or modes. */
export function isUnsupported(error: unknown): boolean {
  return ['ENOTSUP', 'EOPNOTSUPP', 'EPERM', 'ENOSYS'].includes((error as NodeJS.ErrnoException).code ?? '')
}

/** A folder of the user's own on this computer's disk, for a profile that can hold no lock. */
function folderBeside(userData: string): string {
  const user = process.getuid?.()
  const folder = join(process.env.XDG_RUNTIME_DIR || tmpdir(), `lumacrest-${user}-${shortHash(userData)}`)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const { uid, mode } = lstatSync(folder)
  if (uid !== user || (mode & 0o077) !== 0) throw new Error(`${folder} is open to other users`)
  return folder
}

async function takeSocket(parent: string, onSecond: () => unknown): Promise<boolean> {
  const folder = shortPath(parent)
  for (;;) {
    const last = highestLock(parent)
    if (last > 0 && (await answers(join(folder, `lock-${last}`)))) return false
    // It gets its number only once it answers.
    const unnumbered = `lock-start-${randomBytes(8).toString('hex')}`
    const server = await listen(join(folder, unnumbered), onSecond)
    const name = `lock-${last + 1}`
    let isNew = false
    try {
      isNew = link(join(parent, unnumbered), join(parent, name))
      if (isNew && highestLock(parent) === last + 1) {
        removeLocks(parent, (other) => other !== name)
        return true
      }
    } catch (error) {
      server?.close()
      throw error
    }
    removeLocks(parent, (other) => other === unnumbered || (isNew && other === name))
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
async function takePipe(userData: string, onSecond: () => unknown): Promise<boolean> {
  const address = `\\\\.\\pipe\\lumacrest-${shortHash(userData)}`
  for (;;) {
    if (await listen(address, onSecond)) return true
    if (await answers(address)) return false
  }
}

function shortHash(text: string): string {
  return createHash('sha256').update(text).digest('hex').slice(0, 24)
}

/** null when the address is taken. */
function listen(address: string, onSecond: () => unknown): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer(async (socket) => {
      socket.on('error', () => {})
      await onSecond()
      socket.end(SHOWN)
    })
    server.on('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(null) : reject(error),
    )
    server.listen(address, () => resolve(server.unref()))
  })
}

/** False when nobody is there, or only somebody who ends. */
function answers(address: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const socket = connect(address)
    socket.on('data', () => resolve(true))
    socket.on('close', () => resolve(false))
    socket.on('error', (error: NodeJS.ErrnoException) => {
      if (!['ECONNREFUSED', 'ECONNRESET', 'ENOENT', 'EPIPE'].includes(error.code ?? '')) reject(error)
    })
  })
}
