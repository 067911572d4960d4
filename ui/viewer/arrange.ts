// Which documents have a panel, and which stand side by side. All by their paths.

export type Halves = readonly [left: string, right: string]

export interface Arrangement {
  /** In the split view always one of the halves: the one in use. */
  active: string | null
  /** Null while only the active document is shown. */
  halves: Halves | null
  /** The documents that have been shown, the last one first. */
  usage: string[]
}

/** Panels kept alive at once. */
export const MAX_MOUNTED_DOCS = 10

/** What becomes of an arrangement when documents were opened, chosen or closed. */
export function arrange(open: string[], before: Arrangement): Arrangement {
  const halves = before.halves && open.length > 1 ? refill(before.halves, open) : null
  let active = before.active !== null && open.includes(before.active) ? before.active : open.at(-1)!
  if (open.length === 0) return { active: null, halves, usage: [] }
  if (!halves) return { active, halves, usage: used([active], before.usage, open) }
  if (halves.includes(active)) return { active, halves, usage: used([active, ...halves], before.usage, open) }

  // Closed: what took its place is in use. Opened or chosen: it takes the place of the one that was in use.
  const refilled = halves.find((path) => !before.halves!.includes(path))
  const inUse = before.usage.find((path) => halves.includes(path))
  const [left, right] = halves
  const shown: Halves = refilled ? halves : inUse === right ? [left, active] : [active, right]
  if (refilled) active = refilled
  return { active, halves: shown, usage: used([active, ...shown], before.usage, open) }
}

/** Puts the active document beside the one used before it. */
export function split(open: string[], { active, usage }: Arrangement): Halves | null {
  const left = active ?? open[0]
  const right = [...usage, ...open].find((path) => path !== left)
  return left && right ? [left, right] : null
}

/** Puts a document into the half with this number; the two change places when it stands in the other. */
export function putInHalf([left, right]: Halves, half: 0 | 1, path: string): Halves {
  if (half === 0) return [path, path === right ? left : right]
  return [path === left ? right : left, path]
}

/** The documents whose panel is alive: the last ones used, and all that would lose something with it. */
export function mountedDocuments(usage: string[], kept: string[]): string[] {
  return usage.filter((path, age) => age < MAX_MOUNTED_DOCS || kept.includes(path))
}

function refill([left, right]: Halves, open: string[]): Halves {
  const other = (path: string) => open.find((candidate) => candidate !== path)!
  const nextLeft = open.includes(left) ? left : other(right)
  return [nextLeft, open.includes(right) && right !== nextLeft ? right : other(nextLeft)]
}

function used(now: string[], before: string[], open: string[]): string[] {
  return [...new Set([...now, ...before])].filter((path) => open.includes(path))
}
