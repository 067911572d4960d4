import { textos } from '../../familia'

/** Masks opened from files and saved, beside the volume that they belong to. */
export default textos({
  'nifti.segmentacao.carregada': [
    'Máscara aberta: {arquivo}',
    'Mask opened: {arquivo}',
    'Máscara abierta: {arquivo}',
  ],
  'nifti.segmentacao.carregar': ['Abrir uma máscara…', 'Open a mask…', 'Abrir una máscara…'],
  'nifti.segmentacao.dica': [
    'Os rótulos são pintados sobre a imagem e nunca mudam o arquivo original.',
    'Labels are painted over the image and never change the original file.',
    'Las etiquetas se pintan sobre la imagen y nunca cambian el archivo original.',
  ],
  'nifti.segmentacao.erro_abrir': [
    'A máscara não foi aberta',
    'The mask was not opened',
    'La máscara no se abrió',
  ],
  'nifti.segmentacao.erro_salvar': [
    'A máscara não foi salva',
    'The mask was not saved',
    'La máscara no se guardó',
  ],
  'nifti.segmentacao.grande_demais': [
    'Uma máscara pode ter até 512³ voxels, e este volume tem {dims}. Reamostre o volume antes de segmentar.',
    'A mask can have up to 512³ voxels, and this volume has {dims}. Resample the volume before you segment it.',
    'Una máscara puede tener hasta 512³ vóxeles, y este volumen tiene {dims}. Remuestree el volumen antes de segmentarlo.',
  ],
  'nifti.segmentacao.incompativel': [
    'A máscara tem {mascara} voxels e o volume {volume}: ela não cabe sobre ele',
    'The mask has {mascara} voxels and the volume {volume}: it doesn’t fit over it',
    'La máscara tiene {mascara} vóxeles y el volumen {volume}: no encaja sobre él',
  ],
  'nifti.segmentacao.nao_salva': [
    'A segmentação de {arquivo} tem mudanças que não foram salvas.',
    'The segmentation of {arquivo} has changes that have not been saved.',
    'La segmentación de {arquivo} tiene cambios que no se han guardado.',
  ],
  'nifti.segmentacao.salva': [
    'Máscara salva em {arquivo}: {volume} mL, {voxels}',
    'Mask saved in {arquivo}: {volume} mL, {voxels}',
    'Máscara guardada en {arquivo}: {volume} mL, {voxels}',
  ],
  'nifti.segmentacao.substituir': ['Abrir sem salvar', 'Open without saving', 'Abrir sin guardar'],
  'nifti.segmentacao.substituir_texto': [
    'A segmentação atual tem mudanças que não foram salvas. Elas se perdem quando outra máscara é aberta.',
    'The current segmentation has changes that have not been saved. They are lost when another mask is opened.',
    'La segmentación actual tiene cambios que no se han guardado. Se pierden al abrir otra máscara.',
  ],
  'nifti.segmentacao.substituir_titulo': [
    'Abrir outra máscara?',
    'Open another mask?',
    '¿Abrir otra máscara?',
  ],
  'nifti.segmentacao.titulo': ['Segmentação', 'Segmentation', 'Segmentación'],
  'nifti.segmentacao.salve_antes': [
    'O Laboratório recebe a máscara salva: salve antes o que mudou.',
    'The Lab gets the saved mask: save what has changed first.',
    'El Laboratorio recibe la máscara guardada: guarde antes lo que cambió.',
  ],
  'nifti.segmentacao.usar_no_laboratorio': [
    'Usar no Laboratório',
    'Use in the Lab',
    'Usar en el Laboratorio',
  ],
  'nifti.segmentacao.vazia': [
    'A máscara não tem nenhum voxel marcado',
    'The mask has no labelled voxel',
    'La máscara no tiene ningún vóxel marcado',
  ],
})
