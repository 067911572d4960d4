/** A separator, after any blanks. Of two that begin at one place the longer one counts. */
const SEPARATOR = /\s*(->|=>|=|:)/

/** Reads pairs like "M -> 0", one a line. What is no pair is left out; a later pair for the same value counts. */
export function interpretarMapa(text: string): Record<string, string> {
  const pairs = text.split('\n').flatMap((line): [string, string][] => {
    const pair = line.trim()
    const separator = SEPARATOR.exec(pair)
    if (!separator?.index) return []
    return [[pair.slice(0, separator.index), pair.slice(separator.index + separator[0].length).trim()]]
  })
  return Object.fromEntries(pairs)
}
