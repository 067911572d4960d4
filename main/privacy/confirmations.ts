import { createHash } from 'node:crypto'

/** What a person agreed to send, by the digest of exactly that, until when in milliseconds since 1970. */
export const confirmacoes = new Map<string, number>()

export function digestoDoEnvio(value: unknown): string {
  return createHash('sha256').update(textOf(value)).digest('hex').slice(0, 16)
}

function textOf(value: unknown): string {
  try {
    return JSON.stringify(value) ?? ''
  } catch {
    return String(value)
  }
}

/** Whether the person's consent holds; it serves once. */
export function consumirConfirmacao(digest: string): boolean {
  const key = digest.trim().toLowerCase()
  const validUntil = confirmacoes.get(key)
  confirmacoes.delete(key)
  return validUntil !== undefined && validUntil >= Date.now()
}
