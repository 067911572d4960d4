import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type { Host } from './host'

const CIPHER = 'aes-256-gcm'
const NONCE_BYTES = 12
const TAG_BYTES = 16
/** Time to unlock the system's keyring when it asks for its password. */
const UNLOCKING_MS = 60_000

/** Protects texts with a key that the system keeps for the user; without one nothing is protected. */
export async function openSecrets(application: string): Promise<Host['secrets']> {
  const key = await Promise.race([
    fetchKey(application).catch(() => null),
    pause(UNLOCKING_MS, null, { ref: false }),
  ])
  return key ? secretsWith(key) : noSecrets
}

async function fetchKey(application: string): Promise<Buffer> {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // Left to itself, the library keeps secrets in memory only and reports success.
  const entry = new AsyncEntry(application, 'key', { linux: { store: 'secret-service' } })
  const known = await entry.getSecret()
  if (known) return Buffer.from(known)
  const key = randomBytes(32)
  await entry.setSecret(key)
  return key
}

function secretsWith(key: Buffer): Host['secrets'] {
  return {
    available: () => true,
    protect(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv(CIPHER, key, nonce)
      const hidden = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), hidden])
    },
    restore(bytes) {
      const all = Buffer.from(bytes)
      const decipher = createDecipheriv(CIPHER, key, all.subarray(0, NONCE_BYTES))
      decipher.setAuthTag(all.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
      return (
        decipher.update(all.subarray(NONCE_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8')
      )
    },
  }
}

function refuse(): never {
  throw new Error('The system keeps no secrets')
}

export const noSecrets: Host['secrets'] = { available: () => false, protect: refuse, restore: refuse }
