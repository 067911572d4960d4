import type { Triple } from '../../../../shared/imaging'
import { aroundSegment } from './around'
import { piecesLost } from './components'
import { edtQuadrada, INF_DT, squaredReach } from './distances'
import { escreverMascara, extrairMascara, type LockedIds } from './labels'

/**
 * Grows a mask by `mm`, or shrinks it when that is negative, into `saida`. What lies outside the grid belongs neither
 * to the mask nor to the background, so nothing shrinks from the faces.
 */
export function margemBinaria(
  m: Uint8Array,
  dims: Triple,
  pixDims: Triple,
  mm: number,
  campo: Float32Array,
  saida: Uint8Array,
) {
  if (mm === 0) return saida.set(m)
  const grows = mm > 0
  for (let i = 0; i < m.length; i++) campo[i] = (m[i] !== 0) === grows ? 0 : INF_DT
  edtQuadrada(campo, dims, pixDims)
  const limit = squaredReach(mm)
  for (let i = 0; i < m.length; i++) saida[i] = campo[i]! <= limit === grows ? 1 : 0
}

/**
 * Grows a segment by `mm`, or shrinks it when that is negative. Answers how many voxels changed, and how many pieces
 * have gone.
 */
export function margem(
  rotulos: Uint8Array,
  dims: Triple,
  pixDims: Triple,
  alvo: number,
  mm: number,
  bloqueados?: LockedIds,
): { alterados: number; vanished: number } {
  const nothing = { alterados: 0, vanished: 0 }
  if (!mm) return nothing
  const around = pixDims.map((size) => 1 + Math.max(0, Math.floor(mm / size))) as Triple
  const result = aroundSegment(rotulos, dims, alvo, bloqueados, around, (labels, size, locked) => {
    const mask = extrairMascara(labels, alvo)
    const moved = new Uint8Array(mask.length)
    margemBinaria(mask, size, pixDims, mm, new Float32Array(mask.length), moved)
    const vanished = mm < 0 ? piecesLost(labels, size, alvo, moved, Number.MIN_VALUE).count : 0
    return { alterados: escreverMascara(labels, moved, alvo, locked), vanished }
  })
  return result ?? nothing
}
