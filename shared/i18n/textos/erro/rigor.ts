import { textos } from '../../familia'

export default textos({
  'erro.rigor.caminho_invalido': [
    'O caminho do arquivo não é válido.',
    "The file's path is not valid.",
    'La ruta del archivo no es válida.',
  ],
  'erro.rigor.gravacao_falhou': [
    'Não foi possível gravar o registro: {detalhe}',
    'The record could not be saved: {detalhe}',
    'No se pudo guardar el registro: {detalhe}',
  ],
  'erro.rigor.mascara_ausente': [
    'A máscara “{arquivo}” não está mais na pasta. Grave-a de novo antes de registrar a revisão.',
    'The mask “{arquivo}” is no longer in its folder. Save it again before recording the review.',
    'La máscara “{arquivo}” ya no está en la carpeta. Guárdela de nuevo antes de registrar la revisión.',
  ],
  'erro.rigor.pasta_invalida': [
    'A pasta da execução não é válida.',
    "The run's folder is not valid.",
    'La carpeta de la ejecución no es válida.',
  ],
  'erro.rigor.revisao_invalida': [
    'A revisão não diz qual modelo propôs a máscara e não foi gravada.',
    'The review does not say which model proposed the mask, and was not saved.',
    'La revisión no indica qué modelo propuso la máscara y no se guardó.',
  ],
})
