import type { Triple } from '../../../../shared/imaging'
import type { Plane } from '../../kit'
import { BACKGROUND, type Behind } from './behind'
import { squaredReach } from './distances'
import { FLOODED, flood, OPEN } from './flood'
import { isWritable, type LockedIds, tabelaBloqueio, totalVoxels } from './labels'
import { vizinhanca3D } from './neighbours'
import { type Pieces, pieceAt } from './pieces'
import {
  FAIXA_VAZIA,
  halfWayOut,
  LEAST_AROUND,
  medianaOrdenada,
  type RobustRange,
  tissueRange,
} from './range'
import { eixoDoPlano } from './stroke'

export interface ClickSegmentOptions {
  /** How far from the click the region may reach. */
  raioMm: number
  /** How far from the click the tissue is sampled. */
  raioAmostraMm?: number
  /** How many times their spread the intensities may differ from those around the click. */
  tolerancia?: number
  /** 6, 18 or 26. */
  conectividade?: number
  /** Whether the region takes the place of the clicked piece within reach, is added to the segment, or taken from it. */
  modo?: 'substituir' | 'acrescentar' | 'remover'
  /** Stays within the slice that was clicked. */
  plano?: Plane | null
  bloqueados?: LockedIds
  /** Labels inside the segment, which keep their voxels unless these are taken away. */
  inner?: readonly number[]
  behind?: Behind
  /** Where there are lesions in it. */
  pieces?: Pieces
  /** Between the volume's lowest and highest intensity. */
  span?: number
}

export interface ClickSegmentResult {
  /** Voxels whose label changed. */
  alterados: number
  /** Voxels of the region. */
  voxels: number
  faixa: RobustRange
}

/** In standard deviations. */
const FURTHEST_NOISE = 2.5

/** Finds the structure around a place, given in voxels, by the intensities there, and writes it into a segment. */
export function cliqueParaSegmentar(
  volume: Float32Array,
  rotulos: Uint8Array,
  dims: Triple,
  pixDims: Triple,
  centro: Triple,
  alvo: number,
  opcoes: ClickSegmentOptions,
): ClickSegmentResult {
  const {
    raioMm,
    raioAmostraMm,
    tolerancia = 2.5,
    conectividade = 6,
    modo = 'substituir',
    plano,
    bloqueados,
    inner = [],
    behind = BACKGROUND,
    pieces = { labels: rotulos, ids: [alvo] },
    span = 0,
  } = opcoes
  const nothing = { alterados: 0, voxels: 0, faixa: { ...FAIXA_VAZIA } }
  const locked = tabelaBloqueio(bloqueados)
  const isUsable = isWritable(rotulos, dims, alvo, locked) && volume.length >= totalVoxels(dims)
  const clicked = centro.map(Math.round) as Triple
  const isInGrid = clicked.every((at, axis) => at >= 0 && at < dims[axis]!)
  if (!isUsable || !isInGrid || !(raioMm > 0)) return nothing
  const grid: Box = { from: [0, 0, 0], size: [...dims] }
  if (locked[rotulos[indexIn(grid, clicked)]!]) return nothing

  if (plano) {
    const axis = eixoDoPlano(plano)
    grid.from[axis] = clicked[axis]
    grid.size[axis] = 1
  }
  const within = (box: Box, mm: number) => boxAround(box, clicked, mm, pixDims)
  const visit = (box: Box, voxel: Visitor) => visitBox(box, dims, clicked, pixDims, voxel)

  const reach = within(grid, raioMm)
  const limit = squaredReach(raioMm)
  const finest = finestAxis(reach, pixDims)
  // Thick slices must not bring in what lies beside the structure.
  const size = pixDims[finest]
  const sampleMm = Math.max(size, Math.min(raioMm, raioAmostraMm ?? 2 * size))
  const near = within(reach, sampleMm)
  const samples = new Float32Array(totalVoxels(near.size))
  let count = 0
  visit(near, (voxel, mm2) => {
    if (mm2 <= squaredReach(sampleMm) && Number.isFinite(volume[voxel])) samples[count++] = volume[voxel]!
  })
  const noise = noiseIn(volume, dims, reach, finest, span / 100)
  const value = volume[indexIn({ from: [0, 0, 0], size: dims }, clicked)]!
  const tissue = tissueRange(samples.subarray(0, count), value, noise, tolerancia)
  const width = tissue.sup - tissue.inf
  if (!Number.isFinite(width) || value < tissue.inf - width || value > tissue.sup + width) {
    return { ...nothing, faixa: tissue }
  }
  // What lies around a structure that fills the reach begins beyond it.
  const beyond = within(grid, 1.5 * raioMm)
  const all = new Float32Array(totalVoxels(beyond.size))
  count = 0
  visit(beyond, (voxel, mm2) => {
    if (mm2 <= squaredReach(1.5 * raioMm) && Number.isFinite(volume[voxel])) all[count++] = volume[voxel]!
  })
  const around = all.subarray(0, count)
  const faixa = halfWayOut(tissue, around, Math.min(1, tolerancia / 2.5))
  if (isSpeck(volume, dims, clicked, reach, faixa, around)) return { ...nothing, faixa }

  const field = new Uint8Array(totalVoxels(reach.size))
  visit(reach, (voxel, mm2, at) => {
    const intensity = volume[voxel]!
    const isAlike = intensity >= faixa.inf && intensity <= faixa.sup
    if (isAlike && mm2 <= limit && !locked[rotulos[voxel]!]) field[at] = OPEN
  })
  const neighbours = vizinhanca3D(conectividade, reach.size)
  const voxels = flood(field, reach.size, neighbours, [indexIn(reach, clicked)])

  // On empty ground, or on what lies inside, nothing is replaced.
  const piece =
    modo === 'substituir' && pieceAt(pieces, dims, indexIn({ from: [0, 0, 0], size: dims }, clicked))
  const outdated = piece ? leftOut(field, reach.size, (voxel) => visit(reach, voxel), piece) : null
  const isOwn = tabelaBloqueio([alvo, ...inner])
  let alterados = 0
  visit(reach, (voxel, mm2, at) => {
    const before = rotulos[voxel]!
    let after = before
    if (field[at] !== FLOODED) {
      if (outdated?.[at] && mm2 <= limit) after = behind(voxel)
    } else if (modo === 'remover') {
      if (isOwn[before]) after = behind(voxel)
    } else if (!isOwn[before]) after = alvo
    if (after === before) return
    rotulos[voxel] = after
    alterados++
  })
  return { alterados, voxels, faixa }
}

/**
 * Of the box, what belongs to the clicked piece but not to the structure that was found. Another lesion may touch that
 * at a corner, where the flood didn't pass: what looks like it and hangs together with it stays.
 */
function leftOut(
  field: Uint8Array,
  size: Triple,
  visit: (voxel: Visitor) => void,
  piece: Uint8Array,
): Uint8Array {
  const alike = new Uint8Array(field.length)
  const found: number[] = []
  visit((voxel, _, at) => {
    if (!field[at] || !piece[voxel]) return
    alike[at] = OPEN
    if (field[at] === FLOODED) found.push(at)
  })
  flood(alike, size, vizinhanca3D(26, size), found)
  const outdated = new Uint8Array(field.length)
  visit((voxel, _, at) => {
    if (piece[voxel] && alike[at] !== FLOODED) outdated[at] = 1
  })
  return outdated
}

/**
 * Whether the range is that of most of what lies around, while the clicked voxel and its neighbours lean away from it
 * together, further than noise leads, and little else does: a structure too small to tell its own range. A voxel that
 * leans alone is a stray.
 */
function isSpeck(
  volume: Float32Array,
  dims: Triple,
  voxel: Triple,
  { from, size }: Box,
  { inf, sup, dispersao }: RobustRange,
  around: Float32Array,
): boolean {
  const alike = around.filter((value) => value >= inf && value <= sup).sort()
  if (2 * alike.length < around.length) return false
  const usual = medianaOrdenada(alike, alike.length)
  const at = indexIn({ from: [0, 0, 0], size: dims }, voxel)
  const side = Math.sign(volume[at]! - usual)
  const lean = (value: number) => (side * (value - usual)) / dispersao
  const leaning = around.filter((value) => lean(value) > FURTHEST_NOISE).length
  if (!(lean(volume[at]!) > FURTHEST_NOISE) || leaning >= LEAST_AROUND * around.length) return false
  const neighbours = [1, dims[0], dims[0] * dims[1]].flatMap((step, axis) => {
    const place = voxel[axis]! - from[axis]!
    return [...(place > 0 ? [at - step] : []), ...(place < size[axis]! - 1 ? [at + step] : [])]
  })
  const together = neighbours.reduce((sum, each) => sum + lean(volume[each]!), 0)
  return together > FURTHEST_NOISE * Math.sqrt(neighbours.length)
}

/** The one with the smallest voxels, of those that the box has more than one along. */
function finestAxis({ size }: Box, pixDims: Triple): 0 | 1 | 2 {
  const axes = ([0, 1, 2] as const).filter((axis) => size[axis] > 1)
  return axes.sort((a, b) => pixDims[a] - pixDims[b])[0] ?? 0
}

/**
 * How much neighbours along an axis differ, as a standard deviation. The steepest quarter may be borders. Where hardly
 * any differ, the steps in which intensities are stored count, unless those are contrasts: larger than `mostStep`.
 */
function noiseIn(volume: Float32Array, dims: Triple, { from, size }: Box, axis: 0 | 1 | 2, mostStep: number) {
  const next = [1, dims[0], dims[0] * dims[1]][axis]!
  const pairs: Box = { from, size: [...size] }
  pairs.size[axis]--
  const all = new Float32Array(totalVoxels(pairs.size))
  let count = 0
  visitBox(pairs, dims, from, [1, 1, 1], (voxel) => {
    const difference = Math.abs(volume[voxel + next]! - volume[voxel]!)
    if (Number.isFinite(difference)) all[count++] = difference
  })
  const differences = all.subarray(0, count).sort()
  const flat = differences.subarray(0, Math.ceil(0.75 * count))
  const mean = flat.reduce((sum, difference) => sum + difference, 0) / Math.max(1, flat.length)
  const step = differences.find((difference) => difference > 0) ?? 0
  return Math.max(1.374 * mean, Math.min(step, mostStep) / 2)
}

interface Box {
  from: Triple
  size: Triple
}

/** Gets a voxel's index in the grid, its squared distance from the click, and its index in the box. */
type Visitor = (voxel: number, mm2: number, at: number) => void

function indexIn({ from, size }: Box, [x, y, z]: Triple): number {
  return x - from[0] + size[0] * (y - from[1] + size[1] * (z - from[2]))
}

/** The part of a box that lies within so many mm of a voxel in it. */
function boxAround({ from, size }: Box, voxel: Triple, mm: number, pixDims: Triple): Box {
  const first = from.map((start, i) => Math.max(start, Math.floor(voxel[i]! - mm / pixDims[i]!))) as Triple
  const end = from.map((start, i) => Math.min(start + size[i]!, Math.ceil(voxel[i]! + mm / pixDims[i]!) + 1))
  return { from: first, size: end.map((last, i) => last - first[i]!) as Triple }
}

function visitBox({ from, size }: Box, dims: Triple, centre: Triple, pixDims: Triple, visit: Visitor) {
  let at = 0
  for (let z = from[2]; z < from[2] + size[2]; z++) {
    const z2 = ((z - centre[2]) * pixDims[2]) ** 2
    for (let y = from[1]; y < from[1] + size[1]; y++) {
      const y2 = ((y - centre[1]) * pixDims[1]) ** 2
      const row = dims[0] * (y + dims[1] * z)
      for (let x = from[0]; x < from[0] + size[0]; x++) {
        visit(row + x, ((x - centre[0]) * pixDims[0]) ** 2 + y2 + z2, at++)
      }
    }
  }
}
