import { fft, meanOf, proximaPotenciaDeDois } from '../../../shared/fft'

/** How much of a signal lies at which frequency, as Welch estimates it: the mean over half-overlapping segments. */
export interface WelchSpectrum {
  freqs: Float64Array
  /** One-sided, in the signal's unit squared per Hz. */
  psd: Float64Array
  picoFreq: number
  picoValor: number
  /** Samples in each segment. */
  segmento: number
  segmentos: number
  taxa: number
}

/** A spectrum for each moment, as a picture: time runs to the right, and the highest frequency is the first row. */
export interface Spectrogram {
  /** Decibels, row by row. */
  valores: Float32Array
  colunas: number
  linhas: number
  fMax: number
  dbMin: number
  dbMax: number
  segmento: number
}

export interface Band {
  nome: string
  de: number
  ate: number
  cor: string
}

/** The rhythms of the EEG, in Hz. */
export const BANDAS: readonly Band[] = [
  { nome: 'δ', de: 0.5, ate: 4, cor: 'rgba(139, 92, 246, 0.13)' },
  { nome: 'θ', de: 4, ate: 8, cor: 'rgba(34, 211, 238, 0.13)' },
  { nome: 'α', de: 8, ate: 13, cor: 'rgba(52, 211, 153, 0.13)' },
  { nome: 'β', de: 13, ate: 30, cor: 'rgba(251, 191, 36, 0.13)' },
  { nome: 'γ', de: 30, ate: 80, cor: 'rgba(248, 113, 113, 0.13)' },
]

const SHORTEST_SEGMENT = 32

/** Null for what is too short, or has no rate. */
export function welch(samples: ArrayLike<number>, rate: number, segment: number): WelchSpectrum | null {
  const n = samples.length
  if (n < 64 || !isRate(rate)) return null
  const segmento = segmentWithin(n, Math.min(segment, Math.max(64, Math.floor(n / 4))))
  if (segmento < SHORTEST_SEGMENT) return null
  const densities = densityReader(samples, rate, segmento)
  const psd = new Float64Array(segmento / 2 + 1)
  let segmentos = 0
  for (let start = 0; start + segmento <= n; start += segmento / 2) {
    densities(start, (k, density) => {
      psd[k]! += density
    })
    segmentos++
  }
  const freqs = psd.map((_, k) => (k * rate) / segmento)
  let peak = -1
  for (let k = 0; k < psd.length; k++) {
    psd[k]! /= segmentos
    // Slower than this is drift.
    if (freqs[k]! >= 0.5 && psd[k]! > (psd[peak] ?? 0)) peak = k
  }
  return {
    freqs,
    psd,
    picoFreq: freqs[peak] ?? 0,
    picoValor: psd[peak] ?? 0,
    segmento,
    segmentos,
    taxa: rate,
  }
}

/** Between two frequencies, in the signal's unit squared. */
export function potenciaNaBanda({ freqs, psd }: WelchSpectrum, from: number, to: number): number {
  let power = 0
  for (let k = 1; k < freqs.length; k++) {
    const width = Math.min(freqs[k]!, to) - Math.max(freqs[k - 1]!, from)
    if (width > 0) power += ((psd[k - 1]! + psd[k]!) / 2) * width
  }
  return power
}

/** Null for what is too short, or has no rate. */
export function espectrograma(
  samples: ArrayLike<number>,
  rate: number,
  columns: number,
  highest: number,
): Spectrogram | null {
  const n = samples.length
  if (n < 128 || !isRate(rate)) return null
  const segmento = segmentWithin(n, Math.min(1024, Math.max(64, Math.floor(n / 24))))
  if (segmento < SHORTEST_SEGMENT) return null
  const wanted = Math.min(Math.max(columns, 24), Math.max(24, n - segmento + 1))
  const hop = Math.max(1, Math.floor((n - segmento) / Math.max(1, wanted - 1)))
  const colunas = Math.floor((n - segmento) / hop) + 1
  const fMax = Math.min(rate / 2, highest)
  const bins = segmento / 2
  const linhas = Math.min(Math.max(2, Math.round((fMax / (rate / 2)) * bins) + 1), bins + 1)

  const densities = densityReader(samples, rate, segmento)
  const valores = new Float32Array(linhas * colunas)
  const sampled: number[] = []
  for (let column = 0; column < colunas; column++) {
    densities(column * hop, (k, density) => {
      if (k >= linhas) return
      const decibels = 10 * Math.log10(density + 1e-30)
      valores[(linhas - 1 - k) * colunas + column] = decibels
      if (k > 0 && column % 4 === 0) sampled.push(decibels)
    })
  }
  const sorted = Float64Array.from(sampled).sort()
  const dbMin = sorted[Math.floor(0.08 * sorted.length)] ?? -120
  const dbMax = sorted[Math.floor(0.995 * sorted.length)] ?? 0
  return {
    valores,
    colunas,
    linhas,
    fMax,
    dbMin,
    dbMax: dbMax > dbMin ? dbMax : dbMin + 1,
    segmento,
  }
}

/** The power of two that reaches `wanted` and still fits into the samples. */
function segmentWithin(n: number, wanted: number): number {
  let segment = proximaPotenciaDeDois(wanted)
  while (segment > n) segment /= 2
  return segment
}

/** Reads the power spectral density of the segment that begins at a sample, frequency by frequency. */
function densityReader(samples: ArrayLike<number>, rate: number, segment: number) {
  const window = janelaHann(segment)
  const scale = 1 / (rate * window.reduce((sum, weight) => sum + weight * weight, 0))
  const real = new Float64Array(segment)
  const imaginary = new Float64Array(segment)
  return (start: number, take: (k: number, density: number) => void) => {
    const mean = meanOf(samples, start, start + segment)
    for (let i = 0; i < segment; i++) {
      const value = samples[start + i]!
      real[i] = (Number.isFinite(value) ? value - mean : 0) * window[i]!
    }
    imaginary.fill(0)
    fft(real, imaginary)
    for (let k = 0; k <= segment / 2; k++) {
      // All but the first and the last stand for a negative frequency as well.
      const sides = k === 0 || k === segment / 2 ? 1 : 2
      take(k, sides * (real[k]! ** 2 + imaginary[k]! ** 2) * scale)
    }
  }
}

/** The symmetric window: 0 at both ends. */
function janelaHann(n: number): Float64Array {
  return Float64Array.from({ length: n }, (_, i) =>
    n === 1 ? 1 : 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / (n - 1)),
  )
}

function isRate(rate: number): boolean {
  return rate > 0 && rate < Number.POSITIVE_INFINITY
}
