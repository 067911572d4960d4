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
  'erro.rigor.execucao_desconhecida': [
    'A análise “{id}” não está mais no histórico.',
    'The analysis “{id}” is no longer in the history.',
    'El análisis “{id}” ya no está en el historial.',
  ],
  'erro.rigor.execucao_em_curso': [
    'Esta análise ainda não terminou. Espere o fim dela e tente de novo.',
    'This analysis has not ended yet. Wait until it has, and try again.',
    'Este análisis aún no ha terminado. Espere a que termine e inténtelo de nuevo.',
  ],
  'erro.rigor.execucao_sem_pasta': [
    'A pasta da análise “{id}” não existe mais.',
    'The folder of the analysis “{id}” no longer exists.',
    'La carpeta del análisis “{id}” ya no existe.',
  ],
  'erro.rigor.reexecucao_sem_fim': [
    'A nova execução passou do tempo limite e não foi comparada. Ela continua: veja o resultado no histórico.',
    'The new run took longer than the time limit and was not compared. It goes on: see its result in the history.',
    'La nueva ejecución superó el tiempo límite y no se comparó. Sigue en curso: vea el resultado en el historial.',
  ],
})
