/*
 * Makes a large scan for benchmarks out of the small example, by repeating voxels rather than
 * inventing detail. The caller owns the new folder and has to call `remove`.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { gzipSync } from 'node:zlib'
import { readNifti } from '../main/imaging'
import { volume } from '../main/imaging/nifti/fixture'
import type { Triple } from '../shared/imaging'

/** The example's head, each voxel three times along each axis: 264 × 312 × 276. In a folder of its own. */
export async function writeLargeHead(): Promise<{ folder: string; path: string; remove(): void }> {
  const folder = mkdtempSync(join(tmpdir(), 'large-head-'))
  const path = join(folder, 'head.nii.gz')
  writeFileSync(path, await largeHead())
  return { folder, path, remove: () => rmSync(folder, { recursive: true }) }
}

async function largeHead(): Promise<Uint8Array> {
  const read = await readNifti(resolve('examples/cabeca-t1.nii.gz'))
  if (!read.ok) throw new Error(read.error)
  const { dims, data } = read.data
  const [nx, ny, nz] = dims.map((count) => 3 * count) as Triple
  const voxels = new Int16Array(nx * ny * nz)
  for (let i = 0; i < voxels.length; i++) {
    // Finds the source voxel by dividing each coordinate by 3: i = 796 is (4, 3, 0) in the large
    // head, so (1, 1, 0) in the small one, at 1 + 88 · 1 = 89.
    const [x, y, z] = [i % nx, Math.floor(i / nx) % ny, Math.floor(i / nx / ny)].map((at) =>
      Math.floor(at / 3),
    )
    voxels[i] = data[x! + dims[0] * (y! + dims[1] * z!)]!
  }
  // The same memory seen as bytes, not a copy. Datatype 4 is NIfTI's signed 16-bit integer and has
  // to match the Int16Array.
  const bytes = new Uint8Array(voxels.buffer)
  return gzipSync(volume({ shape: [nx, ny, nz], datatype: 4, voxels: bytes }), { level: 1 })
}
