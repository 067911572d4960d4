import type { SignalAnnotation } from '../../../shared/signals'
import { MAX_ANNOTATIONS } from '../source'
import { formatNumber } from './channels'
import { type Fields, finite } from './fields'

/** When, for how long and how strongly something was shown or asked. */
const COLUMNS = 3

export async function readStimuli(
  fields: Fields,
  nirs: string,
  toSeconds: number,
): Promise<SignalAnnotation[]> {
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
        onset: onset * toSeconds,
        duration: Math.max(0, finite(duration * toSeconds)),
        label: amplitude === 1 ? name : `${name} = ${formatNumber(amplitude)}`,
      })
    }
  }
  return annotations.sort((a, b) => a.onset - b.onset)
}
