import type { StreamlineIndex } from './voxelIndex'

/** What a region asks of a streamline: to run through it, to begin or end in it, or to stay away. */
export const PAPEIS = ['incluir', 'terminar', 'excluir'] as const
export type SelectionRole = (typeof PAPEIS)[number]

export interface TractRegion {
  /** Its label, from 1 to 255. */
  id: number
  papel: SelectionRole
}

export interface TractSelection {
  /** 1 for each streamline that is selected. One array for all results of a selector: it holds the latest. */
  marcados: Uint8Array
  quantos: number
  total: number
  /** Of each region: the streamlines that it alone concerns, also when it is there to exclude them. */
  porRegiao: number[]
  /** Of each region: whether no streamline comes near it. */
  vazias: boolean[]
  ms: number
  /** Without regions every streamline is selected. */
  semRegioes: boolean
}

interface Found extends TractRegion {
  /** 1 for each streamline that the region concerns. */
  mapa: Uint8Array
  quantos: number
  vazia: boolean
  isDirty: boolean
}

/** Selects streamlines by regions of a label volume, fast enough to follow a brush. */
export class SelecionadorDeTratos {
  private regioes: Found[] = []
  /** Of each place in the index, as the regions' maps know them. */
  private readonly labels: Uint8Array
  private ultimo: TractSelection

  constructor(readonly indice: StreamlineIndex) {
    this.labels = new Uint8Array(indice.voxelsUnicos.length)
    this.ultimo = this.todos(new Uint8Array(indice.nFeixes))
  }

  definirRegioes(regioes: readonly TractRegion[]) {
    this.regioes = regioes.map(({ id, papel }) => {
      const known = this.regioes.find((region) => region.id === id && region.papel === papel)
      if (known) return known
      return { id, papel, mapa: new Uint8Array(this.indice.nFeixes), quantos: 0, vazia: true, isDirty: true }
    })
  }

  /** `rotulos` are those of the whole grid. Regions whose voxels are what they were cost nothing. */
  atualizar(rotulos: Uint8Array | null): TractSelection {
    const begun = performance.now()
    const { marcados } = this.ultimo
    if (!rotulos || this.regioes.length === 0) {
      this.ultimo = { ...this.todos(marcados), ms: performance.now() - begun }
      return this.ultimo
    }
    const changed = this.follow(rotulos)
    for (const region of this.regioes) if (region.isDirty || changed[region.id]) this.calcularMapa(region)
    marcados.fill(1)
    for (const { papel, mapa } of this.regioes) {
      const unwanted = papel === 'excluir' ? 1 : 0
      for (let i = 0; i < marcados.length; i++) if (mapa[i] === unwanted) marcados[i] = 0
    }
    this.ultimo = {
      marcados,
      quantos: count(marcados),
      total: marcados.length,
      porRegiao: this.regioes.map(({ quantos }) => quantos),
      vazias: this.regioes.map(({ vazia }) => vazia),
      ms: performance.now() - begun,
      semRegioes: false,
    }
    return this.ultimo
  }

  /** The numbers of those selected, ascending. */
  indicesSelecionados(): Uint32Array {
    const { marcados, quantos } = this.ultimo
    const chosen = new Uint32Array(quantos)
    for (let i = 0, next = 0; i < marcados.length; i++) if (marcados[i]) chosen[next++] = i
    return chosen
  }

  /**
   * Which labels won or lost a voxel since the last time. A brush takes voxels from other segments, and undoing
   * changes several at once, so nobody can say beforehand.
   */
  private follow(rotulos: Uint8Array): Uint8Array {
    const changed = new Uint8Array(256)
    const { labels } = this
    const { voxelsUnicos } = this.indice
    for (let place = 0; place < labels.length; place++) {
      const before = labels[place]!
      const label = rotulos[voxelsUnicos[place]!] ?? 0
      if (label === before) continue
      changed[label] = changed[before] = 1
      labels[place] = label
    }
    return changed
  }

  private calcularMapa(region: Found) {
    const { id, papel, mapa } = region
    const { labels } = this
    const { pontas, inicioVoxel, feixeDoVoxel } = this.indice
    mapa.fill(0)
    region.vazia = id === 0 || !labels.includes(id)
    if (!region.vazia && papel === 'terminar') {
      for (let end = 0; end < pontas.length; end++) {
        // Beyond the volume there is no label.
        if (labels[pontas[end]!] === id) mapa[end >> 1] = 1
      }
    } else if (!region.vazia) {
      for (let place = 0; place < labels.length; place++) {
        if (labels[place] !== id) continue
        for (let i = inicioVoxel[place]!; i < inicioVoxel[place + 1]!; i++) mapa[feixeDoVoxel[i]!] = 1
      }
    }
    region.quantos = count(mapa)
    region.isDirty = false
  }

  private todos(marcados: Uint8Array): TractSelection {
    const total = marcados.fill(1).length
    return {
      marcados,
      quantos: total,
      total,
      ms: 0,
      semRegioes: this.regioes.length === 0,
      porRegiao: this.regioes.map(() => 0),
      vazias: this.regioes.map(() => false),
    }
  }
}

function count(marks: Uint8Array): number {
  let sum = 0
  for (let i = 0; i < marks.length; i++) sum += marks[i]!
  return sum
}
