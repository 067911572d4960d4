import { textos } from '../../familia'

/** What the network itself receives, item by item. */
export default textos({
  'modelos.exige.canais.um': ['{n} canal', '{n} channel', '{n} canal'],
  'modelos.exige.canais.outros': ['{n} canais', '{n} channels', '{n} canales'],
  'modelos.exige.volumes.um': ['{n} volume', '{n} volume', '{n} volumen'],
  'modelos.exige.volumes.outros': ['{n} volumes', '{n} volumes', '{n} volúmenes'],
  'modelos.exige.taxa_hz': ['{valor} Hz', '{valor} Hz', '{valor} Hz'],
  'modelos.exige.janela_s': ['trechos de {valor} s', 'stretches of {valor} s', 'tramos de {valor} s'],
  'modelos.exige.resolucao_mm': ['voxels de {valor} mm', 'voxels of {valor} mm', 'vóxeles de {valor} mm'],
  'modelos.exige.matriz': ['grade de {valor}', 'grid of {valor}', 'cuadrícula de {valor}'],
  'modelos.exige.generico': ['{campo}: {valor}', '{campo}: {valor}', '{campo}: {valor}'],
})
