import { sample } from '../../kit'
import type { OverlayLayer } from '../../planes/overlay'
import { SIGNED } from '../../planes/signed'

/** What stands along an overlay's colour bar, from its beginning to its end. */
export function scaleMarks({ cmapNome, lowerThreshold, upperThreshold }: OverlayLayer): string[] {
  if (cmapNome !== SIGNED) return [sample(lowerThreshold), sample(upperThreshold)]
  return [sample(-upperThreshold), `±${sample(lowerThreshold)}`, sample(upperThreshold)]
}
