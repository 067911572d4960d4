import { textos } from '../../familia'

/** The categories of analyses, short enough for a tag. */
export default textos({
  'dataset.categoria.preparacao': ['Preparação de dados', 'Data preparation', 'Preparación de datos'],
  'dataset.categoria.qualidade': ['Controle de qualidade', 'Quality control', 'Control de calidad'],
  'dataset.categoria.imagem': ['Manipulação de imagem', 'Image processing', 'Procesamiento de imagen'],
  'dataset.categoria.sinais': ['Sinais', 'Signals', 'Señales'],
  'dataset.categoria.descritiva': ['Análise descritiva', 'Descriptive analysis', 'Análisis descriptivo'],
  'dataset.categoria.estatistica': ['Testes estatísticos', 'Statistical tests', 'Pruebas estadísticas'],
  'dataset.categoria.bayesiana': ['Inferência bayesiana', 'Bayesian inference', 'Inferencia bayesiana'],
  'dataset.categoria.machine_learning': ['Machine learning', 'Machine learning', 'Machine learning'],
  'dataset.categoria.aprendizado_profundo': ['Aprendizado profundo', 'Deep learning', 'Aprendizaje profundo'],
  'dataset.categoria.relatorio': ['Relatórios', 'Reports', 'Informes'],
})
