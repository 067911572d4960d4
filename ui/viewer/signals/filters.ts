import { sci, type Translate } from '../../shell'
import { fft, proximaPotenciaDeDois } from './fft'

/** Only for the eye: the recording stays as it is. Frequencies in Hz; null is off. */
export interface DisplayFilters {
  passaAlta: number | null
  passaBaixa: number | null
  /** Of the mains, whose harmonics go as well. */
  notch: number | null
}

export const FILTROS_DESLIGADOS: DisplayFilters = { passaAlta: null, passaBaixa: null, notch: null }

export function algumFiltroAtivo({ passaAlta, passaBaixa, notch }: DisplayFilters): boolean {
  return passaAlta !== null || passaBaixa !== null || notch !== null
}

export function descreverFiltros(t: Translate, { passaAlta, passaBaixa, notch }: DisplayFilters): string {
  const parts = [
    passaAlta !== null && t('sinal.filtros.pa', { valor: sci(passaAlta, 3) }),
    passaBaixa !== null && t('sinal.filtros.pb', { valor: sci(passaBaixa, 3) }),
    notch !== null && t('sinal.filtros.notch', { valor: notch }),
  ]
  return parts.filter(Boolean).join(' · ') || t('sinal.filtros.nenhum')
}

/** From 0 at `a` to 1 at `b`, along half a cosine. */
function rampaCosseno(x: number, a: number, b: number): number {
  if (b <= a) return x >= b ? 1 : 0
  if (x <= a) return 0
  return x >= b ? 1 : 0.5 - 0.5 * Math.cos((Math.PI * (x - a)) / (b - a))
}

const NOTCH_WIDTH_HZ = 1.5
/** Further away a notch changes nothing that anybody could see. */
const NOTCH_REACH_HZ = 6 * NOTCH_WIDTH_HZ

/** From 0, nothing passes, to 1. */
export function ganhoNaFrequencia(
  frequency: number,
  { passaAlta, passaBaixa, notch }: DisplayFilters,
): number {
  let gain = 1
  if (passaAlta !== null) gain *= rampaCosseno(frequency, 0.5 * passaAlta, 1.25 * passaAlta + 0.05)
  if (passaBaixa !== null) gain *= 1 - rampaCosseno(frequency, 0.9 * passaBaixa, 1.2 * passaBaixa + 0.5)
  if (notch === null) return gain
  const first = Math.max(1, Math.ceil((frequency - NOTCH_REACH_HZ) / notch))
  for (let harmonic = first * notch; harmonic <= frequency + NOTCH_REACH_HZ; harmonic += notch)
    gain *= 1 - Math.exp(-((frequency - harmonic) ** 2) / (2 * NOTCH_WIDTH_HZ ** 2))
  return gain
}

const SHORTEST = 16
/** Mirrored samples on both sides, so that the ends don't ring. */
const MARGIN = 512

/**
 * The samples of one channel as they are to be seen. When there is nothing to filter, or too little, they come back
 * as they are.
 */
export function filtrarParaExibicao(
  samples: Float32Array,
  rate: number,
  filters: DisplayFilters,
): Float32Array {
  return filterChannels([samples], () => rate, filters)[0]!
}

/** `filtrarParaExibicao` for many channels: two of one length and rate cost as much as one. */
export function filterChannels(
  channels: Float32Array[],
  rateOf: (samples: Float32Array) => number,
  filters: DisplayFilters,
): Float32Array[] {
  if (!algumFiltroAtivo(filters)) return channels
  const filtered = [...channels]
  const waiting = new Map<string, number>()
  const run = (first: number, second?: number) => {
    const both = second === undefined ? [channels[first]!] : [channels[first]!, channels[second]!]
    const [a, b] = filterTogether(both, rateOf(channels[first]!), filters)
    filtered[first] = a!
    if (second !== undefined) filtered[second] = b!
  }
  channels.forEach((samples, i) => {
    const rate = rateOf(samples)
    if (samples.length < SHORTEST || !(rate > 0 && rate < Number.POSITIVE_INFINITY)) return
    const alike = `${samples.length} ${rate}`
    const partner = waiting.get(alike)
    if (partner === undefined) waiting.set(alike, i)
    else {
      waiting.delete(alike)
      run(partner, i)
    }
  })
  for (const alone of waiting.values()) run(alone)
  return filtered
}

/** One or two signals as the parts of a complex one: gains are real, so neither ever meets the other. */
function filterTogether(signals: Float32Array[], rate: number, filters: DisplayFilters): Float32Array[] {
  const n = signals[0]!.length
  const margin = Math.min(n, MARGIN)
  const size = proximaPotenciaDeDois(n + 2 * margin)
  const parts = [new Float64Array(size), new Float64Array(size)] as const
  const means = signals.map((samples) => meanOf(samples))
  signals.forEach((samples, i) => {
    mirror(samples, means[i]!, margin, parts[i]!)
  })
  fft(...parts)
  weigh(...parts, gainsOf(size, rate, filters))
  fft(...parts, true)
  // A high-pass takes the mean away for good.
  return signals.map((_, i) => shifted(parts[i]!, margin, n, filters.passaAlta === null ? means[i]! : 0))
}

/** Values that are not finite count as 0. */
export function meanOf(samples: ArrayLike<number>, start = 0, end = samples.length): number {
  let sum = 0
  for (let i = start; i < end; i++) {
    const value = samples[i]!
    if (Number.isFinite(value)) sum += value
  }
  return sum / (end - start)
}

function mirror(samples: Float32Array, mean: number, margin: number, out: Float64Array) {
  const n = samples.length
  const period = 2 * n - 2
  for (let i = 0; i < out.length; i++) {
    const k = Math.abs(i - margin) % period
    const value = samples[k < n ? k : period - k]!
    out[i] = (Number.isFinite(value) ? value : 0) - mean
  }
}

function weigh(real: Float64Array, imaginary: Float64Array, gains: Float64Array) {
  const { length } = real
  for (let k = 0; k < length; k++) {
    const gain = gains[k <= length / 2 ? k : length - k]!
    real[k]! *= gain
    imaginary[k]! *= gain
  }
}

function shifted(values: Float64Array, from: number, length: number, by: number): Float32Array {
  const out = new Float32Array(length)
  for (let i = 0; i < length; i++) out[i] = values[from + i]! + by
  return out
}

// A page has channels of few lengths and rates, and the next page has the same.
const MOST_GAINS = 8
const knownGains = new Map<string, Float64Array>()

function gainsOf(size: number, rate: number, filters: DisplayFilters): Float64Array {
  const key = [size, rate, filters.passaAlta, filters.passaBaixa, filters.notch].join(' ')
  const known = knownGains.get(key)
  if (known) return known
  const gains = Float64Array.from({ length: size / 2 + 1 }, (_, k) =>
    ganhoNaFrequencia((k * rate) / size, filters),
  )
  if (knownGains.size >= MOST_GAINS) knownGains.delete(knownGains.keys().next().value!)
  knownGains.set(key, gains)
  return gains
}
