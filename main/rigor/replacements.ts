const START = 3

/** Puts other texts in the places of some that are known, of which there can be thousands. Of those that begin alike the longest counts. */
export function replacerOf(instead: ReadonlyMap<string, string>): (text: string) => string {
  if (instead.size === 0) return (text) => text
  const starts = new Set(Array.from(instead.keys(), (known) => known.slice(0, START)))
  const escaped = Array.from(starts, (start) => start.replace(/[^\p{L}\p{N}]/gu, '\\$&'))
  const places = new RegExp(`(?=${escaped.join('|')})`, 'g')
  const lengths = [...new Set(Array.from(instead.keys(), ({ length }) => length))].sort((a, b) => b - a)
  return (text) => {
    let replaced = ''
    let end = 0
    for (const { index } of text.matchAll(places)) {
      if (index < end) continue
      const length = lengths.find((length) => instead.has(text.slice(index, index + length)))
      if (!length) continue
      replaced += text.slice(end, index) + instead.get(text.slice(index, index + length))
      end = index + length
    }
    return replaced + text.slice(end)
  }
}
