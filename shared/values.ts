/** What values from outside hold: those of files, requests and answers. */

/** What JSON calls an object: neither null nor a list. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The text in it, without blanks around it; anything else is an empty one. */
export function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

/** The same for a path, an id or a name that others look up: none of them can hold a NUL. */
export function textoDe(valor: unknown): string {
  const texto = trimmed(valor)
  return texto.includes('\0') ? '' : texto
}

/** No text becomes a number here: an empty one would pass for a measured 0. */
export function numeroOuNulo(valor: unknown): number | null {
  return typeof valor === 'number' && Number.isFinite(valor) ? valor : null
}

/** The number that a text writes out, with a point; null for all else, such as an empty text or "0x10". */
export function numberIn(text: string): number | null {
  const value = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(text) ? Number(text) : Number.NaN
  return Number.isFinite(value) ? value : null
}

/** What people and programs write for yes and no, in Portuguese, English and R. */
export function parseBoolean(text: string): boolean | undefined {
  const word = text.trim().normalize().toLowerCase()
  if (['true', '1', 'sim', 's', 'verdadeiro', 'yes', 'y', 't'].includes(word)) return true
  if (['false', '0', 'nao', 'não', 'n', 'falso', 'no', 'f'].includes(word)) return false
  return undefined
}

export function lista(valor: unknown): unknown[] {
  return Array.isArray(valor) ? valor : []
}
