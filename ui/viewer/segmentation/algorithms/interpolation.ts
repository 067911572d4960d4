import type { Triple } from '../../../../shared/imaging'
import { edtQuadrada, INF_DT, meioVoxel } from './distances'
import { isWritable, type LockedIds, tabelaBloqueio, totalVoxels } from './labels'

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

/** How the slices across an axis lie in the label array: pixel (a, b) of slice s at s·across + a·alongA + b·alongB. */
interface Slicing {
  count: number
  na: number
  nb: number
  across: number
  alongA: number
  alongB: number
}

/** A slice on which the segment is drawn. */
interface Drawing {
  slice: number
  distances: Float32Array
  /** Its centre. */
  a: number
  b: number
}

/**
 * Fills a segment between the slices on which it is drawn: the shape changes evenly from one drawing to the next, and
 * moves along with its centre. Answers how many slices gained a voxel.
 */
export function preencherEntreFatias(
  rotulos: Uint8Array,
  dims: Triple,
  alvo: number,
  eixo: 0 | 1 | 2,
  bloqueados?: LockedIds,
): number {
  const locked = tabelaBloqueio(bloqueados)
  if (!isWritable(rotulos, dims, alvo, locked)) return 0
  const slicing = slicingAcross(eixo, dims)
  const drawn = drawnSlices(rotulos, totalVoxels(dims), alvo, slicing)
  let filled = 0
  let to: Drawing | undefined
  for (const [i, end] of drawn.entries()) {
    const start = drawn[i - 1]
    if (start === undefined || end - start === 1) continue
    const from: Drawing = to?.slice === start ? to : drawingOn(rotulos, alvo, slicing, start)
    to = drawingOn(rotulos, alvo, slicing, end)
    for (let slice = start + 1; slice < end; slice++) {
      if (fillSlice(rotulos, alvo, locked, slicing, slice, from, to)) filled++
    }
  }
  return filled
}

function slicingAcross(axis: 0 | 1 | 2, dims: Triple): Slicing {
  const strides = [1, dims[0], dims[0] * dims[1]] as const
  const [a, b] = ([0, 1, 2] as const).filter((other) => other !== axis) as [0 | 1, 1 | 2]
  return {
    count: dims[axis],
    na: dims[a],
    nb: dims[b],
    across: strides[axis],
    alongA: strides[a],
    alongB: strides[b],
  }
}

function drawnSlices(labels: Uint8Array, n: number, alvo: number, { across, count }: Slicing): number[] {
  const isDrawn = new Uint8Array(count)
  for (let i = 0; i < n; i++) if (labels[i] === alvo) isDrawn[Math.floor(i / across) % count] = 1
  return [...isDrawn.keys()].filter((slice) => isDrawn[slice])
}

function drawingOn(labels: Uint8Array, alvo: number, slicing: Slicing, slice: number): Drawing {
  const { na, nb, across, alongA, alongB } = slicing
  const mask = new Uint8Array(na * nb)
  let [count, sumA, sumB] = [0, 0, 0]
  for (let b = 0; b < nb; b++) {
    for (let a = 0; a < na; a++) {
      if (labels[slice * across + a * alongA + b * alongB] !== alvo) continue
      mask[a + na * b] = 1
      count++
      sumA += a
      sumB += b
    }
  }
  const distances = new Float32Array(mask.length)
  // In pixels, whatever their sizes.
  sdfFatia(mask, na, nb, 1, 1, new Float32Array(mask.length), distances)
  return { slice, distances, a: sumA / count, b: sumB / count }
}

/** Answers whether a voxel changed. */
function fillSlice(
  labels: Uint8Array,
  alvo: number,
  locked: Uint8Array,
  { na, nb, across, alongA, alongB }: Slicing,
  slice: number,
  from: Drawing,
  to: Drawing,
): boolean {
  const way = (slice - from.slice) / (to.slice - from.slice)
  const moves = Math.abs(to.a - from.a) > 0.5 || Math.abs(to.b - from.b) > 0.5
  const [moveA, moveB] = moves ? [to.a - from.a, to.b - from.b] : [0, 0]
  const beyond = Math.hypot(na, nb)
  const distanceAt = (distances: Float32Array, a: number, b: number) =>
    a < 0 || b < 0 || a >= na || b >= nb ? beyond : distances[a + na * b]!

  let changed = false
  for (let b = 0; b < nb; b++) {
    const fromB = Math.round(b - way * moveB)
    const toB = Math.round(b + (1 - way) * moveB)
    for (let a = 0; a < na; a++) {
      const before = distanceAt(from.distances, Math.round(a - way * moveA), fromB)
      const after = distanceAt(to.distances, Math.round(a + (1 - way) * moveA), toB)
      if ((1 - way) * before + way * after > 0) continue
      const at = slice * across + a * alongA + b * alongB
      const label = labels[at]!
      if (label === alvo || locked[label]) continue
      labels[at] = alvo
      changed = true
    }
  }
  return changed
}
