import type { Triple } from '../../../../shared/imaging'

/** The steps from a voxel to its neighbours. Whoever takes one looks first that it doesn't leave the grid. */
export interface Neighbourhood {
  dx: Int8Array
  dy: Int8Array
  dz: Int8Array
  /** The same steps within the label array. */
  deslocamento: Int32Array
  n: number
}

/** With 6, those across a face; else all 26. */
export function montarVizinhanca(conectividade: number, dims: Triple): Neighbourhood {
  return neighbourhood(dims, conectividade === 6 ? 1 : 3)
}

/** With 6, those across a face; with 18, across an edge too; else all 26. */
export function vizinhanca3D(conectividade: number, dims: Triple): Neighbourhood {
  return neighbourhood(dims, conectividade === 6 ? 1 : conectividade === 18 ? 2 : 3)
}

/** The neighbours that differ in at most so many coordinates: floods and growth visit them in this order. */
export function neighbourhood([nx, ny]: Triple, mostAxes: number): Neighbourhood {
  const steps: Triple[] = []
  for (let dz = -1; dz <= 1; dz++) {
    for (let dy = -1; dy <= 1; dy++) {
      for (let dx = -1; dx <= 1; dx++) {
        const axes = Math.abs(dx) + Math.abs(dy) + Math.abs(dz)
        if (axes > 0 && axes <= mostAxes) steps.push([dx, dy, dz])
      }
    }
  }
  return {
    dx: Int8Array.from(steps, ([dx]) => dx),
    dy: Int8Array.from(steps, ([, dy]) => dy),
    dz: Int8Array.from(steps, ([, , dz]) => dz),
    deslocamento: Int32Array.from(steps, ([dx, dy, dz]) => dx + nx * (dy + ny * dz)),
    n: steps.length,
  }
}

export function isInside(x: number, y: number, z: number, nx: number, ny: number, nz: number): boolean {
  return x >= 0 && y >= 0 && z >= 0 && x < nx && y < ny && z < nz
}

/** The voxels that a flood has yet to leave from, last in, first out. */
export class PilhaIndices {
  private buf: Int32Array
  private topo = 0

  constructor(capacity = 1024) {
    this.buf = new Int32Array(Math.max(16, capacity))
  }

  get vazia(): boolean {
    return this.topo === 0
  }

  empilhar(index: number) {
    if (this.topo === this.buf.length) {
      const longer = new Int32Array(2 * this.buf.length)
      longer.set(this.buf)
      this.buf = longer
    }
    this.buf[this.topo++] = index
  }

  /** Only to be called while there is one. */
  desempilhar(): number {
    return this.buf[--this.topo]!
  }

  /** Keeps its memory for the next flood. */
  limpar() {
    this.topo = 0
  }
}
