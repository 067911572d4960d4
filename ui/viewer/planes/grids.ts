import type { Affine, NiftiVolume, Row4, Triple } from '../../../shared/imaging'

/** "mirrored": what one file calls left is right in the other. */
export type Misplacement = 'mirrored' | 'elsewhere'

type Placed = Pick<NiftiVolume, 'dims'> & {
  header: Pick<NiftiVolume['header'], 'affine' | 'orientation' | 'qformCode' | 'sformCode'>
}

/** Whether the file says how the body lies in it. Where it doesn't, its matrix holds the voxel sizes alone. */
export function isPlaced({ header: { qformCode, sformCode } }: Pick<Placed, 'header'>): boolean {
  return qformCode > 0 || sformCode > 0
}

/** A volume that claims no side and no place which its file doesn't give. */
export function withoutGuesses(volume: NiftiVolume): NiftiVolume {
  if (isPlaced(volume)) return volume
  const nowhere: Row4 = [Number.NaN, Number.NaN, Number.NaN, Number.NaN]
  const affine: Affine = [nowhere, nowhere, nowhere, [0, 0, 0, 1]]
  return { ...volume, header: { ...volume.header, orientation: ['?', '?', '?'], affine } }
}

/**
 * How wrong it is to draw one volume over another of the same size voxel by voxel; null when it is right, and when one
 * of the files doesn't say.
 */
export function misplacementOf(base: Placed, over: Placed): Misplacement | null {
  if (!isPlaced(base) || !isPlaced(over) || isSamePlace(base, over)) return null
  const isMirrored = base.header.orientation.some((letter, axis) =>
    ['LR', 'RL'].includes(letter + over.header.orientation[axis]),
  )
  return isMirrored ? 'mirrored' : 'elsewhere'
}

/** Whether no corner of the two grids lies more than half a voxel apart. */
function isSamePlace({ dims, header }: Placed, over: Placed): boolean {
  const axes = [0, 1, 2].map((axis) => header.affine.slice(0, 3).map((row) => row[axis]!) as Triple)
  for (let corner = 0; corner < 8; corner++) {
    const voxel = dims.map((count, axis) => ((corner >> axis) & 1 ? count - 1 : 0))
    const apart = [0, 1, 2].map((row) => {
      const [a, b] = [header.affine[row]!, over.header.affine[row]!]
      return voxel.reduce((sum, at, axis) => sum + (b[axis]! - a[axis]!) * at, b[3] - a[3])
    }) as Triple
    // A header without usable numbers proves nothing, so it must not pass.
    if (!axes.every((axis) => Math.abs(dot(apart, axis)) <= dot(axis, axis) / 2)) return false
  }
  return true
}

function dot(a: Triple, b: Triple): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
}
