import { COLORMAPS, type ColormapName } from '../../shared/constants'

/** 256 entries of red, green and blue; entry 0 colours the low end of a range. Only ever read. */
export type Colormap = Uint8ClampedArray

export interface ColormapStop {
  /** From 0 to 1. */
  at: number
  color: readonly [red: number, green: number, blue: number]
}

const STOPS: Record<ColormapName, [at: number, red: number, green: number, blue: number][]> = {
  grayscale: [
    [0, 0, 0, 0],
    [1, 255, 255, 255],
  ],
  hot: [
    [0, 0, 0, 0],
    [0.36, 179, 0, 0],
    [0.72, 255, 204, 0],
    [1, 255, 255, 255],
  ],
  viridis: [
    [0, 68, 1, 84],
    [0.13, 71, 44, 122],
    [0.25, 59, 81, 139],
    [0.38, 44, 113, 142],
    [0.5, 33, 144, 141],
    [0.63, 39, 173, 129],
    [0.75, 92, 200, 99],
    [0.88, 170, 220, 50],
    [1, 253, 231, 37],
  ],
  cool: [
    [0, 0, 255, 255],
    [1, 255, 0, 255],
  ],
  spectral: [
    [0, 94, 79, 162],
    [0.2, 50, 136, 189],
    [0.35, 102, 194, 165],
    [0.5, 255, 255, 191],
    [0.7, 253, 174, 97],
    [0.9, 213, 62, 79],
    [1, 158, 1, 66],
  ],
  bone: [
    [0, 0, 0, 0],
    [0.375, 84, 84, 116],
    [0.75, 169, 200, 200],
    [1, 255, 255, 255],
  ],
  jet: [
    [0, 0, 0, 131],
    [0.125, 0, 60, 170],
    [0.375, 5, 255, 255],
    [0.625, 255, 255, 0],
    [0.875, 250, 0, 0],
    [1, 128, 0, 0],
  ],
}

/** In the order of every list of colour maps. */
export const COLORMAP_NAMES = COLORMAPS.map((map) => map.value)

const TABLES = new Map<string, Colormap>(
  COLORMAP_NAMES.map((name) => [name, ramp(STOPS[name].map(([at, ...color]) => ({ at, color })))]),
)

/** The table of a colour map; a name that we don't have gives the grey one. */
export function getColormap(name: string): Colormap {
  return TABLES.get(name) ?? TABLES.get('grayscale')!
}

/** A table that runs straight from each stop to the next. */
export function ramp(stops: ColormapStop[]): Colormap {
  const table = new Uint8ClampedArray(768) // rounds halves to the even neighbour
  for (let i = 0; i < 256; i++) {
    const t = i / 255
    const found = stops.findIndex((stop, k) => k + 1 < stops.length && stop.at <= t && t <= stops[k + 1]!.at)
    const from = stops[Math.max(0, found)]!
    const to = found < 0 ? stops.at(-1)! : stops[found + 1]!
    const share = to.at === from.at ? 0 : (t - from.at) / (to.at - from.at)
    for (let c = 0; c < 3; c++) table[i * 3 + c] = lerp(from.color[c]!, to.color[c]!, share)
  }
  return table
}

export function lerp(a: number, b: number, t: number): number {
  return a + (b - a) * t
}

/** From the centre and width of a display window to the range that it shows. */
export function windowToRange(center: number, width: number) {
  return { low: center - width / 2, high: center + width / 2 }
}

export function rangeToWindow(low: number, high: number) {
  return { center: (low + high) / 2, width: high - low }
}
