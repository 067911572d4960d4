import { createHmac, timingSafeEqual } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { IncomingHttpHeaders } from 'node:http'
import { join } from 'node:path'

/** Carries what only the application of the portal's own profile can make of a request's body. */
const APPLICATION_HEADER = 'lumacrest-application'

/**
 * Headers that tell the small portal whose folder this is that its own application asks, and not somebody else on this
 * computer. None for any other portal.
 */
export function proofHeaders(folder: string, url: string, body: string): Record<string, string> {
  const secret = readSecret(folder)
  const isOwn = secret !== null && new URL(url).origin === lastAddress(folder)
  return isOwn ? { [APPLICATION_HEADER]: applicationProof(secret, body) } : {}
}

export function isFromApplication(headers: IncomingHttpHeaders, secret: string, body: string): boolean {
  const given = Buffer.from(String(headers[APPLICATION_HEADER]))
  const expected = Buffer.from(applicationProof(secret, body))
  return given.length === expected.length && timingSafeEqual(given, expected)
}

/** The portal signs any text for anybody who asks, but always with its port in front: never one that begins so. */
function applicationProof(secret: string, body: string): string {
  return createHmac('sha256', secret).update(`application ${body}`).digest('hex')
}

/** Where the portal of this folder was the last time; null before the first. */
export function lastAddress(folder: string): string | null {
  try {
    return addressOf(Number(readFileSync(join(folder, 'port'), 'utf8')))
  } catch {
    return null
  }
}

export function addressOf(port: number): string {
  return `http://127.0.0.1:${port}`
}

/** Only the folder's owner can read it. */
export function readSecret(folder: string): string | null {
  try {
    return /^[0-9a-f]{64}$/.exec(readFileSync(join(folder, 'secret'), 'utf8'))?.[0] ?? null
  } catch {
    return null
  }
}
