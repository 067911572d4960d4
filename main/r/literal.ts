/** Deeper than this R's own parser gives up. */
const PROFUNDIDADE_MAXIMA = 24
const LARGEST_INTEGER = 2_147_483_647

const RESERVADAS_R = new Set(
  `if else repeat while function for next break in TRUE FALSE NULL Inf NaN
   NA NA_integer_ NA_real_ NA_complex_ NA_character_`.split(/\s+/),
)
const UNSAFE_NAMES = new Set(['__proto__', 'constructor', 'prototype'])

/** R code that evaluates to the value. What R has no form for becomes NULL. */
export function toRLiteral(value: unknown): string {
  return serializar(value, 0, new Set())
}

function serializar(value: unknown, level: number, path: Set<unknown>): string {
  if (level > PROFUNDIDADE_MAXIMA || value === null) return 'NULL'
  switch (typeof value) {
    case 'boolean':
      return value ? 'TRUE' : 'FALSE'
    case 'number':
      return numeroR(value)
    case 'bigint':
      return value >= -LARGEST_INTEGER && value <= LARGEST_INTEGER ? `${value}L` : String(value)
    case 'string':
      return textoR(value)
    case 'object':
      break
    default:
      return 'NULL'
  }
  if (path.has(value)) return 'NULL'
  path.add(value)
  const text = serializeObject(value, (member) => serializar(member, level + 1, path))
  path.delete(value)
  return text
}

function serializeObject(value: object, write: (member: unknown) => string): string {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? 'NULL' : textoR(value.toISOString())
  if (Array.isArray(value)) return vetorOuLista(value, write)
  if (value instanceof Set) return vetorOuLista([...value], write)
  if (ArrayBuffer.isView(value) && Symbol.iterator in value) {
    return vetorOuLista(Array.from(value as Float64Array), write)
  }
  const entries = value instanceof Map ? [...value] : Object.entries(value)
  return listaNomeada(entries, write)
}

function vetorOuLista(members: unknown[], write: (member: unknown) => string): string {
  const kind = typeof members[0]
  const atomic = ['string', 'number', 'boolean'].includes(kind) && members.every((m) => typeof m === kind)
  return `${atomic ? 'c' : 'list'}(${members.map(write).join(', ')})`
}

function listaNomeada(entries: [unknown, unknown][], write: (member: unknown) => string): string {
  const written = entries.flatMap(([key, member]) => {
    const name = String(key)
    // R has no name for these: it can't read a file in which one stands.
    if (!name || name.includes('\0') || UNSAFE_NAMES.has(name)) return []
    if (typeof member === 'function' || typeof member === 'symbol') return []
    return [`${nomeR(name)} = ${write(member)}`]
  })
  return `list(${written.join(', ')})`
}

function numeroR(value: number): string {
  if (Number.isNaN(value)) return 'NaN'
  if (!Number.isFinite(value)) return value > 0 ? 'Inf' : '-Inf'
  return Number.isInteger(value) && Math.abs(value) <= LARGEST_INTEGER ? `${value}L` : String(value)
}

const ESCAPES: Record<string, string> = { '\\': '\\\\', '"': '\\"', '\n': '\\n', '\r': '\\r', '\t': '\\t' }

function textoR(text: string): string {
  // R refuses \x beside \u in one text.
  const [open, close] = /[^\0-\x7f]/.test(text) ? ['\\u{', '}'] : ['\\x', '']
  const escaped = text.replace(/[\0-\x1f"\\\x7f]|[^\0-\x7f]/gu, (character) => {
    if (character === '\0') return ''
    const short = ESCAPES[character]
    if (short) return short
    const point = character.codePointAt(0)!
    // Half a surrogate pair is no character.
    const code = point >= 0xd800 && point <= 0xdfff ? 0xfffd : point
    const digits = code.toString(16)
    if (code < 0x80) return open + (close ? digits : digits.padStart(2, '0')) + close
    return code > 0xffff ? `\\U{${digits}}` : `\\u{${digits}}`
  })
  return `"${escaped}"`
}

function nomeR(name: string): string {
  if (/^(?:[A-Za-z]|\.(?!\d))[\w.]*$/.test(name) && !RESERVADAS_R.has(name)) return name
  const escaped = name.replace(/[\\`\n\r\t]/g, (character) => ESCAPES[character] ?? `\\${character}`)
  return `\`${escaped}\``
}
