const ISO = /^(\d{4}-\d\d-\d\d)(T\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)?)?$/

/**
 * The instant that an ISO 8601 text names: a date alone means midnight UTC, a time without an offset is local. Other
 * forms, such as 03/04/2026, mean different days in different countries.
 */
export function dataValida(valor: unknown): string | null {
  const text = typeof valor === 'string' ? valor.trim() : ''
  const day = ISO.exec(text)?.[1]
  // JavaScript takes 30 February for 2 March.
  if (!day || Number.isNaN(Date.parse(text)) || new Date(day).toISOString().slice(0, 10) !== day) return null
  return new Date(text).toISOString()
}
