import { textos } from '../../familia'

export default textos({
  'modelos.acao.cancelando': ['Cancelando…', 'Cancelling…', 'Cancelando…'],
  'modelos.acao.cancelar_dica': ['Parar o download', 'Stop the download', 'Detener la descarga'],
})
