import { Refusal, t } from '../../app'
import type { Clock } from '../clock'
import { formatNumber } from './channels'
import type { Fields } from './fields'

/** A recorder may lose a sample or two: longer steps than so many usual ones are pauses. */
const PAUSE_STEPS = 2.5

export interface SnirfClock extends Clock {
  /** What a step has beyond the usual ones is a pause from so many seconds on. */
  leastPause: number
}

/** Times stand there for each sample, or only where they begin and how they go on. */
export async function readClock(
  fields: Fields,
  data: string,
  samples: number,
  toSeconds: number,
): Promise<SnirfClock> {
  const conjunto = `${data}/time`
  const times = await fields.times(conjunto)
  if (!times?.length) throw new Refusal('snirf-no-time', t('erro.sinal.snirf_sem_tempo', { conjunto }))
  if (times.length === 1) {
    throw new Refusal('snirf-bad-time', t('erro.sinal.snirf_tempo_unico', { conjunto }))
  }
  if (toSeconds !== 1) for (let i = 0; i < times.length; i++) times[i]! *= toSeconds
  const isStartAndStep = times.length === 2 && samples !== 2
  const longest = isStartAndStep ? Infinity : PAUSE_STEPS * usualStep(times)
  const seconds = isStartAndStep ? times[1]! : meanStep(times, longest)
  if (Number.isFinite(seconds) && seconds > 0) {
    if (!isStartAndStep) partEqualTimes(times, seconds)
    const starts = isStartAndStep ? times.subarray(0, 1) : times
    return { starts, seconds, leastPause: longest - seconds }
  }
  const values = { conjunto, passo: formatNumber(seconds) }
  throw new Refusal('snirf-bad-time', t('erro.sinal.snirf_passo_invalido', values))
}

/** Without the pauses, which are longer than the longest step. */
function meanStep(times: Float64Array, longest: number): number {
  const { first, last } = knownSpan(times)
  let paused = 0
  let pauses = 0
  for (let i = first; i < last; i++) {
    const step = times[i + 1]! - times[i]!
    if (step <= longest) continue
    paused += step
    pauses++
  }
  return (times[last]! - times[first]! - paused) / (last - first - pauses)
}

/** Where times are rounded, so that neighbours are equal, only those that change are near the true ones. */
function knownSpan(times: Float64Array): { first: number; last: number } {
  const changes = (i: number) => times[i] !== times[i - 1]
  const end = times.length - 1
  if (times.every((_, i) => i === 0 || changes(i))) return { first: 0, last: end }
  let first = 1
  let last = end
  while (first < end && !changes(first)) first++
  while (last > first && !changes(last)) last--
  return { first, last }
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
