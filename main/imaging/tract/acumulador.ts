import { pause } from '../../app'

const MENOR_BLOCO = 64 * 1024
const BLOCO_FLOATS = 4 * 1024 * 1024

/**
 * Gathers numbers in blocks, so that none is copied while the list grows. When no more come than were
 * expected, the first block is the whole list.
 */
class Acumulador<Numeros extends Float32Array | Uint32Array> {
  private readonly blocos: Numeros[] = []
  private atual: Numeros
  private usado = 0
  total = 0

  constructor(
    private readonly novo: (length: number) => Numeros,
    previstos: number,
  ) {
    this.atual = novo(Math.max(previstos, MENOR_BLOCO))
  }

  anexar(valores: Numeros): void {
    let resto = valores
    while (resto.length > this.atual.length - this.usado) {
      const cabem = this.atual.length - this.usado
      this.atual.set(resto.subarray(0, cabem), this.usado)
      this.total += cabem
      this.blocos.push(this.atual)
      this.atual = this.novo(Math.min(this.total, BLOCO_FLOATS))
      this.usado = 0
      resto = resto.subarray(cabem) as Numeros
    }
    this.atual.set(resto, this.usado)
    this.usado += resto.length
    this.total += resto.length
  }

  async concluir(): Promise<Numeros> {
    if (!this.blocos.length) return this.atual.subarray(0, this.usado) as Numeros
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

export class AcumuladorFloat32 extends Acumulador<Float32Array> {
  constructor(previstos = 0) {
    super((length) => new Float32Array(length), previstos)
  }
}

export class AcumuladorUint32 extends Acumulador<Uint32Array> {
  constructor(previstos = 0) {
    super((length) => new Uint32Array(length), previstos)
  }
}
