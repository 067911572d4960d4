/**
 * The one text of a value, whatever the order of its members: RFC 8785. What JSON doesn't know counts as null, and a
 * missing member as none.
 */
export function canonico(value: unknown): string {
  if (Array.isArray(value)) return `[${Array.from(value, canonico).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null'
  const members = Object.entries(value).filter(([, member]) => member !== undefined)
  // Not by language: the standard compares code units.
  members.sort(([a], [b]) => (a < b ? -1 : 1))
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${canonico(member)}`).join(',')}}`
}
