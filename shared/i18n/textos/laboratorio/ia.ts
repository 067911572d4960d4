import { textos } from '../../familia'

/** The AI models that an analysis uses. */
export default textos({
  'laboratorio.ia.baixar_antes': [
    'A análise só começa quando os pesos do modelo estão neste computador.',
    "The analysis begins only when the model's weights are on this computer.",
    'El análisis solo empieza cuando los pesos del modelo están en este equipo.',
  ],
  'laboratorio.ia.estado.ausente': [
    'Modelo de IA ainda não baixado: {modelos}',
    'AI model not downloaded yet: {modelos}',
    'Modelo de IA aún no descargado: {modelos}',
  ],
  'laboratorio.ia.estado.baixando': [
    'Baixando o modelo de IA: {modelos}',
    'Downloading the AI model: {modelos}',
    'Descargando el modelo de IA: {modelos}',
  ],
  'laboratorio.ia.estado.erro': [
    'O modelo de IA não pôde ser baixado: {modelos}',
    'The AI model could not be downloaded: {modelos}',
    'No se pudo descargar el modelo de IA: {modelos}',
  ],
  'laboratorio.ia.estado.pronto': [
    'Modelo de IA pronto para usar: {modelos}',
    'AI model ready to use: {modelos}',
    'Modelo de IA listo para usar: {modelos}',
  ],
  'laboratorio.ia.etiqueta': ['IA', 'AI', 'IA'],
  'laboratorio.ia.filtro': ['IA', 'AI', 'IA'],
  'laboratorio.ia.filtro_dica': [
    'Mostrar só as análises que usam modelos de IA',
    'Show only the analyses that use AI models',
    'Mostrar solo los análisis que usan modelos de IA',
  ],
  'laboratorio.ia.pasta': ['Pasta', 'Folder', 'Carpeta'],
  'laboratorio.ia.pasta_dica': [
    'Executar em uma pasta inteira ainda não é possível aqui',
    'Running on a whole folder is not possible here yet',
    'Ejecutar en una carpeta entera aún no es posible aquí',
  ],
  'laboratorio.ia.sem_resultado': [
    'Nenhuma análise com modelo de IA passa pelos filtros.',
    'No analysis with an AI model passes the filters.',
    'Ningún análisis con modelo de IA pasa los filtros.',
  ],
  'laboratorio.ia.titulo.um': ['Modelo de IA', 'AI model', 'Modelo de IA'],
  'laboratorio.ia.titulo.outros': ['Modelos de IA ({n})', 'AI models ({n})', 'Modelos de IA ({n})'],
  'laboratorio.ia.uso_pesquisa': [
    'Uso em pesquisa: o resultado descreve os dados e não decide nada sobre uma pessoa.',
    'Research use: the result describes the data and decides nothing about a person.',
    'Uso en investigación: el resultado describe los datos y no decide nada sobre una persona.',
  ],
})
