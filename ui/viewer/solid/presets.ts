/*
 * Holds ready-made transfer curves and fits a chosen one to the current window. Each curve is
 * stored by intensity, either in Hounsfield units or as parts of the volume's range, and is
 * converted to positions from 0 to 1 within the window. It therefore has to be computed again
 * whenever the window changes.
 */
import type { TextKey } from '../../../shared/i18n'
import { byPosition, novoPonto } from './transfer'
import type { TransferPoint, ValueRange } from './types'

/** Value, opacity and colour. */
type PresetPoint = readonly [value: number, opacity: number, colour: string]

/**
 * `relativo` is required because it serves wherever `hu` is missing or the values don't look like
 * Hounsfield units.
 */
export interface TransferPreset {
  id: string
  chave: TextKey
  /** In Hounsfield units, for computed tomography. */
  hu?: readonly PresetPoint[]
  /** In parts of the volume's range. */
  relativo: readonly PresetPoint[]
}

export const PREDEFINICOES: readonly TransferPreset[] = [
  {
    id: 'cinza',
    chave: 'volume3d.pre.cinza',
    relativo: [
      [0, 0, '#000000'],
      [0.22, 0.02, '#3d3d42'],
      [0.6, 0.26, '#a6a6ad'],
      [1, 0.9, '#ffffff'],
    ],
  },
  {
    id: 'osso_tc',
    chave: 'volume3d.pre.osso_tc',
    hu: [
      [-1024, 0, '#000000'],
      [140, 0, '#6b4a2c'],
      [300, 0.18, '#c8a678'],
      [700, 0.62, '#efe3c8'],
      [1500, 0.95, '#fffdf6'],
    ],
    relativo: [
      [0, 0, '#000000'],
      [0.55, 0, '#6b4a2c'],
      [0.68, 0.2, '#c8a678'],
      [0.85, 0.65, '#efe3c8'],
      [1, 0.95, '#fffdf6'],
    ],
  },
  {
    id: 'partes_moles_tc',
    chave: 'volume3d.pre.partes_moles_tc',
    hu: [
      [-1024, 0, '#000000'],
      [-160, 0, '#3a1f16'],
      [-40, 0.05, '#8c4b3a'],
      [60, 0.24, '#d8907a'],
      [140, 0.42, '#f2c9b4'],
      [500, 0.55, '#fff0e6'],
      [1500, 0.72, '#fffaf2'],
    ],
    relativo: [
      [0, 0, '#000000'],
      [0.18, 0, '#3a1f16'],
      [0.3, 0.06, '#8c4b3a'],
      [0.45, 0.26, '#d8907a'],
      [0.6, 0.44, '#f2c9b4'],
      [1, 0.7, '#fffaf2'],
    ],
  },
  {
    id: 'angiografia',
    chave: 'volume3d.pre.angiografia',
    hu: [
      [-1024, 0, '#000000'],
      [120, 0, '#3d0b0b'],
      [220, 0.12, '#a11212'],
      [380, 0.48, '#e8402a'],
      [650, 0.82, '#ffb54a'],
      [1600, 0.96, '#fff6d8'],
    ],
    relativo: [
      [0, 0, '#000000'],
      [0.42, 0, '#3d0b0b'],
      [0.55, 0.14, '#a11212'],
      [0.72, 0.5, '#e8402a'],
      [0.88, 0.84, '#ffb54a'],
      [1, 0.96, '#fff6d8'],
    ],
  },
  {
    id: 'cerebro_mri',
    chave: 'volume3d.pre.cerebro_mri',
    relativo: [
      [0, 0, '#000000'],
      [0.12, 0, '#1b2033'],
      [0.22, 0.04, '#4a5570'],
      [0.36, 0.14, '#8e8071'],
      [0.55, 0.36, '#c9b49a'],
      [0.78, 0.62, '#eee0cd'],
      [1, 0.86, '#fffaf2'],
    ],
  },
]

/** Whether values are Hounsfield units, by their range: no file says so. */
export function pareceTC({ min, max }: ValueRange): boolean {
  // Both ends must reach far enough: -1024 to 3071 passes, while 0 to 3000 fails for want of
  // negative values.
  return min <= -500 && max >= 800
}

/** A preset's curve, which keeps to the same values however the window lies. */
export function pontosDaPredefinicao(
  pre: TransferPreset,
  faixa: ValueRange,
  { low, high }: { low: number; high: number },
): TransferPoint[] {
  const hu = pareceTC(faixa) ? pre.hu : undefined
  // An empty or infinite window would divide by zero or give NaN, so it counts as one unit wide.
  const width = Number.isFinite(high - low) && high !== low ? high - low : 1
  const points = (hu ?? pre.relativo)
    .map(([value, opacity, colour]) => {
      // With a range of 0 to 1000 and a window of 100 to 600, the relative value 0.55 is intensity
      // 550 and lands at 0.9. In Hounsfield units, 300 in a window of -200 to 800 lands at 0.5.
      const intensity = hu ? value : faixa.min + value * (faixa.max - faixa.min)
      return novoPonto(unit((intensity - low) / width), unit(opacity), colour)
    })
    .sort(byPosition)
  // Of the points beyond an end of the window, only the nearest tells how the curve goes on.
  const inside = points.filter(
    ({ posicao }, i) =>
      !(posicao === 0 && points[i + 1]?.posicao === 0) && !(posicao === 1 && points[i - 1]?.posicao === 1),
  )
  // When all points fall beyond the same end of the window, a single one is left, which makes no
  // curve; a plain ramp from black to white stands in.
  return inside.length < 2 ? [novoPonto(0, 0, '#000000'), novoPonto(1, 0.9, '#ffffff')] : inside
}

/**
 * Limits to 0 to 1. NaN fails the comparison and becomes 0 too.
 */
function unit(value: number): number {
  return value > 0 ? Math.min(1, value) : 0
}
