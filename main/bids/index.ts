/** From a folder of DICOM files to a BIDS dataset that can be shared: plan, check, write. */
export { conferir } from './check'
export { planejar } from './plan'
export { escrever } from './write'
