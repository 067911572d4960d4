/*
 * Typed lists whose final length is not known in advance. Callers append with anexar, may read
 * `total` in between, and end with concluir, which yields one array.
 */
import { pause } from '../../app'

const SMALLEST_BLOCK = 64 * 1024
const BLOCO_FLOATS = 4 * 1024 * 1024

/**
 * Gathers numbers in blocks, so that none is copied while the list grows. When no more come than were
 * expected, the first block is the whole list.
 */
class Accumulator<Numbers extends Float32Array | Uint32Array> {
  private readonly blocos: Numbers[] = []
  private atual: Numbers
  private usado = 0
  total = 0

  constructor(
    private readonly novo: (length: number) => Numbers,
    expected: number,
  ) {
    this.atual = novo(Math.max(expected, SMALLEST_BLOCK))
  }

  /**
   * Copies the values, so the caller may pass a view whose memory is overwritten later.
   */
  anexar(valores: Numbers): void {
    let rest = valores
    while (rest.length > this.atual.length - this.usado) {
      const fitting = this.atual.length - this.usado
      this.atual.set(rest.subarray(0, fitting), this.usado)
      this.total += fitting
      this.blocos.push(this.atual)
      // Each new block is as long as all before it together, up to the limit: 65,536 elements are
      // followed by 65,536 more, then by 131,072. The first block is never empty, so the length is
      // never 0 and the loop ends.
      this.atual = this.novo(Math.min(this.total, BLOCO_FLOATS))
      this.usado = 0
      rest = rest.subarray(fitting) as Numbers
    }
    this.atual.set(rest, this.usado)
    this.usado += rest.length
    this.total += rest.length
  }

  async concluir(): Promise<Numbers> {
    // This is a view, so its buffer can be longer than the list.
    if (!this.blocos.length) return this.atual.subarray(0, this.usado) as Numbers
    const todos = this.novo(this.total)
    let inicio = 0
    for (const bloco of [...this.blocos, this.atual.subarray(0, this.usado)]) {
      todos.set(bloco, inicio)
      inicio += bloco.length
      await pause.ifDue()
    }
    return todos
  }
}

export class AcumuladorFloat32 extends Accumulator<Float32Array> {
  constructor(expected = 0) {
    super((length) => new Float32Array(length), expected)
  }
}

export class Uint32Accumulator extends Accumulator<Uint32Array> {
  constructor(expected = 0) {
    super((length) => new Uint32Array(length), expected)
  }
}
