import { textos } from '../../familia'

/** What each R package lets one do. */
export default textos({
  'pacote.r.bayesfactor': [
    'Comparar hipóteses com fatores de Bayes',
    'Compare hypotheses with Bayes factors',
    'Comparar hipótesis con factores de Bayes',
  ],
  'pacote.r.boot': [
    'Calcular intervalos de confiança por reamostragem',
    'Compute confidence intervals by resampling',
    'Calcular intervalos de confianza por remuestreo',
  ],
  'pacote.r.car': [
    'Fazer ANOVA do tipo II e III e verificar modelos de regressão',
    'Run type II and III ANOVA and check regression models',
    'Hacer ANOVA de tipo II y III y comprobar modelos de regresión',
  ],
  'pacote.r.caret': [
    'Treinar e comparar modelos de predição com validação cruzada',
    'Train and compare prediction models with cross-validation',
    'Entrenar y comparar modelos de predicción con validación cruzada',
  ],
  'pacote.r.cluster': [
    'Agrupar participantes ou regiões parecidos',
    'Group similar participants or regions',
    'Agrupar participantes o regiones parecidos',
  ],
  'pacote.r.corrplot': [
    'Desenhar matrizes de correlação',
    'Draw correlation matrices',
    'Dibujar matrices de correlación',
  ],
  'pacote.r.e1071': [
    'Classificar com máquinas de vetores de suporte',
    'Classify with support vector machines',
    'Clasificar con máquinas de vectores de soporte',
  ],
  'pacote.r.edfreader': [
    'Ler registros EDF e BDF em scripts próprios',
    'Read EDF and BDF recordings in scripts of your own',
    'Leer registros EDF y BDF en scripts propios',
  ],
  'pacote.r.eegkit': [
    'Analisar EEG e desenhar mapas do couro cabeludo',
    'Analyse EEG and draw maps of the scalp',
    'Analizar EEG y dibujar mapas del cuero cabelludo',
  ],
  'pacote.r.effectsize': [
    'Calcular tamanhos de efeito, como o d de Cohen',
    'Compute effect sizes, such as Cohen’s d',
    'Calcular tamaños del efecto, como la d de Cohen',
  ],
  'pacote.r.factoextra': [
    'Desenhar grupos e componentes principais',
    'Draw clusters and principal components',
    'Dibujar grupos y componentes principales',
  ],
  'pacote.r.ggplot2': [
    'Desenhar gráficos para relatórios e artigos',
    'Draw plots for reports and papers',
    'Dibujar gráficos para informes y artículos',
  ],
  'pacote.r.glmnet': [
    'Ajustar regressões com muitas variáveis e poucos participantes',
    'Fit regressions with many variables and few participants',
    'Ajustar regresiones con muchas variables y pocos participantes',
  ],
  'pacote.r.gridextra': [
    'Reunir vários gráficos em uma figura',
    'Put several plots into one figure',
    'Reunir varios gráficos en una figura',
  ],
  'pacote.r.hdf5r': [
    'Abrir arquivos .mat (7.3), .mnc e .snirf, que são HDF5',
    'Open .mat (7.3), .mnc and .snirf files, which are HDF5',
    'Abrir archivos .mat (7.3), .mnc y .snirf, que son HDF5',
  ],
  'pacote.r.jsonlite': [
    'Ler e gravar JSON, como os arquivos que acompanham dados BIDS',
    'Read and write JSON, such as the files beside BIDS data',
    'Leer y guardar JSON, como los archivos que acompañan a los datos BIDS',
  ],
  'pacote.r.knitr': [
    'Escrever relatórios que juntam texto, código e resultados',
    'Write reports that join text, code and results',
    'Escribir informes que unen texto, código y resultados',
  ],
  'pacote.r.lme4': [
    'Ajustar modelos mistos a medidas repetidas',
    'Fit mixed models to repeated measures',
    'Ajustar modelos mixtos a medidas repetidas',
  ],
  'pacote.r.mass': [
    'Fazer regressão robusta e análise discriminante',
    'Run robust regression and discriminant analysis',
    'Hacer regresión robusta y análisis discriminante',
  ],
  'pacote.r.mgcv': [
    'Ajustar curvas suaves, como trajetórias com a idade',
    'Fit smooth curves, such as trajectories over age',
    'Ajustar curvas suaves, como trayectorias con la edad',
  ],
  'pacote.r.oro_dicom': [
    'Ler imagens DICOM em scripts próprios',
    'Read DICOM images in scripts of your own',
    'Leer imágenes DICOM en scripts propios',
  ],
  'pacote.r.oro_nifti': [
    'Ler, gravar e desenhar volumes NIfTI em scripts próprios',
    'Read, write and draw NIfTI volumes in scripts of your own',
    'Leer, guardar y dibujar volúmenes NIfTI en scripts propios',
  ],
  'pacote.r.padrao': [
    'Usado pelas análises indicadas',
    'Used by the analyses named here',
    'Usado por los análisis indicados',
  ],
  'pacote.r.proc': [
    'Desenhar e comparar curvas ROC',
    'Draw and compare ROC curves',
    'Dibujar y comparar curvas ROC',
  ],
  'pacote.r.randomforest': [
    'Classificar e prever com florestas aleatórias',
    'Classify and predict with random forests',
    'Clasificar y predecir con bosques aleatorios',
  ],
  'pacote.r.reticulate': [
    'Chamar o Python em código R próprio',
    'Call Python from R code of your own',
    'Llamar a Python desde código R propio',
  ],
  'pacote.r.rmarkdown': [
    'Gravar relatórios em HTML, PDF ou Word',
    'Save reports as HTML, PDF or Word',
    'Guardar informes en HTML, PDF o Word',
  ],
  'pacote.r.rnifti': [
    'Ler e gravar volumes NIfTI com rapidez',
    'Read and write NIfTI volumes quickly',
    'Leer y guardar volúmenes NIfTI con rapidez',
  ],
  'pacote.r.rocr': [
    'Medir o desempenho de classificadores',
    'Measure how well classifiers perform',
    'Medir el rendimiento de clasificadores',
  ],
  'pacote.r.rstanarm': [
    'Ajustar regressões bayesianas',
    'Fit Bayesian regressions',
    'Ajustar regresiones bayesianas',
  ],
  'pacote.r.signal': [
    'Filtrar sinais, como EEG e ECG',
    'Filter signals, such as EEG and ECG',
    'Filtrar señales, como EEG y ECG',
  ],
  'pacote.r.torch': [
    'Treinar redes neurais; baixa mais 200 MB no primeiro uso',
    'Train neural networks; downloads another 200 MB when first used',
    'Entrenar redes neuronales; descarga otros 200 MB en el primer uso',
  ],
})
