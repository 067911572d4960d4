/*
 * Names the model field in Portuguese, English and Spanish, in that order.
 */
import { textos } from '../familia'

export default textos({
  'modelos.campo.modelo': ['modelo', 'model', 'modelo'],
})
