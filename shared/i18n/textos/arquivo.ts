import { textos } from '../familia'

export default textos({
  'arquivo.tipo.nifti': ['Volume NIfTI', 'NIfTI volume', 'Volumen NIfTI'],
  'arquivo.tipo.dicom': ['DICOM', 'DICOM', 'DICOM'],
  'arquivo.tipo.eeg': ['Sinal eletrofisiológico', 'Electrophysiological signal', 'Señal electrofisiológica'],
  'arquivo.tipo.meg': [
    'MEG — magnetoencefalografia',
    'MEG — magnetoencephalography',
    'MEG — magnetoencefalografía',
  ],
  'arquivo.tipo.fnirs': [
    'fNIRS — espectroscopia no infravermelho',
    'fNIRS — near-infrared spectroscopy',
    'fNIRS — espectroscopía en el infrarrojo',
  ],
  'arquivo.tipo.surface': ['Superfície cortical', 'Cortical surface', 'Superficie cortical'],
  'arquivo.tipo.tract': ['Tractograma', 'Tractogram', 'Tractograma'],
  'arquivo.tipo.raster': ['Imagem', 'Image', 'Imagen'],
  'arquivo.tipo.table': ['Tabela', 'Table', 'Tabla'],
  'arquivo.tipo.json': ['JSON', 'JSON', 'JSON'],
  'arquivo.tipo.text': ['Texto', 'Text', 'Texto'],
  'arquivo.tipo.archive': ['Arquivo compactado', 'Compressed archive', 'Archivo comprimido'],
  'arquivo.tipo.desconhecido': ['Desconhecido', 'Unknown', 'Desconocido'],
})
