import type { ColormapName } from '../../../shared/constants'
import type { NiftiVolume } from '../../../shared/imaging'
import { type Colormap, getColormap, ramp } from '../../shell'

/** The colour map of maps around zero, beside those for values that only rise. */
export const SIGNED = 'sinais'
export type OverlayColours = ColormapName | typeof SIGNED

/** From the strongest negative value to the strongest positive one. */
const BOTH_SIGNS = ramp([
  { at: 0, color: [0, 255, 255] },
  { at: 127 / 255, color: [0, 40, 255] },
  { at: 128 / 255, color: [225, 0, 0] },
  { at: 1, color: [255, 255, 0] },
])

export function coloursOf(name: OverlayColours): Colormap {
  return name === SIGNED ? BOTH_SIGNS : getColormap(name)
}

/** Prime, so that no row or slice is always hit at the same place. */
const MOST_SAMPLES = 199_999
/** Of all that there is, what is negative in a map around zero: the noise of scans comes to less. */
const LEAST_NEGATIVE = 0.1
/** Of the voxels, those that are negative and strong where a map holds little else. */
const LEAST_STRONG = 0.001
/** Of the voxels, the lowest ones where a scan was cut off or shows air: the ends of maps are rare, but for those that are mostly empty. */
const MOST_LOWEST = 0.04
/** Of a map's reach, where the lowest ones lie: air has noise. */
const LOWEST = 0.05

/** Whether both signs of a map say something, as in a map of t, of differences or of correlations. */
export function isAroundZero({ data, stats }: Pick<NiftiVolume, 'data' | 'stats'>): boolean {
  const { min, max } = stats
  // What is left above a limit may be losses alone.
  if (min < 0 && max === 0) return true
  if (!(min < 0 && max > 0)) return false
  const strong = -Math.max(-min, max) / 4
  const step = Math.max(1, data.length / MOST_SAMPLES)
  let [zeros, voxels, total, negative, strongOnes, lowest, air, tissue] = [0, 0, 0, 0, 0, 0, 0, 0]
  let [weakGains, weakLosses] = [0, 0]
  for (let i = 0; i < data.length; i += step) {
    const value = data[Math.floor(i)]!
    if (value === 0) zeros++
    if (value === 0 || !Number.isFinite(value)) continue
    voxels++
    total += Math.abs(value)
    if (value > 0) {
      if (value < -strong) weakGains++
      continue
    }
    negative -= value
    if (value <= strong) strongOnes++
    else weakLosses++
    if (value <= min + LOWEST * (max - min)) lowest++
    if (value >= -1100 && value <= -900) air++
    if (value >= -700 && value <= -500) tissue++
  }
  const isNoise = negative < LEAST_NEGATIVE * total && strongOnes < LEAST_STRONG * voxels
  // Air is −1000 by definition, and nothing in a body comes near. Maps have more of what is nearer to zero.
  // Most tissue lies a little above 0, also where all around it was set to 0; what is weak in maps has either sign.
  const isBody = zeros <= voxels || weakGains > 4 * weakLosses
  const isCt = air > tissue || (isBody && lowest > 1 + MOST_LOWEST * voxels)
  return !isNoise && !isCt
}
