import { decimalDaTela } from '../../shell'

/** Seconds as a clock shows them: 65.4 is "1:05,4". */
export function clock(seconds: number): string {
  if (!Number.isFinite(seconds)) return '—'
  // Rounded first, or 59.96 would be "0:60,0".
  const tenths = Math.round(Math.abs(seconds) * 10)
  const sign = seconds < 0 && tenths > 0 ? '-' : ''
  const hours = Math.floor(tenths / 36_000)
  const minutes = Math.floor(tenths / 600) % 60
  const rest = decimalDaTela(((tenths % 600) / 10).toFixed(1).padStart(4, '0'))
  return hours > 0
    ? `${sign}${hours}:${String(minutes).padStart(2, '0')}:${rest}`
    : `${sign}${minutes}:${rest}`
}

/** Of the finite values; both 0 when there is none. */
export function extremos(values: ArrayLike<number>): { min: number; max: number } {
  let min = Number.POSITIVE_INFINITY
  let max = Number.NEGATIVE_INFINITY
  for (let i = 0; i < values.length; i++) {
    const value = values[i]!
    // Neither comparison holds for NaN.
    if (value < min && value !== Number.NEGATIVE_INFINITY) min = value
    if (value > max && value !== Number.POSITIVE_INFINITY) max = value
  }
  return min <= max ? { min, max } : { min: 0, max: 0 }
}

/** Of the finite values, the one in the middle; 0 when there is none. */
export function mediana(values: Float32Array): number {
  const rest = new Float32Array(values.length)
  let count = 0
  for (let i = 0; i < values.length; i++) {
    const value = values[i]!
    // Only of infinities and NaN the difference is not 0.
    if (value - value === 0) rest[count++] = value
  }
  const middle = count >> 1
  // Only the side that holds the middle is put in order: sorting everything takes three to six times as long.
  for (let low = 0, high = count - 1; low < high; ) {
    const pivot = rest[middle]!
    let i = low
    let j = high
    while (i <= j) {
      while (rest[i]! < pivot) i++
      while (rest[j]! > pivot) j--
      if (i > j) break
      const value = rest[i]!
      rest[i++] = rest[j]!
      rest[j--] = value
    }
    if (j < middle) low = i
    if (i > middle) high = j
  }
  return count ? rest[middle]! : 0
}

/** The next of …, 1, 2, 5, 10, 20, 50, … that is no smaller. */
export function niceValue(value: number): number {
  if (!(value > 0 && value < Number.POSITIVE_INFINITY)) return 1
  const exponent = Math.floor(Math.log10(value))
  const ratio = value / 10 ** exponent
  const step = [1, 2, 5].find((step) => ratio <= step + 1e-9) ?? 10
  // Read from text: 5 * 10 ** -2 is not quite 0.05.
  return Number(`${step}e${exponent}`)
}

const TICK_STEPS = [0.02, 0.05, 0.1, 0.2, 0.25, 0.5, 1, 2, 5, 10, 15, 30, 60, 120, 300]

/** Seconds between the marks of a time axis that shows so many. */
export function tickStep(windowSeconds: number): number {
  return TICK_STEPS.find((step) => step >= windowSeconds / 8) ?? 600
}

/** The multiples of a step within a range, both ends included. */
export function ticks(from: number, to: number, step: number): number[] {
  const found: number[] = []
  for (let n = Math.ceil(from / step - 1e-9); n * step <= to + 1e-9; n++) found.push(n * step)
  return found
}

/** The text as drawn in the context's font, cut with an ellipsis where it would be wider. */
export function truncateToWidth(context: CanvasRenderingContext2D, text: string, width: number): string {
  // Recorders write whole pages into a marker. No letter is narrower than a pixel.
  const start = text.slice(0, Math.ceil(width) + 1)
  if (start.length === text.length && context.measureText(text).width <= width) return text
  let fitting = 1
  for (let tooLong = start.length; tooLong - fitting > 1; ) {
    const middle = (fitting + tooLong) >> 1
    if (context.measureText(`${start.slice(0, middle)}…`).width <= width) fitting = middle
    else tooLong = middle
  }
  return `${start.slice(0, fitting)}…`
}

export function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(value, high))
}
