import { eraseLabels, type LockedIds, tabelaBloqueio } from '../algorithms/labels'

/**
 * Gives a segment the extent that was proposed for it, but for the voxels that others hold now, beside the one in which it
 * lies. Answers how many voxels changed.
 */
export function restaurarProposta(
  rotulos: Uint8Array,
  proposta: Uint8Array,
  id: number,
  bloqueados: LockedIds,
  outer = 0,
): number {
  if (proposta.length !== rotulos.length) {
    throw new Error(
      `revisao: proposta de tamanho diferente (${proposta.length} contra ${rotulos.length}). Restaure apenas sobre a mesma grade.`,
    )
  }
  const locked = tabelaBloqueio(bloqueados)
  if (locked[id]) return 0
  const isFree = (label: number) => label === 0 || (label === outer && !locked[outer])
  let changed = 0
  for (let i = 0; i < rotulos.length; i++) {
    const wanted = proposta[i] === id
    if (wanted ? !isFree(rotulos[i]!) : rotulos[i] !== id) continue
    if (wanted) rotulos[i] = id
    else rotulos[i] = proposta[i] === outer ? outer : 0
    changed++
  }
  return changed
}

export function limparSegmento(rotulos: Uint8Array, id: number, bloqueados: LockedIds, outer = 0): number {
  return tabelaBloqueio(bloqueados)[id] ? 0 : eraseLabels(rotulos, [id], outer)
}
