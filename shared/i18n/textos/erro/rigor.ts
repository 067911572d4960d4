import { textos } from '../../familia'

export default textos({
  'erro.rigor.gravacao_falhou': [
    'Não foi possível gravar o registro: {detalhe}',
    'The record could not be saved: {detalhe}',
    'No se pudo guardar el registro: {detalhe}',
  ],
  'erro.rigor.pasta_invalida': [
    'A pasta da execução não é válida.',
    "The run's folder is not valid.",
    'La carpeta de la ejecución no es válida.',
  ],
})
