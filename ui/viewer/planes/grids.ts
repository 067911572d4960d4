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

/**
 * A volume on the grid of another, where the two cover the same places and only their axes have another order or
 * direction; else as it is.
 */
export function ontoGrid(base: Placed, over: NiftiVolume): NiftiVolume {
  if (!isPlaced(base) || !isPlaced(over) || isOnGrid(base, over)) return over
  const columnsOf = ({ header }: Placed) =>
    [0, 1, 2].map((axis) => header.affine.slice(0, 3).map((row) => row[axis]!) as Triple)
  const columns = columnsOf(over)
  const strides = [1, over.dims[0], over.dims[0] * over.dims[1]]
  const free = [0, 1, 2]
  let first = 0
  const origin = over.header.affine.map((row) => row[3])
  /** For each axis of the base, the one along it, and whether it runs the other way. */
  const axes = columnsOf(base).map((column) => {
    const along = (axis: number) =>
      dot(column, columns[axis]!) / Math.sqrt(dot(columns[axis]!, columns[axis]!))
    const axis = free.reduce((best, one) => (Math.abs(along(one)) > Math.abs(along(best)) ? one : best))
    free.splice(free.indexOf(axis), 1)
    const way = along(axis) < 0 ? -1 : 1
    if (way < 0) {
      const last = over.dims[axis]! - 1
      first += last * strides[axis]!
      for (const row of [0, 1, 2]) origin[row]! += last * columns[axis]![row]!
    }
    return { axis, way }
  })
  const dims = axes.map(({ axis }) => over.dims[axis]!) as Triple
  const affine = over.header.affine.map((_, row) =>
    row < 3 ? [...axes.map(({ axis, way }) => way * columns[axis]![row]!), origin[row]!] : [0, 0, 0, 1],
  ) as Affine
  const { orientation } = base.header
  const pixDims = [...axes.map(({ axis }) => over.header.pixDims[axis]!), over.header.pixDims[3]]
  const header = { ...over.header, affine, orientation, pixDims } as NiftiVolume['header']
  const turned = { ...over, dims, header }
  if (!isOnGrid(base, turned)) return over
  const steps = axes.map(({ axis, way }) => way * strides[axis]!) as Triple
  return { ...turned, data: reordered(over.data, dims, first, steps) }
}

function isOnGrid(base: Placed, over: Placed): boolean {
  return base.dims.every((count, axis) => count === over.dims[axis]) && isSamePlace(base, over)
}

function reordered(samples: Float32Array, [nx, ny, nz]: Triple, first: number, [dx, dy, dz]: Triple) {
  const out = new Float32Array(nx * ny * nz)
  let i = 0
  for (let z = 0; z < nz; z++) {
    for (let y = 0; y < ny; y++) {
      let from = first + y * dy + z * dz
      for (let x = 0; x < nx; x++, from += dx) out[i++] = samples[from]!
    }
  }
  return out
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
