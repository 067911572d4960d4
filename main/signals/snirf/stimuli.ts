import type { SignalAnnotation } from '../../../shared/signals'
import { findPauses, placeMarkers } from '../clock'
import { MAX_ANNOTATIONS } from '../source'
import { formatNumber } from './channels'
import type { SnirfClock } from './clock'
import { type Fields, finite } from './fields'

/** When, for how long and how strongly something was shown or asked. */
const COLUMNS = 3

/** At the samples of their moment, and one for each pause. */
export async function readMarkers(
  fields: Fields,
  nirs: string,
  clock: SnirfClock,
): Promise<SignalAnnotation[]> {
  const pauses = findPauses(clock, clock.leastPause)
  const markers = [...pauses, ...placeMarkers(await readStimuli(fields, nirs), clock)]
  return markers.sort((a, b) => a.onset - b.onset).slice(0, MAX_ANNOTATIONS)
}

/** In seconds, whatever unit the samples' times have. */
async function readStimuli(fields: Fields, nirs: string): Promise<SignalAnnotation[]> {
  const annotations: SignalAnnotation[] = []
  for (const group of await fields.groups(nirs, 'stim')) {
    const [name = group] = await fields.texts(`${nirs}/${group}/name`)
    for (const [onset = 0, duration = 0, amplitude = 1] of await fields.rows(
      `${nirs}/${group}/data`,
      COLUMNS,
    )) {
      if (annotations.length === MAX_ANNOTATIONS) break
      if (!Number.isFinite(onset)) continue
      annotations.push({
        onset,
        duration: Math.max(0, finite(duration)),
        label: amplitude === 1 ? name : `${name} = ${formatNumber(amplitude)}`,
      })
    }
  }
  return annotations
}
