/** Reads NIfTI volumes and writes masks over them. */

export { writeMask } from './mask'
export { readNiftiStructure } from './structure'
export { readNifti, readNiftiVolumeAt, readVoxelSeries } from './volume'
