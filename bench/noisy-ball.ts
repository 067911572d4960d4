import { gzipSync } from 'node:zlib'
import { volume } from '../main/imaging/nifti/fixture'

const SIZE = 256

/** A gzipped volume of 256³ voxels: a bright ball in the dark, both noisy. It packs about as well as a scanned head. */
export function noisyBall(): Uint8Array {
  const voxels = new Int16Array(SIZE ** 3)
  for (let i = 0; i < voxels.length; i++) {
    const place = [i % SIZE, Math.floor(i / SIZE) % SIZE, Math.floor(i / SIZE ** 2)]
    const radius = Math.hypot(...place.map((at) => (2 * at) / SIZE - 1))
    voxels[i] = radius < 0.8 ? 1000 * (1 - radius) + 60 * Math.random() : 6 * Math.random()
  }
  const bytes = new Uint8Array(voxels.buffer)
  return gzipSync(volume({ shape: [SIZE, SIZE, SIZE], datatype: 4, voxels: bytes }))
}
