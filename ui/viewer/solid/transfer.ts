import { corParaRgb } from './colours'
import type { TransferPoint, TransferTable } from './types'

const BARRAS_HISTOGRAMA = 128
/** Many enough for its shape. */
const AMOSTRAS_HISTOGRAMA = 600_000

let points = 0

export function novoPonto(posicao: number, opacidade: number, cor: string): TransferPoint {
  return { id: ++points, posicao, opacidade, cor }
}

export function byPosition(a: TransferPoint, b: TransferPoint): number {
  return a.posicao - b.posicao
}

/** Colour and opacity over the window: between two points both change evenly, beyond the last ones they stay. */
export function construirTabela(pontos: readonly TransferPoint[]): TransferTable {
  const table = new Uint8Array(1024)
  const sorted = [...pontos].sort(byPosition)
  if (!sorted.length) return table
  const places = sorted.map(({ posicao }) => posicao)
  const values = sorted.map(({ cor, opacidade }) => [...corParaRgb(cor), 255 * opacidade])
  const last = sorted.length - 1
  for (let i = 0, next = 0; i < 256; i++) {
    const place = i / 255
    while (next < last && places[next]! < place) next++
    // Points in the same place make a step there.
    const before = place >= places[last]! ? last : Math.max(0, next - 1)
    const after = Math.max(before, next)
    const part = before < after ? (place - places[before]!) / (places[after]! - places[before]!) : 0
    for (let channel = 0; channel < 4; channel++) {
      const from = values[before]![channel]!
      table[4 * i + channel] = Math.round(from + part * (values[after]![channel]! - from))
    }
  }
  return table
}

/** How often values occur along the window, from 0 to 1 by the logarithm of their count. */
export function calcularHistograma(dados: Float32Array, baixo: number, alto: number): Float32Array {
  const bars = new Float32Array(BARRAS_HISTOGRAMA)
  if (!(alto > baixo)) return bars
  const perValue = BARRAS_HISTOGRAMA / (alto - baixo)
  const stride = Math.max(1, Math.floor(dados.length / AMOSTRAS_HISTOGRAMA))
  for (let i = 0; i < dados.length; i += stride) {
    const value = dados[i]!
    if (!Number.isFinite(value)) continue
    bars[Math.floor(Math.max(0, Math.min(BARRAS_HISTOGRAMA - 1, (value - baixo) * perValue)))]!++
  }
  const heights = bars.map(Math.log1p)
  const tallest = Math.max(...heights)
  return tallest > 0 ? heights.map((height) => height / tallest) : heights
}
