/** The same bytes for reading, four at a time, so that long empty or equal stretches cost little. A rest is left out. */
export function wordsOf(bytes: Uint8Array): Uint32Array {
  const aligned = bytes.byteOffset % 4 ? bytes.slice() : bytes
  return new Uint32Array(aligned.buffer, aligned.byteOffset, aligned.length >> 2)
}
