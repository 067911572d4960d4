/*
 * Names and describes the categories that group the analysis scripts, in Portuguese, English and
 * Spanish. Each category has two entries that belong together: a short name under its own key, and
 * a one-sentence description under the same key with '.descricao' added. The table holds only text
 * and goes through textos before it is exported, so which script belongs to which category is not
 * decided here. One entry, 'outras', is the general one, and its description covers scripts whose
 * category lies outside the standard catalogue.
 */
import { textos } from '../../familia'

/**
 * The part after 'biblioteca.categoria.' identifies the category, and hyphens belong to it, as in
 * 'aprendizado-profundo'. For 'imagem', the English name is 'Image processing' and the key ending
 * in '.descricao' gives 'Reorientation, resampling, smoothing…'. A new category therefore needs
 * both keys, each with its three strings in the same language order. The name of 'preparacao' is
 * also written out in quotes inside 'biblioteca.zero.cartao.texto', in all three languages, so
 * renaming it here means changing that sentence too; 'biblioteca.modelo.nota' takes the name
 * through {categoria} instead. 'Machine learning' is the same in the three languages, yet still
 * fills all three places.
 */
export default textos({
  'biblioteca.categoria.aprendizado-profundo': [
    'Aprendizado profundo',
    'Deep learning',
    'Aprendizaje profundo',
  ],
  'biblioteca.categoria.aprendizado-profundo.descricao': [
    'Redes neurais convolucionais em torch: classificação, segmentação e explicabilidade.',
    'Convolutional neural networks in torch: classification, segmentation and explainability.',
    'Redes neuronales convolucionales en torch: clasificación, segmentación y explicabilidad.',
  ],
  'biblioteca.categoria.bayesiana': ['Inferência bayesiana', 'Bayesian inference', 'Inferencia bayesiana'],
  'biblioteca.categoria.bayesiana.descricao': [
    'Fatores de Bayes, posterioris e probabilidade diagnóstica.',
    'Bayes factors, posteriors and diagnostic probability.',
    'Factores de Bayes, distribuciones a posteriori y probabilidad diagnóstica.',
  ],
  'biblioteca.categoria.descritiva': ['Análise descritiva', 'Descriptive analysis', 'Análisis descriptivo'],
  'biblioteca.categoria.descritiva.descricao': [
    'Distribuições, volumetria e sumários quantitativos.',
    'Distributions, volumetry and quantitative summaries.',
    'Distribuciones, volumetría y resúmenes cuantitativos.',
  ],
  'biblioteca.categoria.estatistica': ['Testes estatísticos', 'Statistical tests', 'Pruebas estadísticas'],
  'biblioteca.categoria.estatistica.descricao': [
    'Comparações entre grupos, regressão e modelos lineares.',
    'Comparisons between groups, regression and linear models.',
    'Comparaciones entre grupos, regresión y modelos lineales.',
  ],
  'biblioteca.categoria.imagem': ['Manipulação de imagem', 'Image processing', 'Procesamiento de imagen'],
  'biblioteca.categoria.imagem.descricao': [
    'Reorientação, reamostragem, suavização, máscaras, registro e operações entre volumes.',
    'Reorientation, resampling, smoothing, masks, registration and operations between volumes.',
    'Reorientación, remuestreo, suavizado, máscaras, registro y operaciones entre volúmenes.',
  ],
  'biblioteca.categoria.machine-learning': ['Machine learning', 'Machine learning', 'Machine learning'],
  'biblioteca.categoria.machine-learning.descricao': [
    'Classificação, predição, validação cruzada e ROC.',
    'Classification, prediction, cross-validation and ROC.',
    'Clasificación, predicción, validación cruzada y ROC.',
  ],
  'biblioteca.categoria.outras': ['Outras análises', 'Other analyses', 'Otros análisis'],
  'biblioteca.categoria.outras.descricao': [
    'Scripts cuja categoria não faz parte do catálogo padrão do Lumacrest.',
    "Scripts whose category is not part of Lumacrest's standard catalogue.",
    'Scripts cuya categoría no forma parte del catálogo estándar de Lumacrest.',
  ],
  'biblioteca.categoria.preparacao': ['Preparação de dados', 'Data preparation', 'Preparación de datos'],
  'biblioteca.categoria.preparacao.descricao': [
    'Leitura, conversão e organização de imagens e tabelas.',
    'Reading, converting and organising images and tables.',
    'Lectura, conversión y organización de imágenes y tablas.',
  ],
  'biblioteca.categoria.qualidade': ['Controle de qualidade', 'Quality control', 'Control de calidad'],
  'biblioteca.categoria.qualidade.descricao': [
    'Métricas de QC, artefatos e verificação de integridade.',
    'QC metrics, artefacts and integrity checks.',
    'Métricas de QC, artefactos y verificación de integridad.',
  ],
  'biblioteca.categoria.relatorio': ['Relatórios', 'Reports', 'Informes'],
  'biblioteca.categoria.relatorio.descricao': [
    'Consolidação de resultados em documento final.',
    'Results brought together in a final document.',
    'Consolidación de resultados en un documento final.',
  ],
  'biblioteca.categoria.sinais': [
    'Sinais e séries temporais',
    'Signals and time series',
    'Señales y series temporales',
  ],
  'biblioteca.categoria.sinais.descricao': [
    'EEG/MEG: espectro, bandas, conectividade e eventos.',
    'EEG/MEG: spectrum, bands, connectivity and events.',
    'EEG/MEG: espectro, bandas, conectividad y eventos.',
  ],
})
