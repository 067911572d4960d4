import type { Triple } from '../../../../shared/imaging'
import { rotularComponentes } from './components'
import { tabelaBloqueio } from './labels'

/** Tells which label appears in a voxel where a segment is taken away. */
export type Behind = (voxel: number) => number

export const BACKGROUND: Behind = () => 0

/**
 * For a segment (with what lies in it) inside a whole, such as a tumour's core: the structure `around` it. A piece of the whole
 * that holds nothing else was none, and becomes background.
 */
export function behindInner(
  rotulos: Uint8Array,
  dims: Triple,
  own: readonly number[],
  whole: readonly number[],
  around: number,
): Behind {
  const isOwn = tabelaBloqueio(own)
  const isWhole = tabelaBloqueio(whole)
  const { marca, tamanhos } = rotularComponentes(
    rotulos.map((label) => isWhole[label]!),
    dims,
    1,
    26,
  )
  const holdsOthers = new Uint8Array(tamanhos.length + 1)
  for (let i = 0; i < marca.length; i++) if (!isOwn[rotulos[i]!]) holdsOthers[marca[i]!] = 1
  return (voxel) => (holdsOthers[marca[voxel]!] ? around : 0)
}
