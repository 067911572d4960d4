/*
 * Turns a path into the address of an object by walking from the root group, one name at a time.
 * The links of each group are gathered into one map from its symbol table, its header's link
 * messages and its dense storage. Soft links restart the walk with a rewritten path.
 */
import { type H5Context, oncePerFile } from './context'
import { type DenseUse, readDenseStorage } from './dense-storage'
import { Cursor } from './fields'
import { type H5Link, MAX_LINKS_PER_GROUP, parseLinkMessage } from './link'
import { MSG, messageBody, readMessage, readObjectHeader } from './object-header'
import { readSymbolTableLinks } from './symbol-table'

/**
 * Also ends soft links that form a circle: after eight, the next one gives null.
 */
const MAX_SOFT_LINK_DEPTH = 8

const DENSE: DenseUse = {
  message: 'Link Info',
  creationIndexBytes: 8,
  type: 5,
  name: 'o índice de nomes de ligações',
  // After the name's hash.
  heapIdOf: (record) => record.subarray(4),
}

/**
 * ".." is not resolved but stays a name like others.
 */
export function normalizePath(path: string): string[] {
  return path
    .split('/')
    .map((part) => part.trim())
    .filter((part) => part && part !== '.')
}

/** The address of what a path names, or null. `depth` counts the soft links on the way. */
export async function resolvePath(context: H5Context, path: string, depth = 0): Promise<number | null> {
  if (depth > MAX_SOFT_LINK_DEPTH) return null
  const parts = normalizePath(path)
  let address = context.rootAddress
  for (const [i, part] of parts.entries()) {
    const link = (await readGroupLinks(context, address)).get(part)
    if (!link || link.kind === 'externo') return null
    if (link.kind === 'soft') {
      // A relative target starts at the link's own group: if b in "a/b/c" points to "d", the new
      // path is "a/d/c"; for "/d" it is "/d/c".
      const folder = link.target.startsWith('/') ? [] : parts.slice(0, i)
      return resolvePath(context, [...folder, link.target, ...parts.slice(i + 1)].join('/'), depth + 1)
    }
    address = link.address
  }
  return address
}

/** The links of a group by name, in any of the three forms in which files keep them; none of other objects. */
export const readGroupLinks = oncePerFile(async (context, address: number): Promise<Map<string, H5Link>> => {
  const messages = await readObjectHeader(context, address)
  const table = await readMessage(context, messages, MSG.SYMBOL_TABLE)
  const cursor = table && new Cursor(table, context)
  const links = cursor
    ? await readSymbolTableLinks(context, cursor.offset(), cursor.offset())
    : new Map<string, H5Link>()
  const add = (body: Buffer) => {
    // The first link of a name wins, so the order of the sources below matters.
    const parsed = parseLinkMessage(context, body)
    if (parsed && !links.has(parsed.name)) links.set(parsed.name, parsed.link)
  }
  for (const message of messages) {
    if (message.type === MSG.LINK) add(await messageBody(context, message))
  }
  const info = await readMessage(context, messages, MSG.LINK_INFO)
  if (!info) return links
  for await (const read of readDenseStorage(context, info, DENSE)) {
    add(await read())
    if (links.size >= MAX_LINKS_PER_GROUP) break
  }
  return links
})
