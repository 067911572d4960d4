import { pause } from '../../app'

const SWAP_STEP_BYTES = 4 * 1024 * 1024

/** Turns numbers between the machine's byte order and that of the file, if they differ: ours is little-endian. */
export async function swapForeignOrder(
  bytes: Uint8Array,
  { size, littleEndian }: { size: number; littleEndian: boolean },
): Promise<void> {
  if (littleEndian || size === 1) return
  const whole = bytes.length - (bytes.length % size)
  for (let first = 0; first < whole; first += SWAP_STEP_BYTES) {
    await pause.ifDue()
    const length = Math.min(SWAP_STEP_BYTES, whole - first)
    const part = Buffer.from(bytes.buffer, bytes.byteOffset + first, length)
    if (size === 2) part.swap16()
    else if (size === 4) part.swap32()
    else part.swap64()
  }
}
