import type { Triple } from '../../../../shared/imaging'
import { aroundSegment } from './around'
import { extrairMascara, type LockedIds, totalVoxels } from './labels'

export type IslandMode = 'maior' | 'remover_menores' | 'preencher_buracos'

export interface Components {
  /** For each voxel of the label the number of its piece, from 1, in the order of their first voxels. */
  marca: Int32Array
  /** The voxels of piece 1, 2, … */
  tamanhos: number[]
}

/**
 * With 6, voxels are connected across their faces; with 18, also across edges; else across corners too. Of several
 * labels, each has pieces of its own.
 */
export function rotularComponentes(
  rotulos: Uint8Array,
  dims: Triple,
  alvo: number | readonly number[],
  conectividade: number,
): Components {
  const runs = findRuns(rotulos, dims, new Set([alvo].flat()))
  joinRuns(runs, dims, conectividade)
  const { starts, ends, joined } = runs
  const marca = new Int32Array(totalVoxels(dims))
  const tamanhos: number[] = []
  const numbers = new Int32Array(starts.length)
  for (let run = 0; run < starts.length; run++) {
    const first = firstOf(joined, run)
    numbers[run] = first === run ? tamanhos.push(0) : numbers[first]!
    const number = numbers[run]!
    for (let i = starts[run]!; i < ends[run]!; i++) marca[i] = number
    tamanhos[number - 1]! += ends[run]! - starts[run]!
  }
  return { marca, tamanhos }
}

/**
 * The stretches of equal labels within the rows along x, in the order of the voxels. To join them is about three times as
 * fast as to flood from voxel to voxel.
 */
interface Runs {
  starts: Int32Array
  ends: Int32Array
  /** What tells the label of each. */
  kinds: Uint16Array
  /** The first run of each row, and in the end the number of all runs. */
  rows: Int32Array
  /** An earlier run of the same piece, or the run itself. */
  joined: Int32Array
}

function findRuns(labels: Uint8Array, [nx, ny, nz]: Triple, wanted: ReadonlySet<number>): Runs {
  const kindOf = new Uint16Array(256)
  for (const label of wanted) kindOf[label] = label + 1
  const rows = new Int32Array(ny * nz + 1)
  for (let row = 0; row < ny * nz; row++) {
    rows[row + 1] = rows[row]! + countRuns(labels, row * nx, (row + 1) * nx, kindOf)
  }
  const count = rows[ny * nz]!
  const runs = {
    starts: new Int32Array(count),
    ends: new Int32Array(count),
    kinds: new Uint16Array(count),
    rows,
    joined: new Int32Array(count),
  }
  for (let row = 0; row < ny * nz; row++) {
    if (rows[row] !== rows[row + 1]) writeRuns(labels, row * nx, (row + 1) * nx, kindOf, runs, rows[row]!)
  }
  return runs
}

function countRuns(labels: Uint8Array, from: number, to: number, kindOf: Uint16Array): number {
  let count = 0
  let before = 0
  for (let i = from; i < to; i++) {
    const now = kindOf[labels[i]!]!
    if (now !== before && now) count++
    before = now
  }
  return count
}

function writeRuns(
  labels: Uint8Array,
  from: number,
  to: number,
  kindOf: Uint16Array,
  { starts, ends, kinds, joined }: Runs,
  first: number,
) {
  let run = first
  let i = from
  while (i < to) {
    while (i < to && !kindOf[labels[i]!]) i++
    if (i === to) return
    const label = labels[i]
    starts[run] = i
    kinds[run] = kindOf[label!]!
    while (i < to && labels[i] === label) i++
    ends[run] = i
    joined[run] = run
    run++
  }
}

function joinRuns(runs: Runs, [nx, ny, nz]: Triple, connectivity: number) {
  // How much further along a row may touch one across a face, and one across an edge.
  const [reach, reachOfEdge] = connectivity === 6 ? [0] : [1, connectivity === 18 ? 0 : 1]
  for (let z = 0; z < nz; z++) {
    for (let y = 0; y < ny; y++) {
      const row = y + ny * z
      if (y > 0) joinRows(runs, nx, row, row - 1, reach)
      if (z === 0) continue
      joinRows(runs, nx, row, row - ny, reach)
      if (reachOfEdge === undefined) continue
      if (y > 0) joinRows(runs, nx, row, row - ny - 1, reachOfEdge)
      if (y < ny - 1) joinRows(runs, nx, row, row - ny + 1, reachOfEdge)
    }
  }
}

/** Joins the equal runs of two rows that lie beside each other, or at most `reach` voxels further along. */
function joinRows(runs: Runs, nx: number, row: number, other: number, reach: number) {
  const { starts, ends, rows } = runs
  const shift = (row - other) * nx
  let i = rows[row]!
  let j = rows[other]!
  while (i < rows[row + 1]! && j < rows[other + 1]!) {
    const start = starts[j]! + shift
    const end = ends[j]! + shift
    if (start < ends[i]! + reach && starts[i]! < end + reach) join(runs, i, j)
    // Where both end, each touches the one after the other, which may follow at once when it has another label.
    if (end === ends[i] && reach && j + 1 < rows[other + 1]! && starts[j + 1]! + shift === end) {
      join(runs, i, j + 1)
    }
    if (end < ends[i]!) j++
    else i++
  }
}

function join({ kinds, joined }: Runs, i: number, j: number) {
  if (kinds[i] !== kinds[j]) return
  const [a, b] = [firstOf(joined, i), firstOf(joined, j)]
  joined[Math.max(a, b)] = Math.min(a, b)
}

function firstOf(joined: Int32Array, run: number): number {
  while (joined[run] !== run) {
    // Halves the way for the next time.
    joined[run] = joined[joined[run]!]!
    run = joined[run]!
  }
  return run
}

/** Finds the pieces of a label of which a mask leaves less than a part. */
export function piecesLost(rotulos: Uint8Array, dims: Triple, alvo: number, mask: Uint8Array, part: number) {
  const { marca, tamanhos } = rotularComponentes(rotulos, dims, alvo, 26)
  const left = tamanhos.map(() => 0)
  for (let i = 0; i < marca.length; i++) if (marca[i] && mask[i]) left[marca[i]! - 1]!++
  const isLost = tamanhos.map((size, piece) => left[piece]! < part * size)
  return { count: isLost.filter(Boolean).length, has: (voxel: number) => isLost[marca[voxel]! - 1] === true }
}

/**
 * Keeps a segment's largest piece, removes its pieces of fewer than `minVoxels`, or fills its holes. Answers how many
 * pieces or holes there were, and how many voxels changed.
 */
export function ilhas(
  rotulos: Uint8Array,
  dims: Triple,
  alvo: number,
  modo: IslandMode,
  minVoxels = 0,
  conectividade = 26,
  bloqueados?: LockedIds,
): { componentes: number; alterados: number } {
  const result = aroundSegment(rotulos, dims, alvo, bloqueados, [1, 1, 1], (labels, size, locked) =>
    modo === 'preencher_buracos'
      ? fillHoles(labels, size, alvo, conectividade, locked)
      : removePieces(labels, size, alvo, conectividade, modo === 'maior' ? 'smaller' : minVoxels),
  )
  return result ?? { componentes: 0, alterados: 0 }
}

function removePieces(
  labels: Uint8Array,
  dims: Triple,
  alvo: number,
  connectivity: number,
  limit: number | 'smaller',
) {
  const { marca, tamanhos } = rotularComponentes(labels, dims, alvo, connectivity)
  const largest = tamanhos.indexOf(tamanhos.reduce((most, size) => Math.max(most, size)))
  const stays = tamanhos.map((size, i) => (limit === 'smaller' ? i === largest : size >= Math.floor(limit)))
  let alterados = 0
  for (let i = 0; i < marca.length; i++) {
    if (!marca[i] || stays[marca[i]! - 1]) continue
    labels[i] = 0
    alterados++
  }
  return { componentes: tamanhos.length, alterados }
}

/** A hole is whatever a segment cuts off from the faces of the grid, other segments included. */
function fillHoles(labels: Uint8Array, dims: Triple, alvo: number, connectivity: number, locked: Uint8Array) {
  const mask = extrairMascara(labels, alvo)
  // A surface whose voxels meet at corners holds back only steps across faces, and the other way round.
  const { marca, tamanhos } = rotularComponentes(mask, dims, 0, connectivity === 26 ? 6 : 26)
  const open = piecesAtFaces(marca, dims, tamanhos.length)
  let alterados = 0
  for (let i = 0; i < marca.length; i++) {
    if (open[marca[i]!] || locked[labels[i]!]) continue
    labels[i] = alvo
    alterados++
  }
  return { componentes: open.filter((isOpen) => !isOpen).length, alterados }
}

/** 1 for the number of each piece that reaches a face of the grid, and for 0, which is no piece. */
function piecesAtFaces(marca: Int32Array, [nx, ny, nz]: Triple, count: number): Uint8Array {
  const open = new Uint8Array(count + 1)
  open[0] = 1
  for (let z = 0; z < nz; z++) {
    for (let y = 0; y < ny; y++) {
      const isInner = y > 0 && z > 0 && y < ny - 1 && z < nz - 1
      const row = nx * (y + ny * z)
      for (let x = 0; x < nx; x += isInner ? Math.max(1, nx - 1) : 1) open[marca[row + x]!] = 1
    }
  }
  return open
}
