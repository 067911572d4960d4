/** The intensities that a tool takes for one tissue, both limits included. */
export interface RobustRange {
  inf: number
  sup: number
  /** The samples' median. */
  centro: number
  /** Of normally spread samples, this estimates the standard deviation. */
  dispersao: number
  amostras: number
}

/** Of no samples. A range whose limits are no finite numbers holds nothing. */
export const FAIXA_VAZIA: Readonly<RobustRange> = {
  inf: Number.NaN,
  sup: Number.NaN,
  centro: Number.NaN,
  dispersao: 0,
  amostras: 0,
}

/** The median of the first `n` samples, give or take `tolerancia` times their spread. Few strays don't move it. */
export function faixaRobusta(amostras: Float32Array, n: number, tolerancia: number): RobustRange {
  if (n <= 0) return { ...FAIXA_VAZIA }
  const sorted = Float64Array.from(amostras.subarray(0, n)).sort()
  const centro = medianaOrdenada(sorted, n)
  const deviations = sorted.map((sample) => Math.abs(sample - centro)).sort()
  const dispersao = 1.4826 * medianaOrdenada(deviations, n)
  const halfWidth = Math.max(0, tolerancia) * dispersao
  return { inf: centro - halfWidth, sup: centro + halfWidth, centro, dispersao, amostras: n }
}

/** How many times the noise a tissue may vary: what varies more is several. */
const MOST_VARIED = 1.5

/** The range of those samples that are of one tissue with `value`, given how much the noise alone makes them differ. */
export function tissueRange(
  samples: Float32Array,
  value: number,
  noise: number,
  tolerancia: number,
): RobustRange {
  const fewest = Math.ceil(samples.length / 4)
  let alike = samples
  let centro = value
  let dispersao = noise
  // Each time the middle of what was found takes the value's place, until that finds nothing else.
  for (let round = 0; round < 10; round++) {
    const distances = samples.map((sample) => Math.abs(sample - centro)).sort()
    // A stray voxel is of the tissue that comes nearest to it.
    const reach = Math.max(3 * dispersao, distances[fewest - 1]!)
    alike = samples.filter((sample) => Math.abs(sample - centro) <= reach)
    const before = [centro, dispersao]
    const found = faixaRobusta(alike, alike.length, 1)
    centro = found.centro
    dispersao = Math.max(noise, Math.min(found.dispersao, MOST_VARIED * noise))
    if (before[0] === centro && before[1] === dispersao) break
  }
  const halfWidth = Math.max(0, tolerancia) * dispersao
  return { inf: centro - halfWidth, sup: centro + halfWidth, centro, dispersao, amostras: alike.length }
}

/** Fewer around a tissue are strays of its own. */
export const LEAST_AROUND = 0.05

/**
 * Puts a tissue's limits half-way to what lies around it, or the given part of that: a voxel at the border, or of a
 * thick slice, holds some of both, and belongs to the one that it holds more of.
 */
export function halfWayOut(tissue: RobustRange, around: Float32Array, part: number): RobustRange {
  const { inf, sup, centro } = tissue
  const limit = (own: number, others: Float32Array) => {
    if (others.length < LEAST_AROUND * around.length) return own
    const halfWay = centro + (part * (medianaOrdenada(others.sort(), others.length) - centro)) / 2
    // What a narrow range leaves out is the tissue's, too, and must not narrow it further.
    return part < 1 && Math.abs(halfWay - centro) < Math.abs(own - centro) ? own : halfWay
  }
  return {
    ...tissue,
    inf: limit(
      inf,
      around.filter((sample) => sample < inf),
    ),
    sup: limit(
      sup,
      around.filter((sample) => sample > sup),
    ),
  }
}

export function medianaOrdenada(ascending: ArrayLike<number>, n: number): number {
  if (n <= 0) return Number.NaN
  const middle = Math.floor(n / 2)
  return n % 2 ? ascending[middle]! : (ascending[middle - 1]! + ascending[middle]!) / 2
}
