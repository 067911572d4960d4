/** Readers of volumes, DICOM, pictures, surfaces and tracts, and the mask writer. */

export {
  type DicomPerson,
  type DicomText,
  peopleInDicom,
  readDicomFrame,
  type SourcedSeries,
  scanDicom,
  scanDicomSource,
  type WantedText,
} from './dicom'
export {
  isMask,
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
