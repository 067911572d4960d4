import { BACKGROUND, type Behind } from './behind'
import { type LockedIds, tabelaBloqueio } from './labels'

/**
 * Lets a tool work on a segment and those that lie inside it as if they were one. Afterwards these are what they were,
 * as far as the segment still reaches. Where it doesn't, there is what lies behind it.
 */
export function asOne<T>(
  rotulos: Uint8Array,
  alvo: number,
  inner: readonly number[],
  behind: Behind,
  bloqueados: LockedIds,
  work: () => T,
): T {
  if (inner.length === 0 && behind === BACKGROUND) return work()
  const isInner = tabelaBloqueio(inner)
  const locked = tabelaBloqueio(bloqueados)
  const before = rotulos.slice()
  for (let i = 0; i < rotulos.length; i++) if (isInner[rotulos[i]!]) rotulos[i] = alvo
  const result = work()
  for (let i = 0; i < rotulos.length; i++) {
    const label = before[i]!
    if (isInner[label] && (rotulos[i] !== 0 || locked[label])) rotulos[i] = label
    else if (rotulos[i] === 0 && (isInner[label] || label === alvo)) rotulos[i] = behind(i)
  }
  return result
}
