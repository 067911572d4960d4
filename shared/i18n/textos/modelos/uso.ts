/*
 * Short labels that tell research-only use from free use.
 */
import { textos } from '../../familia'

export default textos({
  'modelos.uso.academico': ['Só pesquisa', 'Research only', 'Solo investigación'],
  'modelos.uso.livre': ['Uso livre', 'Free use', 'Uso libre'],
})
