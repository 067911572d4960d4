import type { Triple } from '../../../shared/imaging'
import { type Camera, camDe, type StandardView } from '../gpu'
import type { ElectrodePosition } from './sheet'

/** From where the viewer looks, in radians: around the head, and upwards. */
export interface Angles {
  azimute: number
  elevacao: number
}

export const ANGLES: Record<StandardView, Angles> = {
  esquerda: { azimute: Math.PI, elevacao: 0 },
  direita: { azimute: 0, elevacao: 0 },
  anterior: { azimute: Math.PI / 2, elevacao: 0 },
  posterior: { azimute: -Math.PI / 2, elevacao: 0 },
  superior: { azimute: -Math.PI / 2, elevacao: Math.PI / 2 },
  inferior: { azimute: Math.PI / 2, elevacao: -Math.PI / 2 },
}

const STEEPEST = Math.PI / 2 - 0.01

export function clampElevation(elevacao: number): number {
  return Math.max(-STEEPEST, Math.min(STEEPEST, elevacao))
}

export function matrizDaCamera({ azimute: a, elevacao: e }: Angles): Camera {
  const [ca, sa, ce, se] = [Math.cos(a), Math.sin(a), Math.cos(e), Math.sin(e)]
  return camDe([-sa, ca, 0], [-se * ca, -se * sa, ce], [ce * ca, ce * sa, se])
}

/** From outside, straight onto a place of the head. Null for its very middle. */
export function anglesTowards({ x, y, z }: ElectrodePosition, centre: Triple): Angles | null {
  const [dx, dy, dz] = [x - centre[0], y - centre[1], z - centre[2]]
  const length = Math.hypot(dx, dy, dz)
  if (length < 1e-6) return null
  return { azimute: Math.atan2(dy, dx), elevacao: clampElevation(Math.asin(dz / length)) }
}

/** A position on the screen, in pixels. */
export interface ScreenElectrode {
  position: ElectrodePosition
  px: number
  py: number
  /** Nearer positions have more of it. */
  z: number
  /** On the half of the head that looks at the viewer. */
  frente: boolean
}

/** Places on the midline are seen from either side. */
const ROUNDING_MM = 1e-6

export function projetarEletrodos(
  positions: readonly ElectrodePosition[],
  meshCentre: Triple,
  headCentre: Triple,
  camera: Camera,
  { width, height, scale }: { width: number; height: number; scale: number },
): ScreenElectrode[] {
  const along = (row: 0 | 3 | 6, { x, y, z }: ElectrodePosition, centre: Triple) =>
    camera[row]! * (x - centre[0]) + camera[row + 1]! * (y - centre[1]) + camera[row + 2]! * (z - centre[2])
  return positions.map((position) => ({
    position,
    px: width / 2 + along(0, position, meshCentre) * scale,
    py: height / 2 - along(3, position, meshCentre) * scale,
    z: along(6, position, meshCentre),
    frente: along(6, position, headCentre) > -ROUNDING_MM,
  }))
}

/** The one that a person means: one that is in front, and of those the nearest. */
export function eletrodoNoPonto(
  seen: readonly ScreenElectrode[],
  px: number,
  py: number,
  radius: number,
): ElectrodePosition | null {
  let best: ScreenElectrode | null = null
  for (const mark of seen) {
    if (Math.hypot(mark.px - px, mark.py - py) > radius) continue
    if (!best || (mark.frente !== best.frente ? mark.frente : mark.z > best.z)) best = mark
  }
  return best?.position ?? null
}

const COLOURS = [
  [52, 211, 153],
  [250, 204, 21],
  [244, 63, 94],
] as const

/** Green on the scalp, yellow half way to `limitMm`, and red from there on. */
export function corDaDistancia(distance: number | null, limitMm: number): string {
  if (distance === null) return '#94a3b8'
  const share = Math.max(0, Math.min(1, distance / limitMm))
  const [from, to] = share < 0.5 ? [COLOURS[0], COLOURS[1]] : [COLOURS[1], COLOURS[2]]
  const part = share < 0.5 ? 2 * share : 2 * share - 1
  return `rgb(${from.map((channel, i) => Math.trunc(channel + part * (to[i]! - channel))).join(' ')})`
}
