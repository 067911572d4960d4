import type { Triple } from '../../../../shared/imaging'
import { AXES, type Plane } from '../../kit'
import { BACKGROUND, type Behind } from './behind'
import { squaredReach } from './distances'
import { isWritable, type LockedIds, tabelaBloqueio } from './labels'

export interface StrokeOptions {
  /** Takes the segment away instead. */
  apagar?: boolean
  behind?: Behind
  /** Stays within the slice of `a`. Without one, the stroke is as thick as it is wide. */
  plano?: Plane | null
  bloqueados?: LockedIds
}

/** The axis across the slices of a plane. */
export function eixoDoPlano(plano: Plane): 0 | 1 | 2 {
  return AXES[plano].slice
}

/** Paints every voxel whose centre lies at most `raioMm` from the line between two places, given in voxels. */
export function pintarCapsula(
  rotulos: Uint8Array,
  dims: Triple,
  pixDims: Triple,
  a: Triple,
  b: Triple,
  raioMm: number,
  alvo: number,
  { apagar = false, behind = BACKGROUND, plano, bloqueados }: StrokeOptions = {},
) {
  const locked = tabelaBloqueio(bloqueados)
  if (!(raioMm > 0) || !isWritable(rotulos, dims, alvo, locked)) return
  const sizes: Triple = [...pixDims]
  const box = dims.map((count, axis) => {
    const margin = raioMm / pixDims[axis]! + 1
    const from = Math.floor(Math.min(a[axis]!, b[axis]!) - margin)
    const to = Math.ceil(Math.max(a[axis]!, b[axis]!) + margin)
    return [Math.max(0, from), Math.min(count - 1, to)] as const
  })
  if (plano) {
    const axis = eixoDoPlano(plano)
    const slice = Math.round(a[axis])
    if (slice < 0 || slice >= dims[axis]) return
    box[axis] = [slice, slice]
    // Only what lies along the slice counts as distance.
    sizes[axis] = 0
  }
  const isNear = nearLine(sizes, a, b, raioMm)
  const [[x0, x1], [y0, y1], [z0, z1]] = box as [Range, Range, Range]
  for (let z = z0; z <= z1; z++) {
    for (let y = y0; y <= y1; y++) {
      const row = dims[0] * (y + dims[1] * z)
      for (let x = x0; x <= x1; x++) {
        const label = rotulos[row + x]!
        if (apagar ? label !== alvo : label === alvo || locked[label]) continue
        if (isNear(x, y, z)) rotulos[row + x] = apagar ? behind(row + x) : alvo
      }
    }
  }
}

type Range = readonly [first: number, last: number]

function nearLine([sx, sy, sz]: Triple, a: Triple, b: Triple, mm: number) {
  const [ax, ay, az] = [a[0] * sx, a[1] * sy, a[2] * sz]
  const [dx, dy, dz] = [b[0] * sx - ax, b[1] * sy - ay, b[2] * sz - az]
  const length2 = dx * dx + dy * dy + dz * dz
  const limit = squaredReach(mm)
  return (x: number, y: number, z: number): boolean => {
    const vx = x * sx - ax
    const vy = y * sy - ay
    const vz = z * sz - az
    const along = length2 && Math.min(1, Math.max(0, (vx * dx + vy * dy + vz * dz) / length2))
    const ex = vx - along * dx
    const ey = vy - along * dy
    const ez = vz - along * dz
    return ex * ex + ey * ey + ez * ez <= limit
  }
}
