/*
 * Holds the messages for a recorded run that was interrupted, cannot be found, has a folder in the
 * wrong place, or could not get its folder or report. Each key maps to one sentence in Portuguese,
 * English and Spanish, and the whole table goes through textos() to become the default export.
 */
import { textos } from '../../familia'

/**
 * The three strings carry no language label, so their position alone tells them apart: swapping
 * two would put a sentence under the wrong language. {detalhe} keeps its Portuguese name in all
 * three, because a slot is a name to be matched and not a word to translate.
 */
export default textos({
  'erro.execucao.interrompida_pelo_app': [
    'O aplicativo foi fechado antes do fim desta execução.',
    'The application was closed before this run ended.',
    'La aplicación se cerró antes del final de esta ejecución.',
  ],
  'erro.execucao.nao_encontrada': [
    'Esta execução não está mais no histórico.',
    'This run is no longer in the history.',
    'Esta ejecución ya no está en el historial.',
  ],
  'erro.execucao.pasta_fora_do_diretorio': [
    'A pasta desta execução está fora da pasta de execuções do aplicativo.',
    "This run's folder lies outside the application's folder of runs.",
    'La carpeta de esta ejecución está fuera de la carpeta de ejecuciones de la aplicación.',
  ],
  'erro.execucao.pasta_indisponivel': [
    'Não foi possível criar a pasta da execução: {detalhe}',
    "The run's folder could not be created: {detalhe}",
    'No se pudo crear la carpeta de la ejecución: {detalhe}',
  ],
  'erro.execucao.relatorio_falhou': [
    'Não foi possível gerar o relatório: {detalhe}',
    'The report could not be made: {detalhe}',
    'No se pudo generar el informe: {detalhe}',
  ],
})
