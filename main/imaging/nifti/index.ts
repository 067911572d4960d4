/** Reads NIfTI volumes and writes masks over them. */

export { isMask } from './is-mask'
export { writeMask } from './mask'
export { readNiftiOutline } from './outline'
export { readNiftiStructure } from './structure'
export { readNifti, readNiftiVolumeAt, readVoxelSeries } from './volume'
