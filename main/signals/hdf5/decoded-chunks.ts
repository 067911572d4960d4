const USUAL_BYTES = 64 * 1024 * 1024
const MOST_BYTES = 512 * 1024 * 1024

/** The chunks decoded last: the next rows are often in them. */
export class DecodedChunks {
  /** The one used last at the end. */
  private readonly chunks = new Map<object, { bytes: Promise<Buffer>; size: number }>()
  private total = 0
  private limit = USUAL_BYTES

  /**
   * Chunks that the next rows need too stay together, where that takes more than usual: else a file of long, narrow
   * ones would be decoded anew for every few rows.
   */
  makeRoomFor(bytes: number): void {
    this.limit = Math.max(USUAL_BYTES, Math.min(MOST_BYTES, bytes))
  }

  get(chunk: object, size: number, decode: () => Promise<Buffer>): Promise<Buffer> {
    const entry = this.chunks.get(chunk) ?? { bytes: decode(), size }
    this.forget(chunk)
    this.chunks.set(chunk, entry)
    this.total += entry.size
    entry.bytes.catch(() => this.forget(chunk))
    for (const oldest of this.chunks.keys()) {
      // The last one stays, however large.
      if (this.total <= this.limit || this.chunks.size === 1) break
      this.forget(oldest)
    }
    return entry.bytes
  }

  clear(): void {
    this.chunks.clear()
    this.total = 0
  }

  private forget(chunk: object): void {
    this.total -= this.chunks.get(chunk)?.size ?? 0
    this.chunks.delete(chunk)
  }
}
