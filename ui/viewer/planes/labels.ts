/** Measured: labels come in 3 to 14 equal voxels in a row, the values of scans in 1.3 at most. */
const SHORTEST_RUN = 2

/** The least label of a map of labels; null for a volume of any other kind. */
export function leastLabel(samples: Float32Array): number | null {
  let least = Infinity
  let voxels = 0
  let runs = 0
  let last = 0
  for (let i = 0; i < samples.length; i++) {
    const value = samples[i]!
    if (value === 0) {
      last = 0
      continue
    }
    voxels++
    if (value === last) continue
    if (!(value > 0) || !Number.isInteger(value)) return null
    last = value
    runs++
    if (value < least) least = value
  }
  return voxels >= SHORTEST_RUN * runs && runs > 0 ? least : null
}
