import type { FileHandle } from 'node:fs/promises'
import { readAt } from '../../app'

/** Measured: 8 MiB take up to twice as long, for the memory that each walk has to touch first. */
const JANELA_BYTES = 1024 * 1024

/**
 * Passes over a file of 32-bit words, whole numbers and floats, in either byte order. It reads far ahead, so
 * that only `garantir` waits for the disk, and what is skipped beyond it is never read.
 */
export class JanelaDeLeitura {
  private bytes: Buffer
  private integers: Int32Array
  private floats: Float32Array
  /** The cursor and the end of what was read, in words of the window. */
  private pos = 0
  private fim = 0

  constructor(
    private readonly handle: FileHandle,
    private readonly tamanho: number,
    /** Where in the file the next reading begins. */
    private proximo: number,
    private readonly little: boolean,
  ) {
    const bytes = Math.min(JANELA_BYTES, tamanho - proximo)
    ;[this.bytes, this.integers, this.floats] = palavras(Math.ceil(bytes / 4))
  }

  /** The file's bytes behind the cursor. */
  get restante(): number {
    return this.tamanho - this.proximo + 4 * this.prontas
  }

  /** The words at hand behind the cursor. */
  get prontas(): number {
    return this.fim - this.pos
  }

  /** Brings `n` words behind the cursor, and as many more as fit. False when the file has fewer. */
  async garantir(n: number): Promise<boolean> {
    if (this.prontas >= n) return true
    if (this.restante < 4 * n) return false
    this.makeRoom(n)
    await this.fill()
    return this.prontas >= n
  }

  pular(n: number): void {
    if (n <= this.prontas) {
      this.pos += n
    } else {
      this.proximo += 4 * (n - this.prontas)
      this.pos = this.fim
    }
  }

  lerInt32(): number {
    return this.integers[this.pos++]!
  }

  /** The next `n` floats, without moving on. A view, good until the window is filled again. */
  peekFloats(n: number): Float32Array {
    return this.floats.subarray(this.pos, this.pos + n)
  }

  private makeRoom(n: number): void {
    const restantes = this.integers.subarray(this.pos, this.fim)
    if (n > this.integers.length) {
      ;[this.bytes, this.integers, this.floats] = palavras(Math.max(n, 2 * this.integers.length))
    }
    this.integers.set(restantes)
    this.fim = restantes.length
    this.pos = 0
  }

  private async fill(): Promise<void> {
    const inicio = 4 * this.fim
    const filled = await readAt(this.handle, this.proximo, this.bytes.subarray(inicio))
    // A last piece of a word stays in the file.
    this.fim = (inicio + filled.length) >> 2
    const novos = this.bytes.subarray(inicio, 4 * this.fim)
    this.proximo += novos.length
    if (!this.little) novos.swap32()
  }
}

function palavras(n: number): [Buffer, Int32Array, Float32Array] {
  const bytes = Buffer.allocUnsafeSlow(4 * n)
  return [bytes, new Int32Array(bytes.buffer), new Float32Array(bytes.buffer)]
}
