import { eraseLabels, type LockedIds, tabelaBloqueio } from '../algorithms/labels'

/**
 * Gives a segment the extent that was proposed for it, but for the voxels that others hold now. Answers how many voxels
 * changed.
 */
export function restaurarProposta(
  rotulos: Uint8Array,
  proposta: Uint8Array,
  id: number,
  bloqueados: LockedIds,
): number {
  if (proposta.length !== rotulos.length) {
    throw new Error(
      `revisao: proposta de tamanho diferente (${proposta.length} contra ${rotulos.length}). Restaure apenas sobre a mesma grade.`,
    )
  }
  if (tabelaBloqueio(bloqueados)[id]) return 0
  let changed = 0
  for (let i = 0; i < rotulos.length; i++) {
    const wanted = proposta[i] === id
    if (wanted ? rotulos[i] !== 0 : rotulos[i] !== id) continue
    rotulos[i] = wanted ? id : 0
    changed++
  }
  return changed
}

export function limparSegmento(rotulos: Uint8Array, id: number, bloqueados: LockedIds): number {
  return tabelaBloqueio(bloqueados)[id] ? 0 : eraseLabels(rotulos, [id])
}
