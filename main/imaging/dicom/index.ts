export { readDicomFrame } from './frame'
export { scanDicom } from './scan'
