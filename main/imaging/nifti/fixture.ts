import { writeFileSync } from 'node:fs'
import { join } from 'node:path'

export interface Fixture {
  /** The sizes of the axes. */
  shape?: number[]
  datatype?: number
  /** Writes further fields into the little-endian NIfTI-1 header. */
  fields?: (header: Buffer) => void
  voxels?: Uint8Array
}

/** A small single-file NIfTI-1 volume for tests; by default 2 × 2 × 2 voxels of one byte. */
export function volume({ shape = [2, 2, 2], datatype = 2, fields, voxels }: Fixture = {}): Buffer {
  const header = Buffer.alloc(352)
  header.writeInt32LE(348, 0)
  for (const [i, size] of [shape.length, ...shape].entries()) header.writeInt16LE(size, 40 + 2 * i)
  header.writeInt16LE(datatype, 70)
  for (let axis = 1; axis <= 3; axis++) header.writeFloatLE(1, 76 + 4 * axis)
  header.writeFloatLE(352, 108)
  header.write('n+1', 344)
  fields?.(header)
  return Buffer.concat([header, voxels ?? new Uint8Array(shape.reduce((product, size) => product * size, 1))])
}

/** Writes into a folder and answers the path. */
export function writerTo(folder: string): (name: string, content: Uint8Array) => string {
  return (name, content) => {
    const path = join(folder, name)
    writeFileSync(path, content)
    return path
  }
}
