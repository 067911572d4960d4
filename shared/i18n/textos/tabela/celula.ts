/*
 * Gives the wording for “no value” in Portuguese, English and Spanish.
 */
import { textos } from '../../familia'

export default textos({
  'tabela.sem_valor': ['sem valor', 'no value', 'sin valor'],
})
