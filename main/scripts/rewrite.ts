import { canonicalKey, DIRECTIVE_RE, type HeaderKey } from './header'

/** One line of at most 300 characters, as a rewritten directive holds it. */
export function sanitizeHeaderValue(text: string): string {
  return text
    .replace(/[\r\n]+/g, ' ')
    .replace(/\s{2,}/g, ' ')
    .trim()
    .slice(0, 300)
}

/**
 * Rewrites the first line of each directive given; those that the header lacks are added behind its
 * last directive, or at the top of the file. Everything else stays as it was.
 */
export function applyHeaderFields(code: string, updates: Partial<Record<HeaderKey, string>>): string {
  const pending = new Map(Object.entries(updates).filter(([, value]) => typeof value === 'string'))
  if (pending.size === 0) return code

  const lineEnd = code.includes('\r\n') ? '\r\n' : '\n'
  const lines = code.split(/\r?\n/)
  const found = lines.findIndex((line) => line.trim() && !line.trim().startsWith('#'))
  const blockEnd = found < 0 ? lines.length : found

  const block: string[] = []
  let dropping = false
  let lastDirective = -1
  for (const line of lines.slice(0, blockEnd)) {
    const directive = DIRECTIVE_RE.exec(line)
    const continuation = !directive && line.trim().startsWith("#'")
    if (continuation && dropping) continue
    dropping = false

    const key = directive ? canonicalKey(directive[1]!) : ''
    const value = pending.get(key)
    if (value === undefined) {
      block.push(line)
    } else {
      block.push(formatDirective(key, value))
      pending.delete(key)
      dropping = true
    }
    if (directive || continuation) lastDirective = block.length - 1
  }

  const added = [...pending].map(([key, value]) => formatDirective(key, value))
  if (added.length === 0) return [...block, ...lines.slice(blockEnd)].join(lineEnd)
  if (lastDirective >= 0) block.splice(lastDirective + 1, 0, ...added)
  else block.splice(lines[0]?.startsWith('#!') ? 1 : 0, 0, ...added, '')
  return [...block, ...lines.slice(blockEnd)].join(lineEnd)
}

function formatDirective(key: string, value: string): string {
  return `#' ${key}: ${sanitizeHeaderValue(value)}`
}
