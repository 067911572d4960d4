/*
 * Reads byte ranges of one open file, with its size taken once at opening. Every read is checked
 * against that size and against closing, then goes to the disk directly or through a cache of
 * aligned 64 KiB blocks, depending on its length. The cache holds promises, so reads that overlap
 * in time share one disk access. After closing, new reads are refused.
 */
import { type FileHandle, open } from 'node:fs/promises'
import { readAt, t } from '../../app'

/** Headers and trees are thousands of small reads close together; each from the disk would take 70 µs. */
const BLOCK_BYTES = 64 * 1024
/**
 * 384 blocks of 64 KiB are 24 MiB for each open file.
 */
const MAX_BLOCKS = 384

/** The bytes of a file: small pieces come from blocks read ahead, larger ones straight from the disk. */
export class FileAccess {
  private closed = false
  private readonly blocks = new Map<number, Promise<Buffer>>()

  private constructor(
    private readonly handle: FileHandle,
    readonly size: number,
  ) {}

  static async open(filePath: string): Promise<FileAccess> {
    const handle = await open(filePath)
    try {
      // If stat fails, nobody else holds the handle yet, so it must be closed here.
      return new FileAccess(handle, (await handle.stat()).size)
    } catch (error) {
      await handle.close()
      throw error
    }
  }

  async read(offset: number, length: number): Promise<Buffer> {
    this.check(offset, length)
    const bytes = Buffer.allocUnsafe(length)
    await this.readInto(offset, bytes)
    return bytes
  }

  /** Up to so many bytes: fewer at the end of the file. */
  readUpTo(offset: number, length: number): Promise<Buffer> {
    // An offset beyond the end makes the length negative, which `check` refuses.
    return this.read(offset, Math.min(length, this.size - offset))
  }

  async readInto(offset: number, memory: Uint8Array): Promise<void> {
    this.check(offset, memory.length)
    const done =
      memory.length > BLOCK_BYTES
        ? (await readAt(this.handle, offset, memory)).length
        : await this.copyFromBlocks(offset, memory)
    if (done < memory.length) {
      throw new Error(`Leitura incompleta no arquivo HDF5 (${done} de ${memory.length} bytes em ${offset}).`)
    }
  }

  /** Throws when the file is closed or has no such bytes. */
  check(offset: number, length: number): void {
    this.checkOpen()
    if (!Number.isSafeInteger(offset) || offset < 0) {
      throw new Error(`Endereço inválido no arquivo HDF5: ${offset}.`)
    }
    if (!Number.isSafeInteger(length) || length < 0) {
      throw new Error(`Tamanho de leitura inválido no arquivo HDF5: ${length}.`)
    }
    // An empty read passes at any valid offset, even beyond the end.
    if (length > 0 && offset + length > this.size) {
      const values = { pedido: length, inicio: offset, tamanho: this.size }
      throw new Error(t('erro.hdf5.truncado', values))
    }
  }

  checkOpen(): void {
    if (this.closed) throw new Error('O arquivo HDF5 já foi fechado.')
  }

  async close(): Promise<void> {
    if (this.closed) return
    // Set before the first await, so that a second call returns at once and no read starts on a
    // closing handle.
    this.closed = true
    this.blocks.clear()
    await this.handle.close()
  }

  private async copyFromBlocks(offset: number, memory: Uint8Array): Promise<number> {
    let done = 0
    while (done < memory.length) {
      // A read may cross blocks: 10 bytes at 65530 take 6 from the block at 0, then 4 from the one
      // at 65536.
      const inBlock = (offset + done) % BLOCK_BYTES
      const block = await this.block(offset + done - inBlock)
      const copied = block.subarray(inBlock).copy(memory, done)
      // A block shorter than expected would otherwise keep this loop running forever; `readInto`
      // reports what is missing.
      if (copied === 0) break
      done += copied
    }
    return done
  }

  private block(start: number): Promise<Buffer> {
    const known = this.blocks.get(start)
    if (known) return known
    const block = readAt(this.handle, start, Buffer.allocUnsafe(Math.min(BLOCK_BYTES, this.size - start)))
    this.blocks.set(start, block)
    // A failed read is forgotten, so that the next one tries the disk again.
    block.catch(() => this.blocks.delete(start))
    // A Map keeps the order of insertion, so the block added first goes, even if it was used just
    // now.
    if (this.blocks.size > MAX_BLOCKS) this.blocks.delete(this.blocks.keys().next().value!)
    return block
  }
}
