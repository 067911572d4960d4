/*
 * Labels for the display ranges of CT and PET images, in Portuguese, English and Spanish.
 */
import { textos } from '../../familia'

/**
 * CT entries name a tissue or finding; the others state the range itself, so their numbers must
 * agree with what the key applies.
 */
export default textos({
  'nifti.preset.tc_encefalo': ['TC: encéfalo', 'CT: brain', 'TC: encéfalo'],
  'nifti.preset.tc_avc': ['TC: AVC', 'CT: stroke', 'TC: ictus'],
  'nifti.preset.tc_subdural': ['TC: subdural', 'CT: subdural', 'TC: subdural'],
  'nifti.preset.tc_osso': ['TC: osso', 'CT: bone', 'TC: hueso'],
  'nifti.preset.tc_partes_moles': ['TC: partes moles', 'CT: soft tissue', 'TC: partes blandas'],
  'nifti.preset.pet_maximo': ['0 ao máximo', '0 to maximum', '0 al máximo'],
  'nifti.preset.pet_p98': ['0 ao percentil 98', '0 to 98th percentile', '0 al percentil 98'],
  'nifti.preset.pet_50': ['0 a 50 % do máximo', '0 to 50% of maximum', '0 al 50 % del máximo'],
  'nifti.preset.pet_25': ['0 a 25 % do máximo', '0 to 25% of maximum', '0 al 25 % del máximo'],
})
