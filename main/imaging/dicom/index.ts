export { readDicomFrame } from './frame'
export { type SourcedSeries, scanDicom, scanDicomSource } from './scan'
export type { DicomPerson, DicomText, WantedText } from './source'
