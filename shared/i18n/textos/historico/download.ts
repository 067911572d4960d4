import { textos } from '../../familia'

export default textos({
  'historico.download.estado.canceled': ['Cancelado', 'Cancelled', 'Cancelado'],
  'historico.download.estado.canceled_dica': [
    'Parado a pedido, ou porque o aplicativo fechou',
    'Stopped on request, or because the application closed',
    'Detenido a petición, o porque se cerró la aplicación',
  ],
  'historico.download.estado.done': ['Concluído', 'Finished', 'Terminado'],
  'historico.download.estado.done_dica': [
    'O arquivo está inteiro na pasta',
    'The whole file is in its folder',
    'El archivo está completo en la carpeta',
  ],
  'historico.download.estado.downloading': ['Baixando', 'Downloading', 'Descargando'],
  'historico.download.estado.downloading_dica': [
    'O arquivo está chegando',
    'The file is arriving',
    'El archivo está llegando',
  ],
  'historico.download.estado.error': ['Falhou', 'Failed', 'Falló'],
  'historico.download.estado.error_dica': [
    'Baixe o arquivo de novo: o que já chegou é aproveitado',
    'Download the file again: what has arrived is kept',
    'Descargue el archivo de nuevo: lo que ya llegó se aprovecha',
  ],
  'historico.download.estado.queued': ['Na fila', 'Queued', 'En cola'],
  'historico.download.estado.queued_dica': [
    'Começa quando um dos três downloads atuais terminar',
    'Begins when one of the three current downloads ends',
    'Empieza cuando termine una de las tres descargas actuales',
  ],
})
