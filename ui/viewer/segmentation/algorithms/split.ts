import type { Triple } from '../../../../shared/imaging'
import { rotularComponentes } from './components'
import { isWritable, type LockedIds, rotuloValido, tabelaBloqueio } from './labels'
import { type LabelStatistics, widen } from './statistics'

export interface ComponentSplitOptions {
  /** 6, 18 or 26. */
  conectividade?: number
  /** Smaller pieces go back to the background. */
  minVoxels?: number
  /** For the further pieces, in the order of their use. */
  idsLivres: readonly number[]
  bloqueados?: LockedIds
}

/** A piece that was kept, with the id that it bears now. */
export type SplitComponent = LabelStatistics

export interface ComponentSplitResult {
  /** The largest first. */
  componentes: SplitComponent[]
  descartados: number
  voxelsDescartados: number
  /** Kept pieces for which no id was left: they stay with the segment. */
  semIdentificador: number
}

/** Makes each connected piece of a segment a segment of its own; the largest keeps the id. */
export function separarEmComponentes(
  rotulos: Uint8Array,
  dims: Triple,
  pixDims: Triple,
  alvo: number,
  { conectividade = 26, minVoxels = 0, idsLivres, bloqueados }: ComponentSplitOptions,
): ComponentSplitResult {
  const result: ComponentSplitResult = {
    componentes: [],
    descartados: 0,
    voxelsDescartados: 0,
    semIdentificador: 0,
  }
  if (!isWritable(rotulos, dims, alvo, tabelaBloqueio(bloqueados))) return result
  const { marca, tamanhos } = rotularComponentes(rotulos, dims, alvo, conectividade)
  const ids = [alvo, ...idsLivres.filter(rotuloValido)]
  const voxelMm3 = pixDims[0] * pixDims[1] * pixDims[2]
  const kept: (SplitComponent | undefined)[] = []
  for (const piece of [...tamanhos.keys()].sort((a, b) => tamanhos[b]! - tamanhos[a]!)) {
    const voxels = tamanhos[piece]!
    if (voxels < Math.floor(minVoxels)) {
      result.descartados++
      result.voxelsDescartados += voxels
      continue
    }
    const id = ids.shift()
    if (id === undefined) result.semIdentificador++
    const caixa: SplitComponent['caixa'] = [...dims, -1, -1, -1]
    kept[piece + 1] = { id: id ?? alvo, voxels, volumeMm3: voxels * voxelMm3, caixa }
    result.componentes.push(kept[piece + 1]!)
  }
  writePieces(rotulos, dims, marca, kept)
  return result
}

/** Pieces that aren't kept become background. */
function writePieces(
  labels: Uint8Array,
  [nx, ny, nz]: Triple,
  marca: Int32Array,
  kept: (SplitComponent | undefined)[],
) {
  for (let z = 0, i = 0; z < nz; z++) {
    for (let y = 0; y < ny; y++) {
      for (let x = 0; x < nx; x++, i++) {
        if (!marca[i]) continue
        const piece = kept[marca[i]!]
        labels[i] = piece?.id ?? 0
        if (piece) widen(piece.caixa, x, x, y, z)
      }
    }
  }
}
