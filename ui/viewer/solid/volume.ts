import type { Triple } from '../../../shared/imaging'
import { voxelSize } from '../kit/plane'
import { mapearEixos } from './axes'
import { labelsInBlocks, rangeOfBlocks } from './blocks'
import { packHalves } from './half'
import type { ValueRange, VolumeTexture } from './types'

/** Of the texture with the volume's values. */
export const LIMITE_BYTES_TEXTURA = 96 * 1024 * 1024
/** Of any side, in texels. */
export const LADO_MAXIMO = 512

/**
 * Brings a volume into the order of the body, small enough for the graphics card. The arrays of `again`, an earlier
 * result, are filled once more where they fit: new ones would cost more than the work itself.
 */
export function prepararVolume(
  data: Float32Array,
  dims: Readonly<Triple>,
  pixDims: readonly number[],
  faixa: ValueRange,
  rotulos: Uint8Array | null,
  orientacao: readonly string[],
  ladoMaximo: number,
  usarMeioFloat: boolean,
  again?: VolumeTexture,
): VolumeTexture {
  const reducao = fatoresDeReducao(dims, ladoMaximo, LIMITE_BYTES_TEXTURA / (usarMeioFloat ? 2 : 1))
  const layout = layoutOf(dims, reducao, orientacao)
  const { grade, fonte } = layout
  const sizes = pixDims.map(Math.abs)
  const voxel = fonte.map((axis) => voxelSize(sizes, axis) * reducao[axis]!) as Triple
  const extensao = grade.map((count, axis) => count * voxel[axis]!) as Triple

  const texels = grade[0] * grade[1] * grade[2]
  const old = again?.meioFloat === usarMeioFloat && again.dados.length === texels ? again : null
  const dados = old?.dados ?? (usarMeioFloat ? new Uint16Array(texels) : new Uint8Array(texels))
  fill(dados, data, dims, reducao, layout, faixa)

  const texture: VolumeTexture = {
    dados,
    meioFloat: usarMeioFloat,
    grade,
    voxel,
    extensao,
    diagonal: Math.hypot(...extensao),
    reducao,
    rotulos: old?.rotulos ?? null,
    valoresRotulo: [],
    blocos: { ...rangeOfBlocks(dados, grade), rotulos: null },
  }
  resampleLabels(texture, rotulos, dims, orientacao)
  return texture
}

/** Brings labels into the texture that was made from their volume. */
export function resampleLabels(
  texture: VolumeTexture,
  rotulos: Uint8Array | null,
  dims: Readonly<Triple>,
  orientacao: readonly string[],
) {
  const { grade, reducao, blocos } = texture
  const [nx, ny, nz] = dims
  if (!rotulos || rotulos.length < nx * ny * nz) {
    texture.rotulos = null
    texture.valoresRotulo = []
    blocos.rotulos = null
    return
  }
  // Of the voxels that become one, that in the middle.
  const chosen = (index: number, axis: number) =>
    Math.min(index * reducao[axis]! + (reducao[axis]! >> 1), dims[axis]! - 1)
  const layout = layoutOf(dims, reducao, orientacao)
  const columns = Int32Array.from({ length: layout.counts[0] }, (_, x) => chosen(x, 0))
  const target = texture.rotulos ?? new Uint8Array(grade[0] * grade[1] * grade[2])
  eachRow(layout, (y, z, to) => {
    placeLabels(rotulos, nx * (chosen(y, 1) + ny * chosen(z, 2)), columns, target, to, layout.steps[0])
  })
  texture.rotulos = target
  blocos.rotulos = labelsInBlocks(target, grade)
  texture.valoresRotulo = labelsOf(blocos.rotulos)
}

/** How many voxels become one, for each axis of the file. */
export function fatoresDeReducao(dims: Readonly<Triple>, ladoMaximo: number, limiteVoxels: number): Triple {
  const factors = dims.map((count) => Math.max(1, Math.ceil(count / ladoMaximo))) as Triple
  for (let more = 0; more < 64; more++) {
    const [x, y, z] = reduced(dims, factors)
    if (x * y * z <= limiteVoxels) break
    const longest = Math.max(x, y, z)
    factors[x === longest ? 0 : y === longest ? 1 : 2]++
  }
  return factors
}

function reduced(dims: Readonly<Triple>, factors: Readonly<Triple>): Triple {
  return dims.map((count, axis) => Math.max(1, Math.ceil(count / factors[axis]!))) as Triple
}

/** Where the file's voxels, reduced, come to lie in the texture. */
interface Layout {
  grade: Triple
  fonte: Triple
  /** For each axis of the file. */
  counts: Triple
  /** How far apart neighbours along each axis of the file lie in the texture. */
  steps: Triple
  first: number
}

function layoutOf(dims: Readonly<Triple>, reducao: Readonly<Triple>, orientacao: readonly string[]): Layout {
  const { fonte, sinal } = mapearEixos(orientacao)
  const counts = reduced(dims, reducao)
  const grade = fonte.map((axis) => counts[axis]!) as Triple
  const steps: Triple = [0, 0, 0]
  let first = 0
  let step = 1
  for (const [k, axis] of fonte.entries()) {
    steps[axis] = sinal[k]! * step
    if (sinal[k]! < 0) first += (grade[k]! - 1) * step
    step *= grade[k]!
  }
  return { grade, fonte, counts, steps, first }
}

/** Calls back for each reduced row of the file, with the place of its first voxel in the texture. */
function eachRow({ counts, steps, first }: Layout, place: (y: number, z: number, to: number) => void) {
  // Rows that are neighbours in the texture follow each other: the processor still holds what they share.
  if (Math.abs(steps[1]) < Math.abs(steps[2])) {
    for (let z = 0; z < counts[2]; z++) {
      for (let y = 0; y < counts[1]; y++) place(y, z, first + y * steps[1] + z * steps[2])
    }
  } else {
    for (let y = 0; y < counts[1]; y++) {
      for (let z = 0; z < counts[2]; z++) place(y, z, first + y * steps[1] + z * steps[2])
    }
  }
}

function fill(
  dados: Uint16Array | Uint8Array,
  data: Float32Array,
  dims: Readonly<Triple>,
  reducao: Readonly<Triple>,
  layout: Layout,
  { min, max }: ValueRange,
) {
  const scale = max - min > 0 && max - min < Infinity ? 1 / (max - min) : 0
  const step = layout.steps[0]
  const count = layout.counts[0]
  // Made once: in the page, new ones for each of a long CT's rows would take seven times as long as the sums.
  const means = reducao.some((factor) => factor > 1) ? new Means(count) : null
  eachRow(layout, (y, z, to) => {
    if (means) average(data, dims, reducao, y, z, means)
    const values = means?.values ?? data
    const from = means ? 0 : dims[0] * (y + dims[1] * z)
    if (dados instanceof Uint16Array) packHalves(values, from, count, min, scale, dados, to, step)
    else packBytes(values, from, count, min, scale, dados, to, step)
  })
}

function packBytes(
  values: Float32Array,
  from: number,
  count: number,
  min: number,
  scale: number,
  bytes: Uint8Array,
  to: number,
  step: number,
) {
  for (let i = 0; i < count; i++) {
    const u = (values[from + i]! - min) * scale
    bytes[to + i * step] = u > 0 && u < Infinity ? Math.min(u, 1) * 255 + 0.5 : 0
  }
}

/** Room for a row of means. */
class Means {
  readonly values: Float32Array
  readonly sums: Float64Array
  readonly counts: Uint32Array

  constructor(length: number) {
    this.values = new Float32Array(length)
    this.sums = new Float64Array(length)
    this.counts = new Uint32Array(length)
  }
}

/** The means of the blocks of voxels that become a row, of their finite values alone; NaN where there are none. */
function average(
  data: Float32Array,
  [nx, ny, nz]: Readonly<Triple>,
  [fx, fy, fz]: Readonly<Triple>,
  row: number,
  slice: number,
  { values, sums, counts }: Means,
) {
  sums.fill(0)
  counts.fill(0)
  for (let z = slice * fz; z < Math.min(nz, (slice + 1) * fz); z++) {
    for (let y = row * fy; y < Math.min(ny, (row + 1) * fy); y++) {
      addRow(data, nx * (y + ny * z), nx, fx, sums, counts)
    }
  }
  for (let i = 0; i < values.length; i++) values[i] = sums[i]! / counts[i]!
}

function addRow(
  data: Float32Array,
  from: number,
  length: number,
  factor: number,
  sums: Float64Array,
  counts: Uint32Array,
) {
  for (let i = 0, start = 0; start < length; i++, start += factor) {
    const end = Math.min(length, start + factor)
    for (let x = start; x < end; x++) {
      const value = data[from + x]!
      if (value - value !== 0) continue // not finite
      sums[i]! += value
      counts[i]!++
    }
  }
}

function placeLabels(
  labels: Uint8Array,
  from: number,
  columns: Int32Array,
  target: Uint8Array,
  to: number,
  step: number,
) {
  for (let i = 0; i < columns.length; i++) target[to + i * step] = labels[from + columns[i]!]!
}

/** Ascending, without the background. */
function labelsOf(blocks: Uint32Array): number[] {
  const found = new Uint32Array(8)
  for (let i = 0; i < blocks.length; i++) found[i & 7]! |= blocks[i]!
  const all = Array.from({ length: 255 }, (_, i) => i + 1)
  return all.filter((label) => (found[label >> 5]! >>> (label & 31)) & 1)
}
