/** Readers of volumes, DICOM, pictures, surfaces and tracts, and the mask writer. */

export { readDicomFrame, scanDicom } from './dicom'
export {
  readNifti,
  readNiftiOutline,
  readNiftiStructure,
  readNiftiVolumeAt,
  readVoxelSeries,
  writeMask,
} from './nifti'
export { readRaster } from './raster'
export { readSurface, readSurfaceOverlay } from './surface'
export { tractInfo, tractLoad } from './tract'
