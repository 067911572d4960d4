import { textos } from '../../familia'

/** The downloads of public datasets. */
export default textos({
  'trabalho.download.estado.queued': ['Na fila', 'Queued', 'En cola'],
  'trabalho.download.estado.downloading': ['Baixando', 'Downloading', 'Descargando'],
  'trabalho.download.estado.done': ['Concluído', 'Finished', 'Terminado'],
  'trabalho.download.estado.error': ['Falhou', 'Failed', 'Falló'],
  'trabalho.download.estado.canceled': ['Cancelado', 'Cancelled', 'Cancelado'],

  'trabalho.downloads.registrados.um': ['{n} download', '{n} download', '{n} descarga'],
  'trabalho.downloads.registrados.outros': ['{n} downloads', '{n} downloads', '{n} descargas'],
  'trabalho.downloads.limpar': [
    'Tirar os terminados da lista',
    'Clear the finished ones from the list',
    'Quitar de la lista lo terminado',
  ],
  'trabalho.downloads.vazio_titulo': ['Nenhum download', 'No downloads', 'Ninguna descarga'],
  'trabalho.downloads.vazio_texto': [
    'Os arquivos que você baixa de datasets públicos, na tela Explorar, aparecem aqui.',
    'The files that you download from public datasets, on the Explore screen, appear here.',
    'Los archivos que descarga de datasets públicos, en la pantalla Explorar, aparecen aquí.',
  ],
  'trabalho.downloads.dataset_origem': ['Dataset de origem', 'Dataset it comes from', 'Dataset de origen'],
  'trabalho.downloads.iniciado': ['Início: {quando}', 'Started: {quando}', 'Inicio: {quando}'],
  'trabalho.downloads.concluido': ['Fim: {quando}', 'Finished: {quando}', 'Fin: {quando}'],
  'trabalho.downloads.de_total': ['de {total}', 'of {total}', 'de {total}'],
  'trabalho.downloads.tamanho_desconhecido': ['tamanho desconhecido', 'unknown size', 'tamaño desconocido'],
  'trabalho.downloads.falhou_titulo': ['O download falhou', 'The download failed', 'La descarga falló'],
  'trabalho.downloads.mostrar_pasta': ['Mostrar na pasta', 'Show in folder', 'Mostrar en la carpeta'],
})
