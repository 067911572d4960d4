import { textos } from '../familia'

/** What a conversion tells while it goes on. */
export default textos({
  'conversao.concluida': ['Conversão concluída.', 'Conversion finished.', 'Conversión terminada.'],
  'conversao.convertendo': [
    'Convertendo {formato} com o R…',
    'Converting {formato} with R…',
    'Convirtiendo {formato} con R…',
  ],
  'conversao.do_cache': [
    'Conversão reaproveitada do cache.',
    'An earlier conversion is used again.',
    'Se reutiliza una conversión anterior.',
  ],
  'conversao.formato.bdfz': ['BDF compactado (.bdfz)', 'Compressed BDF (.bdfz)', 'BDF comprimido (.bdfz)'],
  'conversao.formato.dicom': ['DICOM comprimido', 'Compressed DICOM', 'DICOM comprimido'],
  'conversao.formato.imagem': [
    'Imagem científica (TIFF)',
    'Scientific image (TIFF)',
    'Imagen científica (TIFF)',
  ],
  'conversao.formato.kit': ['KIT/Yokogawa e 4D/BTi', 'KIT/Yokogawa and 4D/BTi', 'KIT/Yokogawa y 4D/BTi'],
  'conversao.formato.superficie': ['Superfície cortical', 'Cortical surface', 'Superficie cortical'],
  'conversao.formato.volume': ['Volume não-NIfTI', 'Volume other than NIfTI', 'Volumen que no es NIfTI'],
  'conversao.preparando': [
    'Preparando a conversão de {formato}…',
    'Preparing the conversion of {formato}…',
    'Preparando la conversión de {formato}…',
  ],
  'conversao.sem_formato': ['formato não informado', 'format not given', 'formato no indicado'],
  'conversao.sem_leitor': ['leitor não informado', 'reader not given', 'lector no indicado'],
})
