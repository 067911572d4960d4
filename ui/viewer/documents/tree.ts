import type { Json } from './text'

const MAX_TREE_CHILDREN = 200
const MAX_TREE_STRING = 180

/** One line of a tree. Lines that hold others are followed by them while they are open. */
export interface TreeRow {
  label: string
  depth: number
  /** Undefined for the line that only says how many more there are. */
  value: Json | undefined
  open: boolean
  /** How many children of the line above are not shown. */
  hidden?: number
}

/** A value and what it holds, open down to a depth. */
export function treeRows(label: string, value: Json, openDepth: number, depth = 0): TreeRow[] {
  const rows: TreeRow[] = []
  append(rows, label, value, openDepth, depth)
  return rows
}

function append(rows: TreeRow[], label: string, value: Json, openDepth: number, depth: number) {
  const open = value !== null && typeof value === 'object' && depth < openDepth
  rows.push({ label, depth, value, open })
  if (!open) return
  const children = Object.entries(value)
  for (const [name, child] of children.slice(0, MAX_TREE_CHILDREN)) {
    append(rows, name, child, openDepth, depth + 1)
  }
  const hidden = children.length - MAX_TREE_CHILDREN
  if (hidden > 0) rows.push({ label: '', depth: depth + 1, value: undefined, open: false, hidden })
}

/** Opens or closes a line. What was opened below it is forgotten. */
export function toggleRow(rows: TreeRow[], index: number, openDepth: number): TreeRow[] {
  const { label, depth, value, open } = rows[index]!
  const next = rows.findIndex((row, i) => i > index && row.depth <= depth)
  const below = (next < 0 ? rows.length : next) - index
  const replaced = open
    ? [{ ...rows[index]!, open: false }]
    : treeRows(label, value!, Math.max(openDepth, depth + 1), depth)
  return [...rows.slice(0, index), ...replaced, ...rows.slice(index + below)]
}

/** How a value that holds no others is written. */
export function describeValue(value: null | boolean | number | string): {
  text: string
  style: 'null' | 'string' | 'number' | 'boolean'
  title?: string
} {
  if (value === null) return { text: 'null', style: 'null' }
  if (typeof value !== 'string')
    return { text: String(value), style: typeof value === 'number' ? 'number' : 'boolean' }
  const cut = value.length > MAX_TREE_STRING
  return { text: `"${cut ? `${value.slice(0, MAX_TREE_STRING)}…` : value}"`, style: 'string', title: value }
}
