/*
 * Gives the title for frozen weights in Portuguese, English and Spanish.
 */
import { textos } from '../familia'

export default textos({
  'congelados.titulo': ['Pesos congelados', 'Frozen weights', 'Pesos congelados'],
})
