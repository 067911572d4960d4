import { Refusal, t } from '../../app'
import type { Clock } from '../clock'
import { formatNumber } from './channels'
import type { Fields } from './fields'

/** A recorder may lose a sample or two: longer steps than so many usual ones are pauses. */
export const PAUSE_STEPS = 2.5

/** Times stand there for each sample, or only where they begin and how they go on. */
export async function readClock(
  fields: Fields,
  data: string,
  samples: number,
  toSeconds: number,
): Promise<Clock> {
  const conjunto = `${data}/time`
  const times = await fields.times(conjunto)
  if (!times?.length) throw new Refusal('snirf-no-time', t('erro.sinal.snirf_sem_tempo', { conjunto }))
  if (times.length === 1) {
    throw new Refusal('snirf-bad-time', t('erro.sinal.snirf_tempo_unico', { conjunto }))
  }
  if (toSeconds !== 1) for (let i = 0; i < times.length; i++) times[i]! *= toSeconds
  const isStartAndStep = times.length === 2 && samples !== 2
  const seconds = isStartAndStep ? times[1]! : meanStep(times)
  if (Number.isFinite(seconds) && seconds > 0) {
    if (!isStartAndStep) partEqualTimes(times, seconds)
    return { starts: isStartAndStep ? times.subarray(0, 1) : times, seconds }
  }
  const values = { conjunto, passo: formatNumber(seconds) }
  throw new Refusal('snirf-bad-time', t('erro.sinal.snirf_passo_invalido', values))
}

/** Without the pauses. */
function meanStep(times: Float64Array): number {
  const steps = times.length - 1
  const limit = PAUSE_STEPS * usualStep(times)
  let paused = 0
  let pauses = 0
  for (let i = 0; i < steps; i++) {
    const step = times[i + 1]! - times[i]!
    if (step <= limit) continue
    paused += step
    pauses++
  }
  return (times[steps]! - times[0]! - paused) / (steps - pauses)
}

/** The middle one of some thousand. Where times are rounded, neighbours may be equal: their steps tell nothing. */
function usualStep(times: Float64Array): number {
  const steps = new Float64Array(times.length - 1)
  let known = 0
  for (let i = 0; i < steps.length; i++) {
    const step = times[i + 1]! - times[i]!
    if (step > 0) steps[known++] = step
  }
  const count = Math.min(known, 2001)
  const some = Float64Array.from({ length: count }, (_, i) => steps[Math.floor((i * known) / count)]!)
  return some.sort()[count >> 1] ?? 0
}

/** Samples that were rounded to the same time follow one another from there. */
function partEqualTimes(times: Float64Array, seconds: number): void {
  let first = times[0]!
  let since = 0
  for (let i = 1; i < times.length; i++) {
    since = times[i] === first ? since + 1 : 0
    if (since === 0) first = times[i]!
    else times[i] = first + since * seconds
  }
}
