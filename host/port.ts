import { randomInt } from 'node:crypto'
import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, writeSync } from 'node:fs'
import type { Server } from 'node:http'
import { join } from 'node:path'

/**
 * Listens on the profile's own port, so that the page keeps its origin and what it stored under it. Another
 * one serves for this start only when that is busy.
 */
export async function listenOnOwnPort(server: Server, userData: string): Promise<number> {
  const file = join(userData, 'port.json')
  const own = readPort(file)
  if (own && (await listen(server, own))) return own
  for (let tries = 0; tries < 100; tries++) {
    const port = randomInt(20_000, 30_000)
    if (!(await listen(server, port))) continue
    if (!own) writePort(file, port)
    return port
  }
  throw new Error('No free port between 20000 and 30000')
}

function listen(server: Server, port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const failed = () => resolve(false)
    server.once('error', failed)
    server.listen(port, '127.0.0.1', () => {
      server.off('error', failed)
      resolve(true)
    })
  })
}

/** False before the profile's first start. */
export function hasOwnPort(userData: string): boolean {
  return readPort(join(userData, 'port.json')) !== null
}

function readPort(file: string): number | null {
  try {
    const port = JSON.parse(readFileSync(file, 'utf8'))
    return Number.isInteger(port) && port >= 20_000 && port <= 30_000 ? port : null
  } catch {
    return null
  }
}

function writePort(file: string, port: number): void {
  mkdirSync(join(file, '..'), { recursive: true })
  const descriptor = openSync(`${file}.part`, 'w')
  writeSync(descriptor, `${port}\n`)
  fsyncSync(descriptor)
  closeSync(descriptor)
  renameSync(`${file}.part`, file)
}
