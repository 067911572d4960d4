import { eraseLabels, type LockedIds, tabelaBloqueio } from '../algorithms/labels'

/**
 * Gives a segment the extent that was proposed for it, but for the voxels that others hold now, beside those around it. Answers how many voxels changed.
 */
export function restaurarProposta(
  rotulos: Uint8Array,
  proposta: Uint8Array,
  id: number,
  bloqueados: LockedIds,
  around: readonly number[] = [],
): number {
  if (proposta.length !== rotulos.length) {
    throw new Error(
      `revisao: proposta de tamanho diferente (${proposta.length} contra ${rotulos.length}). Restaure apenas sobre a mesma grade.`,
    )
  }
  const locked = tabelaBloqueio(bloqueados)
  if (locked[id]) return 0
  const isAround = tabelaBloqueio(around)
  let changed = 0
  for (let i = 0; i < rotulos.length; i++) {
    const wanted = proposta[i] === id
    const label = rotulos[i]!
    if (wanted ? label !== 0 && (!isAround[label] || locked[label]) : label !== id) continue
    if (wanted) rotulos[i] = id
    else rotulos[i] = isAround[proposta[i]!] ? proposta[i]! : 0
    changed++
  }
  return changed
}

export function limparSegmento(rotulos: Uint8Array, id: number, bloqueados: LockedIds): number {
  return tabelaBloqueio(bloqueados)[id] ? 0 : eraseLabels(rotulos, [id])
}
