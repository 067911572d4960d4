/*
 * Heading of the image controls, in Portuguese, English and Spanish.
 */
import { textos } from '../../familia'

export default textos({
  'nifti.controles.titulo': ['Imagem', 'Image', 'Imagen'],
})
