import type { DecodedChunks } from './decoded-chunks'
import type { FieldSizes } from './fields'
import type { FileAccess } from './file-access'

/** An open file, as every part of the reader sees it. */
export interface H5Context extends FieldSizes {
  reader: FileAccess
  baseAddress: number
  rootAddress: number
  decoded: DecodedChunks
  /** What `oncePerFile` has read, by what read it. */
  known: Map<unknown, Map<unknown, Promise<unknown>>>
}

export function fileOffset(context: H5Context, address: number): number {
  return context.baseAddress + address
}

/**
 * Makes a function that reads each thing once while the file is open. Who asks meanwhile waits for the same reading;
 * what failed is read again the next time.
 */
export function oncePerFile<Key, Value>(
  read: (context: H5Context, key: Key) => Promise<Value>,
): (context: H5Context, key: Key) => Promise<Value> {
  return (context, key) => {
    context.reader.checkOpen()
    let known = context.known.get(read) as Map<Key, Promise<Value>> | undefined
    if (!known) {
      known = new Map()
      context.known.set(read, known)
    }
    const earlier = known.get(key)
    if (earlier) return earlier
    const value = read(context, key)
    known.set(key, value)
    value.catch(() => known.delete(key))
    return value
  }
}
