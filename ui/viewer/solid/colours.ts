import type { TransferTable } from './types'

type Rgb = readonly [red: number, green: number, blue: number]

const WHITE: Rgb = [255, 255, 255]
/** Turned by it again and again, no hue comes near an earlier one for long. */
const GOLDEN_ANGLE = 137.508

/** "#rgb" or "#rrggbb"; white for anything else. */
export function corParaRgb(cor: string): Rgb {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(cor.trim())?.[1]
  if (!digits) return WHITE
  const value = Number.parseInt(digits.length === 3 ? digits.replace(/./g, '$&$&') : digits, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

/** The colours of the labels that occur, ascending. Those without a declared one get one by their place among them. */
export function construirCoresRotulo(
  valores: readonly number[],
  declaradas: Readonly<Record<number, string>> = {},
  ocultos: ReadonlySet<number> = new Set(),
): TransferTable {
  const table = new Uint8Array(1024)
  for (const [i, label] of valores.entries()) {
    if (label <= 0 || label > 255 || ocultos.has(label)) continue
    const declared = declaradas[label]
    const colour = declared ? corParaRgb(declared) : hslParaRgb((i * GOLDEN_ANGLE) % 360, 0.62, 0.58)
    table.set([...colour, 255], 4 * label)
  }
  return table
}

export function corDaTabela(tabela: TransferTable, valor: number): string {
  if (valor <= 0 || valor > 255) return '#000000'
  const digits = Array.from(tabela.subarray(4 * valor, 4 * valor + 3), (byte) =>
    byte.toString(16).padStart(2, '0'),
  )
  return `#${digits.join('')}`
}

/** A hue in degrees, saturation and lightness from 0 to 1. */
export function hslParaRgb(h: number, s: number, l: number): Rgb {
  const spread = s * Math.min(l, 1 - l)
  const channel = (turn: number) => {
    const k = (turn + h / 30) % 12
    return Math.round(255 * (l - spread * Math.max(-1, Math.min(k - 3, 9 - k, 1))))
  }
  return [channel(0), channel(8), channel(4)]
}
