/** In millimetres. */
export interface LengthSummary {
  n: number
  media: number
  mediana: number
  min: number
  max: number
  total: number
}

export interface LengthHistogram {
  contagens: Uint32Array
  /** Where each bar begins. */
  limites: Float64Array
  larguraCaixa: number
  min: number
  max: number
  /** The largest count. */
  pico: number
}

export function resumoComprimento(lengths: Float32Array): LengthSummary {
  const n = lengths.length
  if (!n) return { n, media: 0, mediana: 0, min: 0, max: 0, total: 0 }
  let total = 0
  for (let i = 0; i < n; i++) total += lengths[i]!
  // A copy is sorted, since sorting works in place and the caller's lengths stand in the order of
  // the streamlines.
  const sorted = lengths.slice().sort()
  // Both places are the same for an odd count: 2 and 2 of five. Of four they are 1 and 2, and
  // their mean is taken.
  const mediana = (sorted[(n - 1) >> 1]! + sorted[n >> 1]!) / 2
  return { n, media: total / n, mediana, min: sorted[0]!, max: sorted[n - 1]!, total }
}

export function histogramaComprimento(lengths: Float32Array, bars = 32): LengthHistogram {
  const count = Math.max(1, Math.floor(bars))
  const contagens = new Uint32Array(count)
  const limites = new Float64Array(count)
  if (!lengths.length) return { contagens, limites, larguraCaixa: 0, min: 0, max: 0, pico: 0 }
  let [min, max] = [Infinity, -Infinity]
  for (let i = 0; i < lengths.length; i++) {
    min = Math.min(min, lengths[i]!)
    max = Math.max(max, lengths[i]!)
  }
  // Zero when all lengths are equal, which puts them all into the first bar instead of dividing by
  // zero. From 10 to 42 with 32 bars each is 1 wide, and 42 itself would fall into bar 32, one too
  // far.
  const larguraCaixa = max > min ? (max - min) / count : 0
  for (let i = 0; i < lengths.length; i++) {
    // The longest one stands in the last bar.
    const bar = larguraCaixa ? Math.min(count - 1, Math.floor((lengths[i]! - min) / larguraCaixa)) : 0
    contagens[bar]!++
  }
  for (let bar = 0; bar < count; bar++) limites[bar] = min + bar * larguraCaixa
  return { contagens, limites, larguraCaixa, min, max, pico: Math.max(...contagens) }
}
