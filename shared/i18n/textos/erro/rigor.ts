/*
 * Words the refusals around the records that back up an analysis: mask reviews, repeated runs,
 * provenance packages, frozen model weights and model validations. The entries share the prefix
 * `erro.rigor.` and are grouped roughly by those subjects, not alphabetically. Several of them
 * state a condition to meet first, such as a run that has ended, a mask still in its folder or
 * weights that are complete before freezing. The module has no state of its own: it gives the
 * table to `textos` and exports what comes back.
 */
import { textos } from '../../familia'

/**
 * Some sentences make promises that the code using them has to keep. `reexecucao_sem_fim` says the
 * new run goes on after the time limit, so it does not fit a run that was stopped. `pacote_falhou`
 * says nothing was left behind, so a partial package must be gone before it is shown; it also
 * never says what failed and needs a title or sentence ahead of it. `n_invalido` counts 0 as
 * valid: 0 cases is an acceptable answer, -1 is not. `peso_congelado` puts `{projetos}` in
 * brackets and sets the order of work: unfreeze first, then remove.
 */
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
  'erro.rigor.escopo_invalido': [
    'Um pacote de proveniência é de uma análise ou de um projeto.',
    'A provenance package is of an analysis or of a project.',
    'Un paquete de procedencia es de un análisis o de un proyecto.',
  ],
  'erro.rigor.identificador_invalido': [
    'Falta dizer de qual análise ou projeto é o pacote.',
    'The package needs an analysis or a project.',
    'Falta indicar de qué análisis o proyecto es el paquete.',
  ],
  'erro.rigor.modelo_desconhecido': [
    'O modelo “{id}” não está no catálogo.',
    'The model “{id}” is not in the catalogue.',
    'El modelo “{id}” no está en el catálogo.',
  ],
  'erro.rigor.n_invalido': [
    'Diga em quantos casos o modelo foi avaliado: um número a partir de 0.',
    'Say on how many cases the model was evaluated: a number from 0.',
    'Indique en cuántos casos se evaluó el modelo: un número desde 0.',
  ],
  'erro.rigor.pacote_falhou': [
    'Nada ficou pela metade. O motivo: {detalhe}',
    'No part of it was left behind. The reason: {detalhe}',
    'Nada quedó a medias. El motivo: {detalhe}',
  ],
  'erro.rigor.peso_ausente': [
    'O modelo {id} não está completo neste computador: falta o arquivo {arquivo}. Baixe o modelo e congele-o depois.',
    'The model {id} is not complete on this computer: the file {arquivo} is missing. Download the model, then freeze it.',
    'El modelo {id} no está completo en este equipo: falta el archivo {arquivo}. Descargue el modelo y congélelo después.',
  ],
  'erro.rigor.peso_congelado': [
    'Os pesos do modelo {id} estão congelados em um projeto ({projetos}). Descongele-os em Configurações → Rigor antes de removê-los.',
    'The weights of the model {id} are frozen in a project ({projetos}). Unfreeze them in Settings → Rigour before removing them.',
    'Los pesos del modelo {id} están congelados en un proyecto ({projetos}). Descongélelos en Configuración → Rigor antes de quitarlos.',
  ],
  'erro.rigor.projeto_invalido': ['Escolha um projeto.', 'Choose a project.', 'Elija un proyecto.'],
  'erro.rigor.referencia_invalida': [
    'Diga com o que o modelo foi comparado: máscaras manuais, revisadas ou externas.',
    'Say what the model was compared with: manual, reviewed or external masks.',
    'Indique con qué se comparó el modelo: máscaras manuales, revisadas o externas.',
  ],
  'erro.rigor.tipo_invalido': [
    'Este tipo de validação não existe.',
    'There is no such kind of validation.',
    'Este tipo de validación no existe.',
  ],
  'erro.rigor.validacao_invalida': [
    'O registro da validação não pode ser lido e não foi gravado.',
    'The record of the validation cannot be read and was not saved.',
    'El registro de la validación no se puede leer y no se guardó.',
  ],
  'erro.rigor.pasta_bruta_ausente': [
    'A pasta {pasta} não existe.',
    'The folder {pasta} does not exist.',
    'La carpeta {pasta} no existe.',
  ],
})
