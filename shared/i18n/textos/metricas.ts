import { textos } from '../familia'

/** What people call the measures of a segmentation and of repeated measures. */
export default textos({
  'metricas.dice.nome': ['Dice', 'Dice', 'Dice'],
  'metricas.dice_mediano.nome': ['Dice mediano', 'Median Dice', 'Dice mediano'],
  'metricas.iou.nome': ['IoU', 'IoU', 'IoU'],
  'metricas.hd95.nome': ['HD95 (mm)', 'HD95 (mm)', 'HD95 (mm)'],
  'metricas.assd.nome': ['ASSD (mm)', 'ASSD (mm)', 'ASSD (mm)'],
  'metricas.erro_volume.nome': ['Erro de volume (%)', 'Volume error (%)', 'Error de volumen (%)'],
  'metricas.volume.nome': ['Volume (mL)', 'Volume (mL)', 'Volumen (mL)'],
  'metricas.sensibilidade_lesao.nome': ['Lesões achadas', 'Lesions found', 'Lesiones halladas'],
  'metricas.falsos_positivos.nome': [
    'Lesões falsas por exame',
    'False lesions per scan',
    'Lesiones falsas por examen',
  ],
  'metricas.icc.nome': ['ICC', 'ICC', 'ICC'],
  'metricas.sem.nome': ['Erro-padrão da medida', 'Standard error of measurement', 'Error estándar de medida'],
  'metricas.sdc95.nome': [
    'Menor diferença detectável',
    'Smallest detectable change',
    'Menor diferencia detectable',
  ],
})
