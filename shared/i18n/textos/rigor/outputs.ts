/*
 * Sentences on results that no longer match what the analysis left behind: altered, added or gone
 * since it ended.
 */
import { textos } from '../../familia'

/**
 * Only `changed` needs the two digests, because the other cases have a file on one side only.
 * {antes} is the earlier digest and {depois} the present one; swapping them would still read well
 * but tell the reader the reverse.
 */
export default textos({
  'rigor.outputs.changed': [
    'O resultado {arquivo} foi alterado depois que a análise terminou (SHA-256 antes {antes}…, agora {depois}…).',
    'The result {arquivo} was changed after the analysis had ended (SHA-256 {antes}… before, {depois}… now).',
    'El resultado {arquivo} se modificó después de que terminara el análisis (SHA-256 antes {antes}…, ahora {depois}…).',
  ],
  'rigor.outputs.later': [
    'O arquivo {arquivo} não é da análise: alguém o pôs entre os resultados depois que ela terminou.',
    'The file {arquivo} is not the analysis’: somebody put it among the results after it had ended.',
    'El archivo {arquivo} no es del análisis: alguien lo puso entre los resultados después de que terminara.',
  ],
  'rigor.outputs.missing': [
    'O resultado {arquivo} não está mais na pasta da análise: foi apagado, renomeado ou levado para outro lugar.',
    'The result {arquivo} is no longer in the analysis’ folder: it was deleted, renamed or moved elsewhere.',
    'El resultado {arquivo} ya no está en la carpeta del análisis: se eliminó, se renombró o se movió a otro lugar.',
  ],
})
