import { textos } from '../familia'

/** Names that BIDS doesn't allow. */
export default textos({
  'publicavel.nome.indice_invalido': [
    'A entidade "{entidade}" aceita só números, e recebeu "{valor}".',
    'The entity "{entidade}" takes digits only, and was given "{valor}".',
    'La entidad "{entidade}" solo acepta números y recibió "{valor}".',
  ],
  'publicavel.nome.rotulo_invalido': [
    'A entidade "{entidade}" aceita só letras sem acento e números, e recebeu "{valor}".',
    'The entity "{entidade}" takes unaccented letters and digits only, and was given "{valor}".',
    'La entidad "{entidade}" solo acepta letras sin tilde y números, y recibió "{valor}".',
  ],
  'publicavel.nome.sem_sub': [
    'Falta o rótulo do participante (sub).',
    'The label of the participant (sub) is missing.',
    'Falta la etiqueta del participante (sub).',
  ],
  'publicavel.nome.sufixo_invalido': [
    'O sufixo "{sufixo}" não serve: use só letras sem acento e números, como T1w ou bold.',
    'The suffix "{sufixo}" cannot be used: write unaccented letters and digits only, like T1w or bold.',
    'El sufijo "{sufixo}" no sirve: use solo letras sin tilde y números, como T1w o bold.',
  ],
})
