import type { Triple } from '../../../../shared/imaging'
import { nextTurn } from '../../../../shared/turns'
import { totalVoxels } from './labels'
import { isInside, montarVizinhanca, type Neighbourhood } from './neighbours'
import { FilaPrioridade } from './queue'
import { wordsOf } from './words'

export interface GrowthOptions {
  /** 6 grows through faces; any other number through edges and corners too. */
  conectividade?: number
  /** Where it is 0 nothing grows, and no seed counts. */
  mascara?: Uint8Array
  /** The largest step of intensity that is crossed. */
  custoMaximo?: number
  maxVoxels?: number
  signal?: AbortSignal
}

export interface Growth {
  /** 0 where nothing arrived. */
  rotulos: Uint8Array
  /** How many voxels were labelled. */
  iteracoes: number
}

/** What an entry of the queue takes. */
const ENTRY_BYTES = 13
/** Long enough to get on, short enough for the page to go on drawing. */
const SLICE_MS = 30
/** Between two looks at the clock. */
const STEPS = 2048

/**
 * Grows labelled seeds against one another, always across the smallest step of intensity at the border of any region,
 * until they meet. Through a whole head that takes many seconds: the page goes on meanwhile. The seeds are read before
 * it first does, so they may change. Once the signal is aborted, the promise is rejected with its reason.
 */
export async function crescerDeSementes(
  volume: ArrayLike<number>,
  sementes: Uint8Array,
  dims: Triple,
  opcoes: GrowthOptions = {},
): Promise<Growth> {
  const growing = begin(volume, sementes, dims, opcoes)
  let end = 0
  while (!advance(growing)) {
    if (performance.now() < end) continue
    await nextTurn()
    opcoes.signal?.throwIfAborted()
    end = performance.now() + SLICE_MS
  }
  // Not the queue, which may hold gigabytes.
  return { rotulos: growing.rotulos, iteracoes: growing.iteracoes }
}

/** The most memory that growing through a whole grid can take. */
export function bytesOfGrowth(dims: Triple, conectividade: number): number {
  const voxels = totalVoxels(dims)
  return 2 * voxels + ENTRY_BYTES * mostEntries(voxels, montarVizinhanca(conectividade, dims))
}

/** Each voxel once as a seed, and each pair of neighbours once: whichever is labelled first queues the other. */
function mostEntries(voxels: number, neighbours: Neighbourhood): number {
  return voxels + (voxels * neighbours.n) / 2
}

function begin(
  volume: ArrayLike<number>,
  sementes: Uint8Array,
  dims: Triple,
  { conectividade = 6, mascara, custoMaximo = Infinity, maxVoxels = Infinity }: GrowthOptions,
) {
  const n = totalVoxels(dims)
  const neighbours = montarVizinhanca(conectividade, dims)
  const done = new Uint8Array(n)
  let open = volume.length < n || sementes.length < n ? 0 : n
  if (open && mascara) open -= closeOutside(mascara, done)
  // All at once: copying a queue of gigabytes would hold up the page, and places that stay unused take no memory.
  const queue = new FilaPrioridade(mostEntries(open, neighbours))
  if (open) insertSeeds(sementes, done, queue)
  // Once all are labelled, what is left in the queue is of no use.
  const limits = { custoMaximo, maxVoxels: Math.min(maxVoxels, open) }
  return { volume, dims, neighbours, done, queue, ...limits, rotulos: new Uint8Array(n), iteracoes: 0 }
}

function insertSeeds(seeds: Uint8Array, done: Uint8Array, queue: FilaPrioridade) {
  const words = wordsOf(seeds)
  for (let i = 0; i < done.length; i++) {
    if (i % 4 === 0 && words[i >> 2] === 0) i += 3
    else if (seeds[i] && !done[i]) queue.inserir(0, i, seeds[i]!)
  }
}

/** Answers how many voxels lie outside. */
function closeOutside(mask: Uint8Array, done: Uint8Array): number {
  let closed = 0
  for (let i = 0; i < done.length; i++) {
    if (mask[i]) continue
    done[i] = 1
    closed++
  }
  return closed
}

/** Takes the next entries of the queue. Answers whether the growth has ended. */
function advance(growing: ReturnType<typeof begin>): boolean {
  const { volume, dims, neighbours, done, queue, custoMaximo, maxVoxels, rotulos } = growing
  const [nx, ny, nz] = dims
  const { dx, dy, dz, deslocamento, n } = neighbours
  for (let step = 0; step < STEPS; step++) {
    const voxel = queue.remover()
    if (voxel < 0) return true
    if (done[voxel]) continue
    if (queue.custoTopo > custoMaximo) return true
    const label = queue.rotuloTopo
    done[voxel] = 1
    rotulos[voxel] = label
    if (++growing.iteracoes >= maxVoxels) return true
    const row = Math.floor(voxel / nx)
    const x = voxel - row * nx
    const z = Math.floor(row / ny)
    const y = row - z * ny
    const isInner = x > 0 && y > 0 && z > 0 && x < nx - 1 && y < ny - 1 && z < nz - 1
    const here = volume[voxel]!
    for (let k = 0; k < n; k++) {
      if (!isInner && !isInside(x + dx[k]!, y + dy[k]!, z + dz[k]!, nx, ny, nz)) continue
      const next = voxel + deslocamento[k]!
      if (done[next]) continue
      const cost = Math.abs(volume[next]! - here)
      // What is not finite counts as infinitely far.
      queue.inserir(Number.isNaN(cost) ? Infinity : cost, next, label)
    }
  }
  return false
}
