import { textos } from '../../familia'

export default textos({
  'biblioteca.categoria.aprendizado-profundo': [
    'Aprendizado profundo',
    'Deep learning',
    'Aprendizaje profundo',
  ],
  'biblioteca.categoria.bayesiana': ['Inferência bayesiana', 'Bayesian inference', 'Inferencia bayesiana'],
  'biblioteca.categoria.descritiva': ['Análise descritiva', 'Descriptive analysis', 'Análisis descriptivo'],
  'biblioteca.categoria.estatistica': ['Testes estatísticos', 'Statistical tests', 'Pruebas estadísticas'],
  'biblioteca.categoria.imagem': ['Manipulação de imagem', 'Image processing', 'Procesamiento de imagen'],
  'biblioteca.categoria.machine-learning': ['Machine learning', 'Machine learning', 'Machine learning'],
  'biblioteca.categoria.preparacao': ['Preparação de dados', 'Data preparation', 'Preparación de datos'],
  'biblioteca.categoria.qualidade': ['Controle de qualidade', 'Quality control', 'Control de calidad'],
  'biblioteca.categoria.relatorio': ['Relatórios', 'Reports', 'Informes'],
  'biblioteca.categoria.sinais': [
    'Sinais e séries temporais',
    'Signals and time series',
    'Señales y series temporales',
  ],
})
