import { registrarPreRegistro } from '../preregistration'
import { registrarDicomParaBids } from './dicom-bids'

/**
 * Registers the requests about cohorts, batches, protocols and pre-registrations. Those of cohorts and
 * batches are answered by main/frame/pending.ts until this takes them over.
 */
export function registrarCoorte(): void {
  registrarDicomParaBids()
  registrarPreRegistro()
}
