import { textos } from '../../familia'

/** What ran, what arrived, and what to try next. */
export default textos({
  'painel.execucoes.titulo': ['Últimas execuções', 'Latest runs', 'Últimas ejecuciones'],
  'painel.execucoes.ver_todas': ['Ver todas', 'See all', 'Ver todas'],
  'painel.execucoes.ver_todas_titulo': [
    'Ver todas as execuções e seus resultados',
    'See all runs and their results',
    'Ver todas las ejecuciones y sus resultados',
  ],
  'painel.execucoes.vazio_antes': [
    'Nada rodou ainda. Escolha uma análise na',
    'Nothing has run yet. Choose an analysis in the',
    'Aún no se ejecutó nada. Elija un análisis en la',
  ],
  'painel.execucoes.vazio_link': ['Biblioteca', 'Library', 'Biblioteca'],
  'painel.execucoes.vazio_depois': [
    'e o resultado aparecerá aqui.',
    'and its result will appear here.',
    'y el resultado aparecerá aquí.',
  ],
  'painel.execucao.estado.pending': ['Na fila', 'Queued', 'En cola'],
  'painel.execucao.estado.running': ['Executando', 'Running', 'En ejecución'],
  'painel.execucao.estado.succeeded': ['Concluída', 'Completed', 'Completada'],
  'painel.execucao.estado.failed': ['Falhou', 'Failed', 'Falló'],
  'painel.execucao.estado.canceled': ['Cancelada', 'Cancelled', 'Cancelada'],
  'painel.job.ver_resultados': [
    'Ver os resultados de “{titulo}”',
    'See the results of “{titulo}”',
    'Ver los resultados de “{titulo}”',
  ],

  'painel.downloads.titulo': ['Últimos downloads', 'Latest downloads', 'Últimas descargas'],
  'painel.downloads.ver_todos': ['Ver todos', 'See all', 'Ver todas'],
  'painel.downloads.ver_todos_titulo': [
    'Ver todos os downloads no histórico',
    'See all downloads in the history',
    'Ver todas las descargas en el historial',
  ],
  'painel.downloads.vazio_antes': [
    'Nada foi baixado ainda. Encontre dados em',
    'Nothing has been downloaded yet. Find data in',
    'Aún no se descargó nada. Encuentre datos en',
  ],
  'painel.downloads.vazio_link': ['Explorar', 'Explore', 'Explorar'],
  'painel.downloads.vazio_depois': [
    'e os arquivos aparecerão aqui.',
    'and the files will appear here.',
    'y los archivos aparecerán aquí.',
  ],
  'painel.download.estado.queued': ['Na fila', 'Queued', 'En cola'],
  'painel.download.estado.downloading': ['Baixando', 'Downloading', 'Descargando'],
  'painel.download.estado.done': ['Concluído', 'Finished', 'Terminado'],
  'painel.download.estado.error': ['Falhou', 'Failed', 'Falló'],
  'painel.download.estado.canceled': ['Cancelado', 'Cancelled', 'Cancelado'],
  'painel.download.abrir_dataset': [
    'Abrir o conjunto {id}',
    'Open the dataset {id}',
    'Abrir el conjunto {id}',
  ],

  'painel.scripts.titulo': ['Para experimentar', 'To try', 'Para probar'],
  'painel.scripts.ver_todos': ['Biblioteca', 'Library', 'Biblioteca'],
  'painel.scripts.ver_todos_titulo': [
    'Biblioteca: todas as análises',
    'Library: all analyses',
    'Biblioteca: todos los análisis',
  ],
  'painel.scripts.vazio_antes': [
    'Nenhuma análise foi encontrada. Confira as pastas nas',
    'No analysis was found. Check the folders in the',
    'No se encontró ningún análisis. Revise las carpetas en la',
  ],
  'painel.scripts.vazio_link': ['configurações', 'settings', 'configuración'],
  'painel.script.abrir': [
    'Abrir “{titulo}” no Laboratório',
    'Open “{titulo}” in the Lab',
    'Abrir “{titulo}” en el Laboratorio',
  ],
  'painel.categoria.preparacao': ['Preparação', 'Preparation', 'Preparación'],
  'painel.categoria.qualidade': ['Qualidade', 'Quality', 'Calidad'],
  'painel.categoria.imagem': ['Imagem', 'Image', 'Imagen'],
  'painel.categoria.descritiva': ['Descritiva', 'Descriptive', 'Descriptivo'],
  'painel.categoria.estatistica': ['Estatística', 'Statistics', 'Estadística'],
  'painel.categoria.bayesiana': ['Bayesiana', 'Bayesian', 'Bayesiano'],
  'painel.categoria.machine_learning': ['Machine learning', 'Machine learning', 'Machine learning'],
  'painel.categoria.aprendizado_profundo': ['Aprendizado profundo', 'Deep learning', 'Aprendizaje profundo'],
  'painel.categoria.sinais': ['Sinais', 'Signals', 'Señales'],
  'painel.categoria.relatorio': ['Relatório', 'Report', 'Informe'],
  'painel.categoria.outros': ['Outras', 'Others', 'Otros'],
})
