import type { Triple } from '../../../shared/imaging'
import type { VolumeGeometry } from './geometry'

/** Which streamlines run through which voxels. A voxel has a place among those that any of them runs through. */
export interface StreamlineIndex {
  nFeixes: number
  dims: Triple
  /** Ascending: the grid's number of the voxel in each place. */
  voxelsUnicos: Uint32Array
  /** Where the streamlines of each place begin in `feixeDoVoxel`, and a last entry where they end. */
  inicioVoxel: Uint32Array
  /** Ascending within each place. */
  feixeDoVoxel: Uint32Array
  /** For each streamline the places of its first and its last point. */
  pontas: Int32Array
  /** Streamlines that touch no voxel. */
  foraDoVolume: number
  msConstrucao: number
  bytes: number
}

/** The place of an end that lies in no voxel. */
const FORA_DO_VOLUME = -1

/** In voxels, along the axis on which a step goes farthest. */
const PASSO_AMOSTRA_VOXEL = 0.5
const MAX_AMOSTRAS_SEGMENTO = 4096

/** `posicoes` in millimetres, x, y and z of each point; `offsets` counts points. */
export function construirIndice(
  posicoes: Float32Array,
  offsets: Uint32Array,
  geo: VolumeGeometry,
): StreamlineIndex {
  const begun = performance.now()
  const nFeixes = Math.max(0, offsets.length - 1)
  const visited = new VetorU32(offsets[nFeixes] ?? 0)
  const starts = new Uint32Array(nFeixes + 1)
  const ends = new Uint8Array(nFeixes)
  let foraDoVolume = 0
  for (let i = 0; i < nFeixes; i++) {
    ends[i] = trace(posicoes, offsets[i]!, offsets[i + 1]!, geo, visited)
    starts[i + 1] = visited.tamanho
    if (starts[i + 1] === starts[i] && offsets[i + 1]! > offsets[i]!) foraDoVolume++
  }

  const visits = visited.vista()
  const voxelsUnicos = rankVoxels(visits, geo.dims)
  const pontas = new Int32Array(2 * nFeixes).fill(FORA_DO_VOLUME)
  for (let i = 0; i < nFeixes; i++) {
    if (ends[i]! & FIRST_INSIDE) pontas[2 * i] = visits[starts[i]!]!
    if (ends[i]! & LAST_INSIDE) pontas[2 * i + 1] = visits[starts[i + 1]! - 1]!
  }
  const lists = invert(visits, starts, voxelsUnicos.length)
  const { inicioVoxel, feixeDoVoxel } = lists
  return {
    nFeixes,
    dims: geo.dims,
    voxelsUnicos,
    ...lists,
    pontas,
    foraDoVolume,
    msConstrucao: performance.now() - begun,
    bytes: 4 * (voxelsUnicos.length + inicioVoxel.length + feixeDoVoxel.length + pontas.length),
  }
}

const FIRST_INSIDE = 1
const LAST_INSIDE = 2

/** Notes the voxels along one streamline, and answers which of its ends lie in one. */
function trace(
  points: Float32Array,
  from: number,
  to: number,
  { dims: [nx, ny, nz], mundoParaVoxel: m }: VolumeGeometry,
  visited: VetorU32,
): number {
  // Of the last point; not a number where a streamline begins, or has a point that is nowhere.
  let [px, py, pz] = [Number.NaN, Number.NaN, Number.NaN]
  let last = -1
  let ends = 0
  for (let i = from; i < to; i++) {
    const x = points[3 * i]!
    const y = points[3 * i + 1]!
    const z = points[3 * i + 2]!
    const cx = m[0]! * x + m[1]! * y + m[2]! * z + m[3]!
    const cy = m[4]! * x + m[5]! * y + m[6]! * z + m[7]!
    const cz = m[8]! * x + m[9]! * y + m[10]! * z + m[11]!
    const dx = cx - px
    const dy = cy - py
    const dz = cz - pz
    const reach = Math.max(Math.abs(dx), Math.abs(dy), Math.abs(dz)) / PASSO_AMOSTRA_VOXEL
    const steps = reach > 1 && reach < Infinity ? Math.min(MAX_AMOSTRAS_SEGMENTO, Math.ceil(reach)) : 1
    for (let step = 1; step <= steps; step++) {
      const isPoint = step === steps
      const part = step / steps
      const vx = Math.floor((isPoint ? cx : px + part * dx) + 0.5)
      const vy = Math.floor((isPoint ? cy : py + part * dy) + 0.5)
      const vz = Math.floor((isPoint ? cz : pz + part * dz) + 0.5)
      if (!(vx >= 0 && vy >= 0 && vz >= 0 && vx < nx && vy < ny && vz < nz)) continue
      const voxel = vx + nx * (vy + ny * vz)
      if (voxel !== last) visited.juntar(voxel)
      last = voxel
      if (isPoint && i === from) ends |= FIRST_INSIDE
      if (isPoint && i === to - 1) ends |= LAST_INSIDE
    }
    px = cx
    py = cy
    pz = cz
  }
  return ends
}

/** Puts its place in the stead of each voxel, and answers the voxel of each place. */
function rankVoxels(visits: Uint32Array, dims: Triple): Uint32Array {
  // A bit for each voxel of the grid: a table of places would take 32 times as much.
  const words = new Uint32Array(Math.ceil((dims[0] * dims[1] * dims[2]) / 32))
  for (let i = 0; i < visits.length; i++) words[visits[i]! >>> 5]! |= 1 << (visits[i]! & 31)
  const before = new Uint32Array(words.length)
  let places = 0
  for (let i = 0; i < words.length; i++) {
    before[i] = places
    places += ones(words[i]!)
  }
  const voxels = new Uint32Array(places)
  for (let i = 0; i < visits.length; i++) {
    const voxel = visits[i]!
    const word = voxel >>> 5
    const place = before[word]! + ones(words[word]! & ((1 << (voxel & 31)) - 1))
    voxels[place] = voxel
    visits[i] = place
  }
  return voxels
}

/** How many bits are set. */
function ones(word: number): number {
  word -= (word >>> 1) & 0x55555555
  word = (word & 0x33333333) + ((word >>> 2) & 0x33333333)
  return Math.imul((word + (word >>> 4)) & 0x0f0f0f0f, 0x01010101) >>> 24
}

const AGAIN = 2 ** 32 - 1

/** From the places of each streamline to the streamlines of each place. A second visit doesn't count. */
function invert(visits: Uint32Array, starts: Uint32Array, places: number) {
  const inicioVoxel = new Uint32Array(places + 1)
  const latest = new Int32Array(places).fill(-1)
  for (let line = 0; line + 1 < starts.length; line++) {
    for (let i = starts[line]!; i < starts[line + 1]!; i++) {
      const place = visits[i]!
      if (latest[place] === line) visits[i] = AGAIN
      else inicioVoxel[place + 1]!++
      latest[place] = line
    }
  }
  for (let place = 0; place < places; place++) inicioVoxel[place + 1]! += inicioVoxel[place]!
  const next = inicioVoxel.slice()
  const feixeDoVoxel = new Uint32Array(inicioVoxel[places]!)
  for (let line = 0; line + 1 < starts.length; line++) {
    for (let i = starts[line]!; i < starts[line + 1]!; i++) {
      const place = visits[i]!
      if (place !== AGAIN) feixeDoVoxel[next[place]!++] = line
    }
  }
  return { inicioVoxel, feixeDoVoxel }
}

class VetorU32 {
  tamanho = 0
  private dados: Uint32Array

  constructor(expected: number) {
    this.dados = new Uint32Array(Math.max(16, expected))
  }

  juntar(value: number) {
    if (this.tamanho === this.dados.length) {
      const larger = new Uint32Array(2 * this.tamanho)
      larger.set(this.dados)
      this.dados = larger
    }
    this.dados[this.tamanho++] = value
  }

  vista(): Uint32Array {
    return this.dados.subarray(0, this.tamanho)
  }
}
