/**
 * A heap of voxels to be labelled, the cheapest first. Which of several equal costs leaves first follows from the
 * positions alone: whoever changes a comparison here changes where growing regions meet.
 */
export class FilaPrioridade {
  custos: Float64Array
  indices: Int32Array
  rotulos: Uint8Array
  n = 0
  /** Of the entry that was removed last. */
  custoTopo = 0
  rotuloTopo = 0

  constructor(capacity = 4096) {
    const places = Math.max(16, capacity)
    this.custos = new Float64Array(places)
    this.indices = new Int32Array(places)
    this.rotulos = new Uint8Array(places)
  }

  crescer() {
    const { custos, indices, rotulos } = this
    const places = 2 * custos.length
    this.custos = new Float64Array(places)
    this.custos.set(custos)
    this.indices = new Int32Array(places)
    this.indices.set(indices)
    this.rotulos = new Uint8Array(places)
    this.rotulos.set(rotulos)
  }

  inserir(custo: number, indiceVoxel: number, rotulo: number) {
    if (this.n === this.custos.length) this.crescer()
    const { custos, indices, rotulos } = this
    // Dearer parents move down into the gap that the entry climbs through.
    let gap = this.n++
    while (gap > 0) {
      const parent = (gap - 1) >> 1
      const cost = custos[parent]!
      if (cost <= custo) break
      custos[gap] = cost
      indices[gap] = indices[parent]!
      rotulos[gap] = rotulos[parent]!
      gap = parent
    }
    custos[gap] = custo
    indices[gap] = indiceVoxel
    rotulos[gap] = rotulo
  }

  /** Answers the voxel of the cheapest entry, or -1 when there is none. */
  remover(): number {
    if (this.n === 0) return -1
    const { custos, indices, rotulos } = this
    const voxel = indices[0]!
    this.custoTopo = custos[0]!
    this.rotuloTopo = rotulos[0]!
    const last = --this.n
    const custo = custos[last]!
    // Cheaper children move up into the gap that the last entry sinks through.
    let gap = 0
    for (let child = 1; child < last; child = 2 * gap + 1) {
      let cost = custos[child]!
      if (child + 1 < last && custos[child + 1]! < cost) cost = custos[++child]!
      if (cost >= custo) break
      custos[gap] = cost
      indices[gap] = indices[child]!
      rotulos[gap] = rotulos[child]!
      gap = child
    }
    custos[gap] = custo
    indices[gap] = indices[last]!
    rotulos[gap] = rotulos[last]!
    return voxel
  }
}
