export { readDicomFrame } from './frame'
export { peopleInDicom, type SourcedSeries, scanDicom, scanDicomSource } from './scan'
export type { DicomPerson, DicomText, WantedText } from './source'
