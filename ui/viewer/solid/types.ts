import type { Triple } from '../../../shared/imaging'

/** A volume's own limits, in its unit. */
export interface ValueRange {
  min: number
  max: number
}

/** How the axes of a file lie in the body. */
export interface AxisMap {
  /** For right, anterior and superior: the axis of the file that runs along it. */
  fonte: Triple
  /** 1 where that axis runs towards it, -1 where it runs away. */
  sinal: Triple
  /** The header doesn't tell: the axes are taken as they stand. */
  presumida: boolean
}

/** A volume as the graphics card takes it. x runs to the right, y to the front, z upwards; x varies fastest. */
export interface VolumeTexture {
  /** From 0, the least value of the volume, to 1: as half floats, or as bytes. */
  dados: Uint16Array | Uint8Array
  meioFloat: boolean
  grade: Triple
  /** The size of a texel, and of the whole, in mm. */
  voxel: Triple
  extensao: Triple
  diagonal: number
  /** How many voxels became one, for each axis of the file. */
  reducao: Triple
  rotulos: Uint8Array | null
  /** Those that occur in `rotulos`, ascending. */
  valoresRotulo: number[]
  blocos: Blocks
}

/** The volume in blocks of 8 × 8 × 8 texels, each with a border of one: what a ray may step over. */
export interface Blocks {
  grade: Triple
  /** From 0 to 1, as the texels give them. */
  minimo: Float32Array
  maximo: Float32Array
  /** Eight words for each block, a bit for each label that occurs in it. */
  rotulos: Uint32Array | null
}

export type RenderMode = 'composicao' | 'mip' | 'minip'

/** The window as parts of the volume's range; `baixo` lies below `alto`. */
export interface NormalizedWindow {
  baixo: number
  alto: number
}

export interface TransferPoint {
  id: number
  /** Within the window, from 0 to 1. */
  posicao: number
  opacidade: number
  /** #rrggbb */
  cor: string
}

/** 256 colours of four bytes each. */
export type TransferTable = Uint8Array
