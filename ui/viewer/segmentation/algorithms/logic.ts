import type { Triple } from '../../../../shared/imaging'
import { isWritable, type LockedIds, rotuloValido, tabelaBloqueio, totalVoxels } from './labels'

/** Whether a voxel belongs to the target afterwards, by whether it lies in it and in the other one. */
const OPERATIONS = {
  uniao: (inTarget: boolean, inOther: boolean) => inTarget || inOther,
  intersecao: (inTarget: boolean, inOther: boolean) => inTarget && inOther,
  subtracao: (inTarget: boolean, inOther: boolean) => inTarget && !inOther,
  copiar: (_: boolean, inOther: boolean) => inOther,
}

export type LogicOperation = keyof typeof OPERATIONS

/** Combines a segment with another one, or with a mask. */
export function logica(
  rotulos: Uint8Array,
  dims: Triple,
  alvo: number,
  outro: number | Uint8Array,
  operacao: LogicOperation,
  bloqueados?: LockedIds,
) {
  const locked = tabelaBloqueio(bloqueados)
  if (!isWritable(rotulos, dims, alvo, locked)) return
  const n = totalVoxels(dims)
  const isMask = typeof outro !== 'number'
  if (isMask ? outro.length < n : !rotuloValido(outro) || outro === alvo) return

  const belongs = OPERATIONS[operacao]
  for (let i = 0; i < n; i++) {
    const label = rotulos[i]!
    const isTarget = label === alvo
    const becomesTarget = belongs(isTarget, isMask ? outro[i] !== 0 : label === outro)
    if (becomesTarget !== isTarget && !locked[label]) rotulos[i] = becomesTarget ? alvo : 0
  }
}
