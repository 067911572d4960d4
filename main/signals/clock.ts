import type { SignalAnnotation } from '../../shared/signals'
import { numero, t } from '../app'

// Recorders pause, and samples go on as if they had not. What happened at a time of the clock is shown at the sample
// that was taken then.

/** Blocks of samples that last so many seconds each, with the times when they began. */
export interface Clock {
  starts: ArrayLike<number>
  seconds: number
}

/** Markers that tell the clock's time, at the samples of their moment. */
export function placeMarkers(markers: SignalAnnotation[], { starts, seconds }: Clock): SignalAnnotation[] {
  const inSamples = (time: number) => {
    const block = lastUpTo(starts, time)
    const sinceStart = time - (starts[block] ?? 0)
    const isLast = block >= starts.length - 1
    return block * seconds + (isLast ? sinceStart : Math.min(sinceStart, seconds))
  }
  return markers.map(({ onset, duration, label }) => {
    const from = inSamples(onset)
    return { onset: tidy(from), duration: tidy(inSamples(onset + duration) - from), label }
  })
}

/** One marker for each pause that is longer than that. */
export function findPauses({ starts, seconds }: Clock, leastSeconds: number): SignalAnnotation[] {
  const pauses: SignalAnnotation[] = []
  for (let block = 1; block < starts.length; block++) {
    const pause = starts[block]! - starts[block - 1]! - seconds
    if (pause <= leastSeconds) continue
    const label = t('aviso.sinal.pausa', { segundos: numero(Math.round(pause * 1000) / 1000) })
    pauses.push({ onset: tidy(block * seconds), duration: 0, label })
  }
  return pauses
}

/** The place of the last number that is not above the limit, in a list that ascends; 0 when all are. */
function lastUpTo(ascending: ArrayLike<number>, limit: number): number {
  let low = 0
  let high = ascending.length
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (ascending[middle]! <= limit) low = middle
    else high = middle
  }
  return low
}

/** Without the crumbs of arithmetic. */
function tidy(seconds: number): number {
  return Math.round(seconds * 1e6) / 1e6
}
