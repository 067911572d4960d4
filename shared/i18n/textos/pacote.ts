/*
 * Words the package-writing action in Portuguese, English and Spanish, in that order.
 */
import { textos } from '../familia'

export default textos({
  'pacote.acao': ['Gerar pacote', 'Write package', 'Generar paquete'],
})
