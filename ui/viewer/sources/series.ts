/*
 * Builds a series of maps from raw values or from overlays and answers questions about it. The
 * value of position i at instant k stands at `k * nPos + i`, and the functions here rely on that
 * layout. `montarSerie` checks the sizes, and `serieDeOverlays` ends in it too, so the readers can
 * count on at least one position and one instant. `resumirSerie` goes over the values once, and
 * `posicoesMaisAtivas` ranks positions from its result alone. For a picture, `mapaNoInstante` cuts
 * out one map, `limitesDeCor` gives its bounds and `colorirMapa` turns both into colours.
 */
import { type Colormap, t } from '../../shell'
import { packColour } from '../painted'

/** Maps of the same positions, one after the other in time. */
export interface SourceSeries {
  nPos: number
  nInstantes: number
  /** In seconds, or the numbers of the instants. */
  tempos: Float64Array
  /** All positions of the first instant, then of the next. */
  valores: Float32Array
  minGlobal: number
  maxGlobal: number
}

export interface SourcePosition {
  indice: number
  x: number | null
  y: number | null
  z: number | null
  maximo: number
}

/** Its failures are for people to read. */
export function montarSerie(
  valores: Float32Array,
  nPos: number,
  nInstantes: number,
  tempos?: ArrayLike<number> | null,
): SourceSeries {
  if (!(Number.isInteger(nPos) && nPos > 0)) throw new Error(t('bancada.serie.posicoes', { n: nPos }))
  if (!(Number.isInteger(nInstantes) && nInstantes > 0)) {
    throw new Error(t('bancada.serie.instantes', { n: nInstantes }))
  }
  const esperado = nPos * nInstantes
  // Too many values are accepted and the surplus is cut off below; too few are refused.
  if (valores.length < esperado) {
    const sizes = { n: valores.length, posicoes: nPos, instantes: nInstantes, esperado }
    throw new Error(t('bancada.serie.valores', sizes))
  }
  // A view, not a copy: writing to the caller's array later changes the series, but not its
  // minimum and maximum.
  const used = valores.subarray(0, esperado)
  const [minGlobal, maxGlobal] = rangeOf(used)
  // Too short a list of times is dropped as a whole, and the instants are numbered from 0 instead.
  const hasTimes = tempos && tempos.length >= nInstantes
  const times = Float64Array.from({ length: nInstantes }, (_, i) => (hasTimes ? tempos[i]! : i))
  return { nPos, nInstantes, tempos: times, valores: used, minGlobal, maxGlobal }
}

/** Each map of a surface is one instant. */
export function serieDeOverlays(overlays: readonly { name: string; data: Float32Array }[]): SourceSeries {
  // Without overlays this is 0, which `montarSerie` refuses.
  const nPos = overlays[0]?.data.length ?? 0
  const valores = new Float32Array(nPos * overlays.length)
  for (const [k, { data }] of overlays.entries()) {
    // Checked before copying, because a longer map would run into the place of the next one and a
    // shorter one would leave zeros.
    if (data.length !== nPos) {
      throw new Error(t('bancada.serie.sobreposicao', { k, n: data.length, primeira: nPos }))
    }
    valores.set(data, k * nPos)
  }
  return montarSerie(valores, nPos, overlays.length, temposDosNomes(overlays.map(({ name }) => name)))
}

/** "t=0.125" stands for 0.125 s. Null unless every name tells its time. */
export function temposDosNomes(names: readonly string[]): number[] | null {
  const times = names.map((name) => {
    // Takes either case, spaces around the sign, and a decimal comma or point; the t may stand
    // anywhere in the name.
    const [, time] = /t\s*=\s*(-?\d+(?:[.,]\d+)?)/i.exec(name) ?? []
    return time === undefined ? Number.NaN : Number(time.replace(',', '.'))
  })
  return times.every(Number.isFinite) ? times : null
}

/** Of the finite values; 0 and 0 without any. */
function rangeOf(values: Float32Array): [number, number] {
  let [min, max] = [Infinity, -Infinity]
  for (let i = 0; i < values.length; i++) {
    const value = values[i]!
    if (!Number.isFinite(value)) continue
    if (value < min) min = value
    if (value > max) max = value
  }
  // Only when no finite value was met are the two still crossed.
  return min > max ? [0, 0] : [min, max]
}

export function mapaNoInstante({ nPos, nInstantes, valores }: SourceSeries, instant: number): Float32Array {
  const k = Math.max(0, Math.min(nInstantes - 1, instant))
  // A view into the series, so whoever writes to the map changes the series.
  return valores.subarray(k * nPos, (k + 1) * nPos)
}

/** The times ascend. */
export function instanteMaisProximo({ tempos }: SourceSeries, t: number): number {
  if (!Number.isFinite(t)) return 0
  let low = 0
  let high = tempos.length - 1
  // Halves the range until low and high are neighbours. With times 0, 0.1, 0.2, 0.4 and t = 0.31
  // it ends at 2 and 3; 0.4 is nearer, so the answer is 3. A tie goes to the earlier instant.
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (tempos[middle]! <= t) low = middle
    else high = middle
  }
  return t - tempos[low]! <= tempos[high]! - t ? low : high
}

/** What one pass over the whole series tells. */
export interface SeriesSummary {
  /** Where and when the largest value stands. */
  pico: { instante: number; posicao: number }
  /** The largest value of each instant. */
  envelope: Float32Array
  /** The largest value of each position. */
  maxima: Float32Array
}

export function resumirSerie({ nPos, nInstantes, valores }: SourceSeries): SeriesSummary {
  const envelope = new Float32Array(nInstantes)
  // A position without any finite value keeps -Infinity, by which `posicoesMaisAtivas` leaves it
  // out. Starting from 0 would hide maxima below zero.
  const maxima = new Float32Array(nPos).fill(-Infinity)
  const pico = { instante: 0, posicao: 0 }
  let highest = -Infinity
  for (let k = 0; k < nInstantes; k++) {
    let most = -Infinity
    for (let i = 0; i < nPos; i++) {
      const value = valores[k * nPos + i]!
      if (!Number.isFinite(value)) continue
      if (value > most) most = value
      if (value > maxima[i]!) maxima[i] = value
      // Strictly greater, so the first of equal peaks stays.
      if (value > highest) {
        highest = value
        pico.instante = k
        pico.posicao = i
      }
    }
    envelope[k] = most > -Infinity ? most : 0
  }
  return { pico, envelope, maxima }
}

export function curvaDaPosicao({ nPos, nInstantes, valores }: SourceSeries, position: number): Float32Array {
  const at = Math.max(0, Math.min(nPos - 1, position))
  return Float32Array.from({ length: nInstantes }, (_, k) => {
    // Gaps become 0 here so that the curve can be drawn, whereas the summary skips them.
    const value = valores[k * nPos + at]!
    return Number.isFinite(value) ? value : 0
  })
}

export function posicoesMaisAtivas({ maxima }: SeriesSummary, count: number): SourcePosition[] {
  const places = [...maxima.keys()].filter((i) => maxima[i]! > -Infinity)
  // The sort is stable: equal maxima stay in the order of their indices.
  places.sort((a, b) => maxima[b]! - maxima[a]!)
  return places
    .slice(0, count)
    .map((indice) => ({ indice, x: null, y: null, z: null, maximo: maxima[indice]! }))
}

export type ScaleMode = 'fixa' | 'instante'

export function limitesDeCor(series: SourceSeries, modo: ScaleMode, instant: number): [number, number] {
  // Fixed bounds let a colour mean the same value at every instant; the others stretch the colours
  // over each map by itself.
  return modo === 'fixa' ? [series.minGlobal, series.maxGlobal] : rangeOf(mapaNoInstante(series, instant))
}

/** Of each position, as `packColour` does; 0 where the map isn't lit, as below the threshold. */
export type ColouredMap = Uint32Array

export function colorirMapa(
  mapa: Float32Array,
  [min, max]: readonly [number, number],
  limiar: number,
  colours: Colormap,
  out: ColouredMap | null,
): ColouredMap {
  // An array of the right length is overwritten and returned, so its earlier content is lost to
  // whoever still holds it.
  const map = out?.length === mapa.length ? out : new Uint32Array(mapa.length)
  const packed = Uint32Array.from({ length: 256 }, (_, i) =>
    packColour(colours[3 * i]!, colours[3 * i + 1]!, colours[3 * i + 2]!),
  )
  // With equal bounds each share becomes 0, so any threshold above 0 leaves the map unlit.
  const scale = max > min ? 1 / (max - min) : 0
  for (let i = 0; i < mapa.length; i++) {
    const value = mapa[i]!
    // The threshold is compared with this share of the range, not with the value: 3 between -9 and
    // 5 gives 12 / 14, about 0.857, and colour 219. A share equal to the threshold is lit.
    const share = Number.isFinite(value) ? Math.max(0, Math.min(1, (value - min) * scale)) : 0
    map[i] = share < limiar ? 0 : packed[Math.round(share * 255)]!
  }
  return map
}
