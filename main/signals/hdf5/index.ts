/**
 * Reads HDF5 files, as far as writers make them with the format's earliest compatibility. The libraries there are either want the
 * whole file in memory, and recordings have gigabytes, or bring several megabytes of compiled code for a few fields.
 */

export { openHdf5 } from './file'
export { HDF5_SIGNATURE } from './superblock'
export type { H5Attribute, H5DatasetImpl, H5FileImpl, H5Values } from './types'
