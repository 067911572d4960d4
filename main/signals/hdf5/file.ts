/*
 * Opens an HDF5 file and answers an object that lists groups and finds datasets and attributes by
 * path. The context made here carries the reader, the decoded chunks and what is known of the
 * file, and is shared by all calls until `close` empties it. Each call resolves its path from the
 * root first; a path that leads nowhere gives an empty list or null, not an error.
 */
import { type IpcResult, messageOf } from '../../../shared/result'
import { envelope, Refusal } from '../../app'
import { readAttributes } from './attributes'
import type { H5Context } from './context'
import { createDataset } from './dataset'
import { describeDataset } from './dataset-info'
import { DecodedChunks } from './decoded-chunks'
import { FileAccess } from './file-access'
import { normalizePath, readGroupLinks, resolvePath } from './groups'
import { readObjectHeader } from './object-header'
import { readSuperblock } from './superblock'
import type { H5FileImpl } from './types'

/** Opens a file whose path has been checked. */
export function openHdf5(filePath: string): Promise<IpcResult<H5FileImpl>> {
  return envelope(
    async () => {
      const reader = await FileAccess.open(filePath)
      try {
        const superblock = await readSuperblock(reader)
        const context = { ...superblock, reader, decoded: new DecodedChunks(), known: new Map() }
        // The result is not used: a root that cannot be read must fail the opening, not the first
        // call after it.
        await readObjectHeader(context, context.rootAddress)
        return createFile(context)
      } catch (error) {
        await reader.close()
        throw error
      }
    },
    (error) => new Refusal('hdf5-open-failed', messageOf(error)),
  )
}

function createFile(context: H5Context): H5FileImpl {
  return {
    async list(path = '/') {
      const address = await resolvePath(context, path)
      return address === null ? [] : [...(await readGroupLinks(context, address)).keys()]
    },
    async dataset(path) {
      const address = await resolvePath(context, path)
      const info = address === null ? null : await describeDataset(context, address)
      // The path is put in one form for messages: "/ texts //./variable/" becomes
      // "/texts/variable".
      return info && createDataset(context, `/${normalizePath(path).join('/')}`, info)
    },
    async attribute(path, name) {
      const address = await resolvePath(context, path)
      return address === null ? null : ((await readAttributes(context, address)).get(name) ?? null)
    },
    async close() {
      // Started before the caches are cleared, since it marks the reader as closed at once.
      const closed = context.reader.close()
      context.known.clear()
      context.decoded.clear()
      await closed
    },
  }
}
