/*
 * Names of the three slice planes, in Portuguese, English and Spanish.
 */
import { textos } from '../../familia'

export default textos({
  'nifti.plano.axial': ['Axial', 'Axial', 'Axial'],
  'nifti.plano.coronal': ['Coronal', 'Coronal', 'Coronal'],
  'nifti.plano.sagital': ['Sagital', 'Sagittal', 'Sagital'],
})
