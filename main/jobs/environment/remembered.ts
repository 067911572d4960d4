import { stat } from 'node:fs/promises'
import { createTurns, perHost } from '../../app'

/**
 * Asking an interpreter for its packages takes as long as a small analysis. So it is asked once, and again when one of
 * the places has changed where it and its packages lie.
 */
export function remembered<T extends { unknown: string[] }>(
  ask: () => Promise<T>,
  placesOf: (last: T) => string[] | Promise<string[]>,
): () => Promise<T> {
  const state = perHost(() => ({ inTurn: createTurns(), last: null as { probe: T; mark: string } | null }))
  return () => {
    const current = state()
    return current.inTurn(async () => {
      const { last } = current
      if (last && last.mark === (await markOf(await placesOf(last.probe)))) return last.probe
      const probe = await ask()
      // What could not be asked is asked again.
      current.last = probe.unknown.length > 0 ? null : { probe, mark: await markOf(await placesOf(probe)) }
      return probe
    })
  }
}

async function markOf(places: string[]): Promise<string> {
  const found = await Promise.all(places.map((path) => stat(path).catch(() => null)))
  return places.map((path, i) => `${path} ${found[i]?.mtimeMs}`).join('\n')
}
