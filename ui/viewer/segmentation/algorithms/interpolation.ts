import type { Triple } from '../../../../shared/imaging'
import { rotularComponentes } from './components'
import { edtQuadrada, INF_DT, meioVoxel } from './distances'
import { centreOf, type Drawing, drawingsOn, enclosedIn, maskIn, outlinesOf, partAround } from './drawings'
import { gapsBetween, type Link } from './gaps'
import { isWritable, type LockedIds, tabelaBloqueio } from './labels'
import type { Pieces } from './pieces'
import { slicesAcross } from './slices'

/** How far each pixel of a slice lies from the mask's border: negative inside, never more than the slice's diagonal. */
export function sdfFatia(
  mask: Uint8Array,
  na: number,
  nb: number,
  pa: number,
  pb: number,
  campo: Float32Array,
  saida: Float32Array,
) {
  const half = meioVoxel([pa, pb])
  const diagonal = Math.hypot(na * pa, nb * pb)
  for (const side of [0, 1]) {
    for (let i = 0; i < mask.length; i++) campo[i] = (mask[i] ? 1 : 0) === side ? INF_DT : 0
    edtQuadrada(campo, [na, nb, 1], [pa, pb, 1])
    for (let i = 0; i < mask.length; i++) {
      if ((mask[i] ? 1 : 0) !== side) continue
      const distance = Math.min(diagonal, Math.sqrt(campo[i]!) - half)
      saida[i] = side ? -distance : distance
    }
  }
}

/**
 * Fills a segment between the slices on which it is drawn: the shape changes evenly from one drawing to the next, and
 * moves along with its centre. Answers how many slices gained a voxel.
 */
export function preencherEntreFatias(
  rotulos: Uint8Array,
  dims: Triple,
  pixDims: Triple,
  alvo: number,
  eixo: 0 | 1 | 2,
  bloqueados: LockedIds = [],
  { labels, ids }: Pieces = { labels: rotulos, ids: [alvo] },
): number {
  if (!isWritable(rotulos, dims, alvo, tabelaBloqueio(bloqueados))) return 0
  const slices = slicesAcross(dims, eixo)
  const pixelMm = pixDims.filter((_, axis) => axis !== eixo) as [number, number]
  const drawings = outlinesOf(labels, ids, slices)
  const stays = tabelaBloqueio([...bloqueados, ...ids])
  const others = [...stays.keys()].filter((id) => id > 0 && !stays[id])
  const whole = { left: 0, top: 0, width: slices.size[0], height: slices.size[1] }
  /** What drawings enclose, of the slices that are looked at. */
  const open = new Map<number, Uint8Array | null>()
  const openOn = (slice: number) => {
    if (!open.has(slice)) {
      const rims = drawings.filter((one) => one.slice === slice && one.enclosed.length > 0)
      open.set(slice, rims.length ? enclosedIn(whole, rims, slices.size[0]) : null)
    }
    return open.get(slice)
  }
  const filled = new Set<number>()
  for (const links of gapsBetween(drawings, alvo, slices.size, pixelMm, pixDims[eixo])) {
    const shapeOn = shapesBetween(links, slices.size)
    for (let slice = links[0]!.lower.slice + 1; slice < links[0]!.upper.slice; slice++) {
      const isOpen = openOn(slice)
      const shape = shapeOn(slice)
      const inside = drawnInside(shape, () => drawingsOn(rotulos, others, slices, slice))
      for (const at of shape.positions) {
        const voxel = slices.voxels[at]! + slice * slices.step
        if (stays[rotulos[voxel]!] || isOpen?.[at] || inside.has(at)) continue
        rotulos[voxel] = alvo
        filled.add(slice)
      }
    }
  }
  return filled.size
}

/** What lies between drawings on a slice. */
interface Shape {
  /** Without its holes. */
  positions: number[]
  /** Null where there are none. */
  isHole: ((at: number) => boolean) | null
  isAround: (at: number) => boolean
}

/** The positions of what others drew there, such as a necrosis, that lies more in the holes than around the shape. */
function drawnInside({ isHole, isAround }: Shape, others: () => Drawing[]): Set<number> {
  if (!isHole) return new Set()
  const isInside = ({ pixels }: Drawing) => pixels.filter(isHole).length > pixels.filter(isAround).length
  return new Set(others().flatMap((one) => (isInside(one) ? [...one.pixels] : [])))
}

/** Answers the shape on any slice between. */
function shapesBetween(links: readonly Link[], size: Triple): (slice: number) => Shape {
  const [columns, rows] = size
  const lower = [...new Set(links.map((link) => link.lower))]
  const upper = [...new Set(links.map((link) => link.upper))]
  const [from, to] = [centreOf(lower, columns), centreOf(upper, columns)]
  const [a, b] = [to[0] - from[0], to[1] - from[1]]
  const [moveA, moveB] = Math.abs(a) > 0.5 || Math.abs(b) > 0.5 ? [a, b] : [0, 0]
  // Each shape is looked up where it was before it moved.
  const around = [1 + Math.ceil(Math.abs(moveA)), 1 + Math.ceil(Math.abs(moveB))] as const
  const part = partAround([...lower, ...upper], around, size)
  const { left, top, width, height } = part
  const beyond = Math.hypot(columns, rows)
  const grid: Triple = [width, height, 1]
  const between = (masks: Uint8Array[]) => {
    const [before, after] = masks.map((mask): Distance => {
      const distances = new Float32Array(mask.length)
      // In pixels, whatever their sizes.
      sdfFatia(mask, width, height, 1, 1, new Float32Array(mask.length), distances)
      return (a, b) => (a < 0 || b < 0 || a >= width || b >= height ? beyond : distances[a + width * b]!)
    }) as [Distance, Distance]
    return (a: number, b: number, way: number) => {
      const first = before(Math.round(a - way * moveA), Math.round(b - way * moveB))
      const last = after(Math.round(a + (1 - way) * moveA), Math.round(b + (1 - way) * moveB))
      return (1 - way) * first + way * last <= 0
    }
  }
  const isWithin = between([lower, upper].map((drawings) => maskIn(part, drawings, columns)))
  const [below, above] = [lower, upper].map((drawings) => enclosedIn(part, drawings, columns)) as [
    Uint8Array,
    Uint8Array,
  ]
  const hasHoles = below.includes(1) || above.includes(1)
  const isHole = hasHoles ? between([withLone(below, above, grid), withLone(above, below, grid)]) : null

  return (slice) => {
    const way = (slice - lower[0]!.slice) / (upper[0]!.slice - lower[0]!.slice)
    const positions: number[] = []
    for (let b = 0; b < height; b++) {
      for (let a = 0; a < width; a++) {
        if (isWithin(a, b, way) && !isHole?.(a, b, way)) positions.push(left + a + columns * (top + b))
      }
    }
    const at = (isThere: typeof isWithin) => (position: number) =>
      isThere((position % columns) - left, Math.floor(position / columns) - top, way)
    return { positions, isHole: isHole && at(isHole), isAround: at((...place) => !isWithin(...place)) }
  }
}

/** Holes, and those of the other drawings that end before they reach one: these stay open all the way. */
function withLone(holes: Uint8Array, others: Uint8Array, grid: Triple): Uint8Array {
  const { marca, tamanhos } = rotularComponentes(others, grid, 1, 6)
  const goesOn = new Uint8Array(tamanhos.length + 1)
  for (let i = 0; i < holes.length; i++) if (holes[i]) goesOn[marca[i]!] = 1
  return holes.map((isHole, i) => (isHole || (marca[i] && !goesOn[marca[i]!]) ? 1 : 0))
}

type Distance = (a: number, b: number) => number
