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
  'conversao.leitor.converter-dicom': ['conversor de DICOM', 'DICOM converter', 'conversor de DICOM'],
  'conversao.leitor.converter-raster': ['conversor de imagens', 'image converter', 'conversor de imágenes'],
  'conversao.leitor.converter-volume': ['conversor de volumes', 'volume converter', 'conversor de volúmenes'],
  'conversao.leitor.ler-ctf': ['leitor de CTF', 'CTF reader', 'lector de CTF'],
  'conversao.leitor.ler-eeglab': ['leitor de EEGLAB', 'EEGLAB reader', 'lector de EEGLAB'],
  'conversao.leitor.ler-fif': ['leitor de FIF', 'FIF reader', 'lector de FIF'],
  'conversao.leitor.ler-kit-bti': ['leitor de KIT e 4D', 'KIT and 4D reader', 'lector de KIT y 4D'],
  'conversao.leitor.ler-snirf': ['leitor de fNIRS', 'fNIRS reader', 'lector de fNIRS'],
  'conversao.leitor.ler-superficie': ['leitor de superfícies', 'surface reader', 'lector de superficies'],
  'conversao.mapa_sobre': [
    '“{mapa}” é um mapa; aparece sobre a superfície “{superficie}”.',
    '“{mapa}” is a map; it is shown on the surface “{superficie}”.',
    '“{mapa}” es un mapa; se muestra sobre la superficie “{superficie}”.',
  ],
  'conversao.preparando': [
    'Preparando a conversão de {formato}…',
    'Preparing the conversion of {formato}…',
    'Preparando la conversión de {formato}…',
  ],
  'conversao.sem_formato': ['formato não informado', 'format not given', 'formato no indicado'],
})
