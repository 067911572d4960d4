import { textos } from '../../familia'

export default textos({
  'nifti.projecao.fatia': ['Corte único', 'Single slice', 'Corte único'],
  'nifti.projecao.maxima': ['Máxima intensidade', 'Maximum intensity', 'Máxima intensidad'],
  'nifti.projecao.minima': ['Mínima intensidade', 'Minimum intensity', 'Mínima intensidad'],
  'nifti.projecao.media': ['Média', 'Mean', 'Media'],
  'nifti.projecao.cortes.um': ['{n} corte', '{n} slice', '{n} corte'],
  'nifti.projecao.cortes.outros': ['{n} cortes', '{n} slices', '{n} cortes'],
})
