import { textos } from '../familia'

/** Where a figure for print says what it shows. */
export default textos({
  'figura.procedencia.ao_lado': [
    'A procedência está ao lado da figura, em {arquivo}',
    'Where the figure comes from stands beside it, in {arquivo}',
    'La procedencia está junto a la figura, en {arquivo}',
  ],
  'figura.procedencia.dica': [
    'Desligada, a legenda fica fora da figura e vai para um arquivo de texto ao lado dela, para você citar no artigo.',
    'Switched off, the caption stays out of the figure and goes into a text file beside it, for you to quote in the paper.',
    'Desactivada, la leyenda queda fuera de la figura y va a un archivo de texto junto a ella, para citarla en el artículo.',
  ],
  'figura.procedencia.modo': [
    'Legenda dentro da figura',
    'Caption inside the figure',
    'Leyenda dentro de la figura',
  ],
  'figura.procedencia.titulo_fonte': [
    'Procedência da figura de localização de fonte',
    'Provenance of the source localisation figure',
    'Procedencia de la figura de localización de fuentes',
  ],
  'figura.procedencia.titulo_tratos': [
    'Procedência da figura de tratos',
    'Provenance of the tract figure',
    'Procedencia de la figura de tractos',
  ],
})
