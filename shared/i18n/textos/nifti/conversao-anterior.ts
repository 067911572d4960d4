import { textos } from '../../familia'

/** Masks and annotations that were made on an earlier conversion of the same file. */
export default textos({
  'nifti.conversao_anterior.confirmar': ['Abrir mesmo assim', 'Open anyway', 'Abrir de todos modos'],
  'nifti.conversao_anterior.texto': [
    'Este trabalho foi feito em uma conversão anterior do arquivo, que pode ter mostrado as imagens de cabeça para baixo. Depois de abrir, confira se tudo está sobre a estrutura certa.',
    'This work was done on an earlier conversion of the file, which may have shown the images upside down. Once it is open, check that everything lies on the right structure.',
    'Este trabajo se hizo en una conversión anterior del archivo, que puede haber mostrado las imágenes al revés. Después de abrirlo, compruebe que todo esté sobre la estructura correcta.',
  ],
  'nifti.conversao_anterior.titulo': [
    'O trabalho pode estar de cabeça para baixo',
    'The work may lie upside down',
    'El trabajo puede estar al revés',
  ],
  'nifti.conversao_anterior.virado': [
    'A conversão anterior mostrava as imagens de cabeça para baixo. O trabalho feito nela foi virado junto com elas.',
    'The earlier conversion showed the images upside down. The work done on it was turned over with them.',
    'La conversión anterior mostraba las imágenes al revés. El trabajo hecho en ella se giró junto con ellas.',
  ],
})
