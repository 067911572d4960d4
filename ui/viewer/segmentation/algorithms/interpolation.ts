import type { Triple } from '../../../../shared/imaging'
import { edtQuadrada, INF_DT, meioVoxel } from './distances'
import { isWritable, type LockedIds, tabelaBloqueio, totalVoxels } from './labels'
import { type Slices, slicesAcross } from './slices'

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
  const slices = slicesAcross(dims, eixo)
  const drawn = drawnSlices(rotulos, totalVoxels(dims), alvo, slices)
  let filled = 0
  let to: Drawing | undefined
  for (const [i, end] of drawn.entries()) {
    const start = drawn[i - 1]
    if (start === undefined || end - start === 1) continue
    const from: Drawing = to?.slice === start ? to : drawingOn(rotulos, alvo, slices, start)
    to = drawingOn(rotulos, alvo, slices, end)
    for (let slice = start + 1; slice < end; slice++) {
      if (fillSlice(rotulos, alvo, locked, slices, slice, from, to)) filled++
    }
  }
  return filled
}

function drawnSlices(labels: Uint8Array, n: number, alvo: number, { step, count }: Slices): number[] {
  const isDrawn = new Uint8Array(count)
  for (let i = 0; i < n; i++) if (labels[i] === alvo) isDrawn[Math.floor(i / step) % count] = 1
  return [...isDrawn.keys()].filter((slice) => isDrawn[slice])
}

function drawingOn(
  labels: Uint8Array,
  alvo: number,
  { size: [na, nb], voxels, step }: Slices,
  slice: number,
): Drawing {
  const mask = new Uint8Array(voxels.length)
  let [count, sumA, sumB] = [0, 0, 0]
  for (let at = 0; at < mask.length; at++) {
    if (labels[voxels[at]! + slice * step] !== alvo) continue
    mask[at] = 1
    count++
    sumA += at % na
    sumB += Math.floor(at / na)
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
  { size: [na, nb], voxels, step }: Slices,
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
      const at = voxels[a + na * b]! + slice * step
      const label = labels[at]!
      if (label === alvo || locked[label]) continue
      labels[at] = alvo
      changed = true
    }
  }
  return changed
}
