/*
 * Gives the loading and progress wording in Portuguese, English and Spanish.
 */
import { textos } from '../familia'

export default textos({
  'estado.carregando': ['Carregando…', 'Loading…', 'Cargando…'],
  'estado.progresso': ['Progresso', 'Progress', 'Progreso'],
})
