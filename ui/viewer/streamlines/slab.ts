/*
 * Cuts streamlines with a slab around one slice of a volume and gives the pieces inside it as flat
 * strokes, grouped by colour. A tractogram has to match the volume's grid before it is prepared:
 * its points are then turned into voxel coordinates, and each streamline gets a box and its places
 * in blocks of slices. Every cut reads that preparation without changing it: blocks give the
 * candidates, boxes rule out more of them, and what remains is clipped piece by piece. When there
 * are too many pieces, the cut is made again with fewer streamlines.
 */
import type { Affine, Tractogram, Triple } from '../../../shared/imaging'
import { AXES, type Plane, type PlaneGeometry } from '../kit/plane'
import { paintDirection } from './direction'
import { inverterAfim } from './geometry'

/** Pieces of one plane. */
export const TETO_SEGMENTOS_PADRAO = 60_000
/** Slices are looked up in blocks of so many. */
const BLOCO_DE_CORTES = 16
/** Of each channel: more would only make more strokes. */
const NIVEIS_DE_COR = 8
/** In millimetres, or as a share: more than numbers lose on the way into a file. */
const TOLERANCIA_AFIM = 0.01

/** Why a tractogram doesn't lie where the volume does. */
export type Misalignment =
  | { motivo: 'volume_sem_afim' | 'volume_afim_singular' | 'tracto_sem_afim' }
  | { motivo: 'dims_diferentes'; dimsVolume: Triple; dimsTracto: Triple }
  | { motivo: 'afim_diferente'; maiorDiferenca: number }

interface Grid {
  dims: Triple
  pixDims: Triple
  afim: Affine
}

/** Streamlines in a volume's voxels, with what finds those near a slice. */
export interface SliceTracts {
  dims: Triple
  pixDims: Triple
  nFeixes: number
  nPontos: number
  /** Of each point; the centre of a voxel has whole coordinates. */
  voxels: Float32Array
  /** The tractogram's own. */
  mundo: Float32Array
  offsets: Uint32Array
  /** For each streamline the least x, y and z, then the greatest. */
  caixas: Float32Array
  /** For each axis which streamlines reach each block of slices. */
  blocos: [SliceBlocks, SliceBlocks, SliceBlocks]
  msPreparo: number
  bytes: number
}

/**
 * The streamlines of block b stand in `feixes` from `inicio[b]` up to, but without, `inicio[b +
 * 1]`.
 */
interface SliceBlocks {
  inicio: Uint32Array
  /** Ascending within each block. */
  feixes: Uint32Array
}

/**
 * The first reason found is the one given, and later checks rely on earlier ones: matrices are
 * only compared once both are known to hold twelve finite numbers. Sizes are compared only if the
 * tractogram names its own.
 */
export function conferirAlinhamento(tracto: Tractogram, { dims, afim }: Grid): Misalignment | null {
  const volume = afim.slice(0, 3).flat()
  if (!volume.every(Number.isFinite)) return { motivo: 'volume_sem_afim' }
  if (!inverterAfim(afim)) return { motivo: 'volume_afim_singular' }
  const own = tracto.afim
  if (!own || own.length < 12 || !own.every(Number.isFinite)) return { motivo: 'tracto_sem_afim' }
  if (tracto.dims?.some((count, axis) => count !== dims[axis])) {
    return { motivo: 'dims_diferentes', dimsVolume: dims, dimsTracto: tracto.dims }
  }
  // Compares entry by entry, so one limit serves for shares and millimetres alike: a shift of
  // 0.004 passes, one of 0.02 doesn't.
  const maiorDiferenca = Math.max(...volume.map((entry, i) => Math.abs(entry - own[i]!)))
  return maiorDiferenca > TOLERANCIA_AFIM ? { motivo: 'afim_diferente', maiorDiferenca } : null
}

/** For a tractogram that is aligned with the volume. */
export function prepararTratosEmCorte(tracto: Tractogram, { dims, pixDims, afim }: Grid): SliceTracts {
  const begun = performance.now()
  const { pontos: mundo, offsets } = tracto
  const nFeixes = Math.max(0, Math.min(tracto.n, offsets.length - 1))
  const nPontos = offsets[nFeixes] ?? 0
  // There is an inverse only if `conferirAlinhamento` found nothing wrong with the volume's
  // matrix, so that has to be asked first.
  const m = inverterAfim(afim)!
  const voxels = new Float32Array(3 * nPontos)
  for (let i = 0; i < voxels.length; i += 3) {
    const x = mundo[i]!
    const y = mundo[i + 1]!
    const z = mundo[i + 2]!
    voxels[i] = m[0]! * x + m[1]! * y + m[2]! * z + m[3]!
    voxels[i + 1] = m[4]! * x + m[5]! * y + m[6]! * z + m[7]!
    voxels[i + 2] = m[8]! * x + m[9]! * y + m[10]! * z + m[11]!
  }
  const caixas = boxesOf(voxels, offsets, nFeixes)
  const blocos = dims.map((count, axis) =>
    montarBlocos(caixas, nFeixes, axis, count),
  ) as SliceTracts['blocos']
  // Only what was made here is counted. `mundo` and `offsets` are the tractogram's own arrays, so
  // they must not change while this is in use.
  const arrays = [voxels, caixas, ...blocos.flatMap(({ inicio, feixes }) => [inicio, feixes])]
  return {
    dims,
    pixDims,
    nFeixes,
    nPontos,
    voxels,
    mundo,
    offsets,
    caixas,
    blocos,
    msPreparo: performance.now() - begun,
    bytes: arrays.reduce((sum, { byteLength }) => sum + byteLength, 0),
  }
}

function boxesOf(voxels: Float32Array, offsets: Uint32Array, lines: number): Float32Array {
  const boxes = new Float32Array(6 * lines)
  for (let line = 0; line < lines; line++) {
    const box = 6 * line
    // A streamline without any finite point keeps this inverted box, by which `montarBlocos` knows
    // to leave it out.
    boxes.fill(Infinity, box, box + 3)
    boxes.fill(-Infinity, box + 3, box + 6)
    for (let i = 3 * offsets[line]!; i < 3 * offsets[line + 1]!; i += 3) {
      if (!Number.isFinite(voxels[i]! + voxels[i + 1]! + voxels[i + 2]!)) continue
      for (let axis = 0; axis < 3; axis++) {
        const at = voxels[i + axis]!
        if (at < boxes[box + axis]!) boxes[box + axis] = at
        if (at > boxes[box + 3 + axis]!) boxes[box + 3 + axis] = at
      }
    }
  }
  return boxes
}

/**
 * Works in two rounds over the same `reach`: the first counts how many streamlines each block
 * gets, the second puts them in their places. With 40 slices there are 3 blocks, and a streamline
 * from 14.2 to 33 stands in blocks 0, 1 and 2.
 */
function montarBlocos(boxes: Float32Array, lines: number, axis: number, slices: number): SliceBlocks {
  const count = Math.max(1, Math.ceil(slices / BLOCO_DE_CORTES))
  /** First and last block of a streamline; none when it lies beside the volume. */
  const reach = (line: number): [number, number] => {
    const low = boxes[6 * line + axis]!
    const high = boxes[6 * line + 3 + axis]!
    // The empty range makes both loops below skip the streamline.
    if (!(low <= high) || high < 0 || low > slices - 1) return [0, -1]
    const last = Math.floor(Math.min(slices - 1, high) / BLOCO_DE_CORTES)
    return [Math.floor(Math.max(0, low) / BLOCO_DE_CORTES), Math.min(count - 1, last)]
  }
  const inicio = new Uint32Array(count + 1)
  for (let line = 0; line < lines; line++) {
    const [first, last] = reach(line)
    // Counted one place further on, so that the running sum turns the counts into the beginnings
    // of the blocks.
    for (let block = first; block <= last; block++) inicio[block + 1]!++
  }
  for (let block = 0; block < count; block++) inicio[block + 1]! += inicio[block]!
  // A copy moves on while the blocks are filled; `inicio` has to keep the beginnings.
  const next = inicio.slice()
  const feixes = new Uint32Array(inicio[count]!)
  for (let line = 0; line < lines; line++) {
    const [first, last] = reach(line)
    for (let block = first; block <= last; block++) feixes[next[block]!++] = line
  }
  return { inicio, feixes }
}

export interface SliceSegmentOptions {
  plano: Plane
  /**
   * Rounded down and kept within the volume.
   */
  corte: number
  /**
   * Zero or less leaves a slab without thickness, which pieces that cross the slice still meet in
   * a point.
   */
  espessuraMm: number
  escala: Pick<PlaneGeometry, 'ax' | 'ay' | 'unitsW' | 'unitsH'>
  /** One colour for all; by their direction without it. */
  cor?: readonly [number, number, number]
  /** 1 for each streamline that is shown. */
  marcados?: Uint8Array
  teto: number
}

/** What passes through a slab around a slice, in display units from the middle of the slice. */
export interface SliceSegments {
  /** x and y of both ends. */
  coords: Float32Array
  nSegmentos: number
  /** Pieces of one colour stand one behind the other. */
  faixas: { r: number; g: number; b: number; inicio: number; fim: number }[]
  /** Every how many streamlines one is drawn. */
  passo: number
}

/**
 * The first try takes every streamline and stops once it has more than `teto` pieces. What it had
 * seen by then gives an estimate for all: 60,010 pieces from 200 of 1,000 candidates make 300,050,
 * so with a limit of 60,000 every sixth streamline is taken. The second try stops at the same
 * limit.
 */
export function segmentosNoCorte(preparo: SliceTracts, options: SliceSegmentOptions): SliceSegments {
  const first = collect(preparo, options, 1)
  if (!first.isFull) return sorted(first, 1)
  const estimate = first.examined
    ? (first.count * candidates(preparo, options)) / first.examined
    : first.count
  const passo = Math.max(2, Math.ceil(estimate / options.teto))
  return sorted(collect(preparo, options, passo), passo)
}

interface Collected {
  coords: Float32Array
  buckets: Uint16Array
  count: number
  examined: number
  isFull: boolean
}

/**
 * The slab in voxels along the slice axis, and the blocks it touches. With voxels of 1 mm, 2 mm
 * around slice 32 reach from 31 to 33, which is blocks 1 and 2.
 */
function slabOf({ dims, pixDims, blocos }: SliceTracts, { plano, corte, espessuraMm }: SliceSegmentOptions) {
  const axis = AXES[plano].slice
  const slices = dims[axis]
  const middle = Math.max(0, Math.min(slices - 1, Math.floor(corte)))
  const half = (espessuraMm > 0 ? espessuraMm : 0) / pixDims[axis] / 2
  const [low, high] = [middle - half, middle + half]
  const blocks = blocos[axis]
  // `inicio` has one entry more than there are blocks.
  const last = blocks.inicio.length - 2
  const blockOf = (slice: number) => Math.min(last, Math.floor(Math.max(0, slice) / BLOCO_DE_CORTES))
  return { axis, low, high, blocks, first: blockOf(low), last: blockOf(Math.min(slices - 1, high)), blockOf }
}

/** Streamlines near the slab, each once. */
function candidates(preparo: SliceTracts, options: SliceSegmentOptions): number {
  let count = 0
  visit(preparo, options, () => {
    count++
    return true
  })
  return count
}

/** A streamline that reaches several blocks is visited in the first one. */
function visit(preparo: SliceTracts, options: SliceSegmentOptions, take: (line: number) => boolean) {
  const { axis, blocks, first, last, blockOf } = slabOf(preparo, options)
  for (let block = first; block <= last; block++) {
    for (let i = blocks.inicio[block]!; i < blocks.inicio[block + 1]!; i++) {
      const line = blocks.feixes[i]!
      // Its first block may lie before the slab: a streamline in blocks 0 to 2 is taken in block 1
      // when the slab begins there, and passed over in block 2. When `take` returns false, the
      // whole visit ends.
      if (Math.max(first, blockOf(preparo.caixas[6 * line + axis]!)) === block && !take(line)) return
    }
  }
}

function collect(preparo: SliceTracts, options: SliceSegmentOptions, passo: number): Collected {
  const { voxels, mundo, offsets, caixas, dims } = preparo
  const { escala, cor, marcados, teto, plano } = options
  const { column, row } = AXES[plano]
  const { axis, low, high } = slabOf(preparo, options)
  const lastRow = dims[row] - 1
  const { ax, ay, unitsW, unitsH } = escala
  const colour = cor ? [...cor] : [0, 0, 0]
  const found: Collected = {
    coords: new Float32Array(4096),
    buckets: new Uint16Array(1024),
    count: 0,
    examined: 0,
    isFull: false,
  }

  visit(preparo, options, (line) => {
    found.examined++
    // Goes by the streamline's own number, not by its place among the candidates, so neighbouring
    // slices draw the same ones for the same `passo`.
    if (line % passo !== 0 || marcados?.[line] === 0) return true
    // A block spans 16 slices, so many of its streamlines may still miss the slab.
    if (caixas[6 * line + axis]! > high || caixas[6 * line + 3 + axis]! < low) return true
    for (let i = 3 * offsets[line]!; i + 3 < 3 * offsets[line + 1]!; i += 3) {
      const from = voxels[i + axis]!
      const along = voxels[i + 3 + axis]! - from
      let begin = 0
      let end = 1
      // A piece that runs along the slice lies inside as a whole or not at all; dividing by
      // `along` would give no useful share.
      if (Math.abs(along) < 1e-9) {
        if (!(from >= low && from <= high)) continue
      } else {
        // Shares of the way at which the piece crosses the two faces. From 28 to 32 with a slab
        // from 29 to 31 they are 0.25 and 0.75. A piece that runs downwards meets the upper face
        // first, hence the smaller and the larger of both.
        const a = (low - from) / along
        const b = (high - from) / along
        begin = Math.max(0, Math.min(a, b))
        end = Math.min(1, Math.max(a, b))
        // Also where an end is nowhere.
        if (!(begin <= end)) continue
      }
      const x = voxels[i + column]!
      const y = voxels[i + row]!
      const dx = voxels[i + 3 + column]! - x
      const dy = voxels[i + 3 + row]! - y
      if (!Number.isFinite(dx + dy)) continue
      if (found.count === found.buckets.length) enlarge(found)
      const at = 4 * found.count
      // The half moves from a voxel's centre to its edge, since centres have whole coordinates.
      // Rows are counted from the other end, because y grows downwards in the picture. With `ax` 2
      // and `unitsW` 200, x = 0 comes to −99.
      found.coords[at] = (x + begin * dx + 0.5) * ax - unitsW / 2
      found.coords[at + 1] = (lastRow - y - begin * dy + 0.5) * ay - unitsH / 2
      found.coords[at + 2] = (x + end * dx + 0.5) * ax - unitsW / 2
      found.coords[at + 3] = (lastRow - y - end * dy + 0.5) * ay - unitsH / 2
      if (!cor) {
        const [ox, oy, oz] = [mundo[i]!, mundo[i + 1]!, mundo[i + 2]!]
        // The direction is that of the whole piece in the body, not in voxels, whose axes may be
        // turned or of unequal size.
        paintDirection(colour, 0, mundo[i + 3]! - ox, mundo[i + 4]! - oy, mundo[i + 5]! - oz)
      }
      // Three levels from 0 to 7 make one number below 512: pure red gives 448. A fixed colour is
      // rounded to these levels as well.
      found.buckets[found.count++] = 64 * nivel(colour[0]!) + 8 * nivel(colour[1]!) + nivel(colour[2]!)
    }
    // Looked at after a whole streamline, so the count may pass the limit by the pieces of one.
    found.isFull = found.count > teto
    return !found.isFull
  })
  return found
}

/**
 * Both arrays double together, as `collect` looks only at the length of `buckets` and counts on
 * four coordinates for each entry. The object stays the same, but its arrays are new, so neither
 * may be held on to across a call.
 */
function enlarge(found: Collected) {
  const coords = new Float32Array(2 * found.coords.length)
  coords.set(found.coords)
  const buckets = new Uint16Array(2 * found.buckets.length)
  buckets.set(found.buckets)
  Object.assign(found, { coords, buckets })
}

/** By their colours, so that each needs one stroke. */
function sorted({ coords, buckets, count }: Collected, passo: number): SliceSegments {
  const starts = new Uint32Array(NIVEIS_DE_COR ** 3 + 1)
  for (let i = 0; i < count; i++) starts[buckets[i]! + 1]!++
  for (let bucket = 0; bucket + 1 < starts.length; bucket++) starts[bucket + 1]! += starts[bucket]!
  const faixas = []
  // The ranges have to be read before the pieces are moved, since that pushes each entry of
  // `starts` on to the end of its colour.
  for (let bucket = 0; bucket + 1 < starts.length; bucket++) {
    const [inicio, fim] = [starts[bucket]!, starts[bucket + 1]!]
    if (inicio === fim) continue
    const [r, g, b] = [doNivel(bucket >> 6), doNivel((bucket >> 3) & 7), doNivel(bucket & 7)]
    faixas.push({ r, g, b, inicio, fim })
  }
  const ordered = new Float32Array(4 * count)
  for (let i = 0; i < count; i++) {
    const at = 4 * starts[buckets[i]!]!++
    for (let part = 0; part < 4; part++) ordered[at + part] = coords[4 * i + part]!
  }
  return { coords: ordered, nSegmentos: count, faixas, passo }
}

/**
 * Rounds to the nearest of the eight levels, and `doNivel` leads back to a byte: 128 becomes level
 * 4, which is drawn as 146.
 */
function nivel(byte: number): number {
  return Math.max(0, Math.min(NIVEIS_DE_COR - 1, Math.round((byte / 255) * (NIVEIS_DE_COR - 1))))
}

function doNivel(level: number): number {
  return Math.round((level * 255) / (NIVEIS_DE_COR - 1))
}

/** The largest voxel size, so that no streamline falls between two slices. */
export function espessuraPadraoMm(pixDims: Readonly<Triple>): number {
  const sizes = pixDims.filter((size) => size > 0 && size < Infinity)
  // Kept between 0.5 and 10 mm, and 1 mm when no size is usable. The result has one decimal: sizes
  // of 1, 1 and 2.34 give 2.3.
  const largest = Math.max(0.5, Math.min(10, sizes.length ? Math.max(...sizes) : 1))
  return Math.round(largest * 10 + 1e-9) / 10
}
