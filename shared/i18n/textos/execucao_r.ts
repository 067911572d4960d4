/*
 * Supplies the wording around an R run in three languages: its default label, its output files,
 * cut console text and the stages of stopping it.
 */
import { textos } from '../familia'

/**
 * Position alone marks the language: Portuguese, English, Spanish. The stop messages escalate from
 * cancelamento to parada_encerramento to parada_forcada, so each wording presumes the one before
 * it failed.
 */
export default textos({
  'execucao_r.artefato.descricao': [
    'Arquivo deixado pelo script na pasta de saídas.',
    'File left by the script in the output folder.',
    'Archivo dejado por el script en la carpeta de salidas.',
  ],
  'execucao_r.cancelamento': [
    'Cancelamento pedido. Interrompendo o R…',
    'Cancellation requested. Interrupting R…',
    'Cancelación solicitada. Interrumpiendo R…',
  ],
  'execucao_r.console_truncado': [
    '[…console longo demais: o restante não foi guardado…]',
    '[…console too long: the rest was not kept…]',
    '[…consola demasiado larga: el resto no se guardó…]',
  ],
  'execucao_r.parada_encerramento': [
    'O R ainda não parou. Pedindo o encerramento…',
    'R has not stopped yet. Asking it to end…',
    'R aún no se ha detenido. Solicitando su cierre…',
  ],
  'execucao_r.parada_forcada': [
    'O R não respondeu ao pedido. Encerrando à força…',
    'R did not respond to the request. Forcing it to end…',
    'R no respondió a la solicitud. Forzando su cierre…',
  ],
  'execucao_r.rotulo_padrao': ['Código R', 'R code', 'Código R'],
})
