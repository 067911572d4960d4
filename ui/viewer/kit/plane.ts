import type { TextKey } from '../../../shared/i18n'
import type { Affine, NiftiHeaderInfo, Triple } from '../../../shared/imaging'
import type { ViewportState } from './viewport'

// A volume is cut across its three storage axes. `Plane` names these cuts as if the file were stored from left to
// right, back to front and bottom to top. In any other file the body lies differently in it: then a plane's `name`
// says what people see, and its `turn` puts that upright.

export type Plane = 'axial' | 'coronal' | 'sagittal'

/** In the order of everything that is there once for each plane. */
export const PLANES = ['axial', 'coronal', 'sagittal'] as const satisfies readonly Plane[]

export const PLANE_LABEL = {
  axial: 'nifti.plano.axial',
  coronal: 'nifti.plano.coronal',
  sagittal: 'nifti.plano.sagital',
} as const satisfies Record<Plane, TextKey>

/** Which voxel axes run along a plane's columns, up its rows and across its slices. */
export const AXES = {
  axial: { column: 0, row: 1, slice: 2 },
  coronal: { column: 0, row: 2, slice: 1 },
  sagittal: { column: 1, row: 2, slice: 0 },
} as const

/** The side of the body toward which each voxel index grows; "?" when the header doesn't say. */
export type Orientation = NiftiHeaderInfo['orientation']

export interface Letters {
  top: string
  right: string
  bottom: string
  left: string
}

/** How a plane must lie to be seen as everybody knows it, before the person turns it. */
export type StartingTurn = Pick<ViewportState, 'flipH' | 'flipV'> & { rotation: 0 | 90 }

/** A plane's image: its letters stand at the edges of the picture as it is stored. */
export interface PlaneGeometry extends Letters {
  plane: Plane
  /** What people see in it. */
  name: Plane
  /** The text of that name. */
  label: (typeof PLANE_LABEL)[Plane]
  turn: StartingTurn
  /** In pixels, one for each voxel. */
  width: number
  height: number
  /** Millimetres from column to column, from row to row and from slice to slice. */
  dCol: number
  dRow: number
  dSlice: number
  /** Millimetres of one display unit. */
  dRef: number
  /** Display units of a pixel, so that the picture has the body's proportions. */
  ax: number
  ay: number
  unitsW: number
  unitsH: number
  sliceIndex: number
  sliceCount: number
}

const OPPOSITE: Record<string, string> = { R: 'L', L: 'R', A: 'P', P: 'A', S: 'I', I: 'S' }

/** The plane that is cut across each direction. */
const ACROSS: Record<string, Plane> = {
  S: 'axial',
  I: 'axial',
  A: 'coronal',
  P: 'coronal',
  R: 'sagittal',
  L: 'sagittal',
}

/** Where people expect the body's sides. */
const UPRIGHT = {
  axial: { top: 'A', right: 'R' },
  coronal: { top: 'S', right: 'R' },
  sagittal: { top: 'S', right: 'A' },
} as const

export function buildGeom(
  plane: Plane,
  dims: readonly number[],
  pixDims: readonly number[],
  orientation: Orientation,
  position: Readonly<Triple>,
): PlaneGeometry {
  const { column, row, slice } = AXES[plane]
  const width = dims[column]!
  const height = dims[row]!
  const dCol = voxelSize(pixDims, column)
  const dRow = voxelSize(pixDims, row)
  const dRef = Math.min(dCol, dRow)
  const name = nameOf(plane, orientation)
  const letters = lettersOf(orientation[column], opposite(orientation[row]))
  return {
    plane,
    name,
    label: PLANE_LABEL[name],
    turn: startingTurn(name, letters),
    width,
    height,
    dCol,
    dRow,
    dSlice: voxelSize(pixDims, slice),
    dRef,
    ax: dCol / dRef,
    ay: dRow / dRef,
    unitsW: (width * dCol) / dRef,
    unitsH: (height * dRow) / dRef,
    sliceIndex: position[slice],
    sliceCount: dims[slice]!,
    ...letters,
  }
}

/** The planes in the order in which people expect them, by their names. */
export function planesByName(orientation: Orientation): Plane[] {
  return PLANES.map((name) => PLANES.find((plane) => nameOf(plane, orientation) === name)!)
}

/**
 * How a plane lies on the screen: first put upright, then turned by the person, whose own state is `viewport`. What
 * draws, points, or asks for the letters at the edges takes this one; captions and buttons speak of the person's.
 */
export function withStartingTurn(viewport: ViewportState, turn: StartingTurn): ViewportState {
  // A quarter turn puts each of the image's axes where the other was: so it is with their mirrors.
  const [flipH, flipV] =
    turn.rotation === 90 ? [viewport.flipV, viewport.flipH] : [viewport.flipH, viewport.flipV]
  return {
    ...viewport,
    rotation: ((viewport.rotation + turn.rotation) % 360) as ViewportState['rotation'],
    flipH: flipH !== turn.flipH,
    flipV: flipV !== turn.flipV,
  }
}

/** A plane's width and height once it stands upright, in display units: what the person's own viewport is fitted to. */
export function uprightSize({ turn, unitsW, unitsH }: PlaneGeometry): [width: number, height: number] {
  return turn.rotation === 90 ? [unitsH, unitsW] : [unitsW, unitsH]
}

/** The letters at the edges of the view, for a plane that lies as `seen` says (see `withStartingTurn`). */
export function orientacaoNaTela(letters: Letters, seen: ViewportState): Letters {
  const [left, right] = seen.flipH ? [letters.right, letters.left] : [letters.left, letters.right]
  const [top, bottom] = seen.flipV ? [letters.bottom, letters.top] : [letters.top, letters.bottom]
  // Clockwise from the top: a quarter turn moves each to the next side.
  const sides = [top, right, bottom, left]
  const at = (side: number) => sides[(side + 4 - seen.rotation / 90) % 4]!
  return { top: at(0), right: at(1), bottom: at(2), left: at(3) }
}

/** The voxel under a pixel of a plane, in the slice at `position`. Beside the picture it is the nearest one. */
export function voxelOfPixel(
  plane: Plane,
  dims: readonly number[],
  position: Readonly<Triple>,
  column: number,
  row: number,
): Triple {
  const axes = AXES[plane]
  const voxel: Triple = [...position]
  voxel[axes.column] = clamp(column, dims[axes.column]!)
  voxel[axes.row] = clamp(dims[axes.row]! - 1 - row, dims[axes.row]!)
  return voxel
}

/** The pixel of a plane that shows a voxel, when its slice is on display. */
export function pixelOfVoxel(plane: Plane, dims: readonly number[], voxel: Readonly<Triple>) {
  const axes = AXES[plane]
  return { column: voxel[axes.column], row: dims[axes.row]! - 1 - voxel[axes.row] }
}

/** Null where the file says nothing usable of where it lies. */
export function voxelToMm(affine: Affine, x: number, y: number, z: number): Triple | null {
  const [right, front, up] = affine.map((row) => row[0] * x + row[1] * y + row[2] * z + row[3])
  const mm: Triple = [right!, front!, up!]
  return mm.every(Number.isFinite) ? mm : null
}

/** Null outside the volume, and where it holds no number. */
export function valueAt(
  data: ArrayLike<number> | null,
  nx: number,
  ny: number,
  nz: number,
  x: number,
  y: number,
  z: number,
): number | null {
  if (!data || !(x >= 0 && y >= 0 && z >= 0 && x < nx && y < ny && z < nz)) return null
  const value = data[x + nx * (y + ny * z)]
  return Number.isFinite(value) ? value! : null
}

/** In millimetres; 1 for a size that the header doesn't give. */
export function voxelSize(pixDims: readonly number[], axis: number): number {
  const size = pixDims[axis]!
  return Number.isFinite(size) && size > 0 ? size : 1
}

/**
 * What lengths that suit a human head are multiplied by for this volume: 0.1 where voxels are a tenth as large, as in a
 * mouse's brain.
 */
export function lengthScale(pixDims: readonly number[]): number {
  const finest = Math.min(voxelSize(pixDims, 0), voxelSize(pixDims, 1), voxelSize(pixDims, 2))
  return 10 ** Math.min(0, Math.floor(Math.log10(finest / 0.15)))
}

/** How many decimals tell two neighbouring voxels apart, in millimetres. */
export function decimalsInMm(pixDims: readonly number[]): number {
  return 2 - Math.round(Math.log10(lengthScale(pixDims)))
}

function nameOf(plane: Plane, orientation: Orientation): Plane {
  const across = orientation.map((letter) => ACROSS[letter])
  return PLANES.every((name) => across.includes(name)) ? across[AXES[plane].slice]! : plane
}

function startingTurn(name: Plane, { top, right, left }: Letters): StartingTurn {
  const wanted = UPRIGHT[name]
  if (top === '?' || right === '?') return { rotation: 0, flipH: false, flipV: false }
  return ACROSS[top] === ACROSS[wanted.top]
    ? { rotation: 0, flipH: right !== wanted.right, flipV: top !== wanted.top }
    : // The quarter turn brings the left edge to the top, and the top edge to the right.
      { rotation: 90, flipH: left !== wanted.top, flipV: top !== wanted.right }
}

/** The letters at the edges of a picture that leads to these sides of the body. */
export function lettersOf(right: string, bottom: string): Letters {
  return { top: opposite(bottom), right, bottom, left: opposite(right) }
}

function opposite(letter: string): string {
  return OPPOSITE[letter] ?? '?'
}

function clamp(index: number, count: number): number {
  return Math.max(0, Math.min(count - 1, index))
}
