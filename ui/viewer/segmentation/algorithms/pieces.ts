import type { Triple } from '../../../../shared/imaging'
import { floodWhere } from './flood'
import { tabelaBloqueio, totalVoxels } from './labels'
import { isInside, montarVizinhanca } from './neighbours'

/**
 * A segment is made of pieces: what hangs together, corners included. Of a class's lesions each is one, also where two
 * touch, with what was added to the class beside it.
 */
export interface Pieces {
  /** The labels, but for what was added to a lesion: that bears the lesion's. */
  labels: Uint8Array
  /** Labels of the segment. Where two meet, two pieces do. */
  ids: readonly number[]
}

export function piecesOf(
  rotulos: Uint8Array,
  dims: Triple,
  alvo: number,
  lesions: readonly number[],
): Pieces {
  const ids = [alvo, ...lesions]
  return { labels: lesions.length ? withAdditions(rotulos, dims, alvo, lesions) : rotulos, ids }
}

/** Not 0 in each voxel of the piece at a voxel; null where the segment has none. */
export function pieceAt({ labels, ids }: Pieces, dims: Triple, voxel: number): Uint8Array | null {
  const label = labels[voxel]!
  if (!ids.includes(label)) return null
  const piece = new Uint8Array(totalVoxels(dims))
  floodWhere(labels, label, piece, dims, montarVizinhanca(26, dims), [voxel])
  return piece
}

/** Each voxel that hangs together with lesions goes to the nearest. */
function withAdditions(rotulos: Uint8Array, dims: Triple, classe: number, lesions: readonly number[]) {
  const labels = rotulos.slice()
  const lesionBeside = lookBeside(labels, dims, lesions)
  let loose: number[] = []
  for (let i = labels.indexOf(classe); i >= 0; i = labels.indexOf(classe, i + 1)) loose.push(i)
  for (let before = Infinity; loose.length < before; ) {
    before = loose.length
    const found = loose.map(lesionBeside)
    for (const [i, lesion] of found.entries()) if (lesion) labels[loose[i]!] = lesion
    loose = loose.filter((_, i) => !found[i])
  }
  return labels
}

/** Answers the label of a lesion that a voxel touches, or 0. */
function lookBeside(labels: Uint8Array, dims: Triple, lesions: readonly number[]) {
  const isLesion = tabelaBloqueio(lesions)
  const { dx, dy, dz, deslocamento, n } = montarVizinhanca(26, dims)
  const [nx, ny, nz] = dims
  return (voxel: number): number => {
    const row = Math.floor(voxel / nx)
    const [x, y, z] = [voxel - row * nx, row % ny, Math.floor(row / ny)]
    for (let k = 0; k < n; k++) {
      const label = labels[voxel + deslocamento[k]!]!
      if (isLesion[label] && isInside(x + dx[k]!, y + dy[k]!, z + dz[k]!, nx, ny, nz)) return label
    }
    return 0
  }
}
