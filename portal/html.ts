/** Text that may stand in a page as it is. */
export class Html {
  constructor(readonly source: string) {}
}

type Value = string | number | Html | Html[] | false | null | undefined

/** A piece of a page: every value that isn't itself one is escaped. */
export function html(parts: TemplateStringsArray, ...values: Value[]): Html {
  return new Html(parts.map((part, i) => part + (i < values.length ? show(values[i]) : '')).join(''))
}

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

function show(value: Value): string {
  if (value === null || value === undefined || value === false) return ''
  if (value instanceof Html) return value.source
  if (Array.isArray(value)) return value.map((one) => one.source).join('')
  return String(value).replace(/[&<>"']/g, (sign) => SIGNS[sign]!)
}
