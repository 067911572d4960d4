const BARS = 192
/** About so many samples are looked at, however many there are. */
const ENOUGH_SAMPLES = 2_000_000

/** How many samples lie in each of 192 equal stretches of a range. What lies beside it counts at its ends. */
export function countIntensities(samples: ArrayLike<number>, min: number, max: number): number[] {
  const counts = new Array<number>(BARS).fill(0)
  if (!(max > min)) return counts
  const scale = BARS / (max - min)
  const stride = Math.max(1, Math.floor(samples.length / ENOUGH_SAMPLES))
  for (let i = 0; i < samples.length; i += stride) {
    const sample = samples[i]!
    if (!Number.isFinite(sample)) continue
    const bar = Math.floor((sample - min) * scale)
    counts[bar < 0 ? 0 : bar < BARS ? bar : BARS - 1]!++
  }
  return counts
}
