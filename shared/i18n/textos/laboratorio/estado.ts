/*
 * Words for the state of a run, from queued to ended, in Portuguese, English and Spanish.
 */
import { textos } from '../../familia'

/**
 * “Concluída” and “Cancelada” are feminine to agree with “execução”.
 */
export default textos({
  'laboratorio.estado.pending': ['Na fila', 'Queued', 'En cola'],
  'laboratorio.estado.running': ['Executando', 'Running', 'Ejecutando'],
  'laboratorio.estado.succeeded': ['Concluída', 'Completed', 'Completada'],
  'laboratorio.estado.failed': ['Falhou', 'Failed', 'Falló'],
  'laboratorio.estado.canceled': ['Cancelada', 'Cancelled', 'Cancelada'],
})
