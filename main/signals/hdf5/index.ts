/** Reads HDF5 files, as far as writers make them with the format's earliest compatibility. */

export { openHdf5 } from './file'
export { HDF5_SIGNATURE } from './superblock'
export type { H5Attribute, H5DatasetImpl, H5FileImpl, H5Values } from './types'
