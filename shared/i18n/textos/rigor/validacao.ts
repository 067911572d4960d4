/*
 * A caveat for agreement measured against masks that began as proposals of a model: such a
 * reference can lean towards the model and make the agreement look higher.
 */
import { textos } from '../../familia'

export default textos({
  'rigor.validacao.aviso_revisada': [
    'A referência são máscaras revisadas a partir de propostas de um modelo: a concordância pode parecer maior do que seria com máscaras feitas do zero.',
    'The reference are masks that were reviewed from proposals of a model: the agreement may look higher than with masks drawn from scratch.',
    'La referencia son máscaras revisadas a partir de propuestas de un modelo: la concordancia puede parecer mayor que con máscaras hechas desde cero.',
  ],
})
