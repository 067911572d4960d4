import { type LockedIds, tabelaBloqueio } from './labels'

/**
 * Lets a tool work on a segment and those that lie inside it as if they were one. Afterwards these are what they were,
 * as far as the segment still reaches. Where it doesn't, there is what lies around it.
 */
export function asOne<T>(
  rotulos: Uint8Array,
  alvo: number,
  inner: readonly number[],
  outer: number,
  bloqueados: LockedIds,
  work: () => T,
): T {
  if (inner.length === 0 && outer === 0) return work()
  const isInner = tabelaBloqueio(inner)
  const locked = tabelaBloqueio(bloqueados)
  const before = rotulos.slice()
  for (let i = 0; i < rotulos.length; i++) if (isInner[rotulos[i]!]) rotulos[i] = alvo
  const result = work()
  for (let i = 0; i < rotulos.length; i++) {
    const label = before[i]!
    if (isInner[label] && (rotulos[i] !== 0 || locked[label])) rotulos[i] = label
    else if (rotulos[i] === 0 && (isInner[label] || label === alvo)) rotulos[i] = outer
  }
  return result
}
