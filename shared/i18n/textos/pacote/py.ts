import { textos } from '../../familia'

/** What each Python package lets one do. */
export default textos({
  'pacote.py.antspyx': [
    'Alinhar imagens do cérebro entre si e a um atlas, e corrigir a intensidade',
    'Align brain images with each other and with an atlas, and correct their intensity',
    'Alinear imágenes del cerebro entre sí y con un atlas, y corregir su intensidad',
  ],
  'pacote.py.dipy': [
    'Analisar difusão e traçar as fibras da substância branca',
    'Analyse diffusion and trace the fibres of white matter',
    'Analizar difusión y trazar las fibras de la sustancia blanca',
  ],
  'pacote.py.h5py': [
    'Ler e gravar arquivos HDF5, como os de SNIRF e MATLAB 7.3',
    'Read and write HDF5 files, such as those of SNIRF and MATLAB 7.3',
    'Leer y guardar archivos HDF5, como los de SNIRF y MATLAB 7.3',
  ],
  'pacote.py.matplotlib': [
    'Desenhar gráficos para relatórios e artigos',
    'Draw plots for reports and papers',
    'Dibujar gráficos para informes y artículos',
  ],
  'pacote.py.mne': [
    'Ler, limpar e analisar EEG, MEG e NIRS',
    'Read, clean and analyse EEG, MEG and NIRS',
    'Leer, limpiar y analizar EEG, MEG y NIRS',
  ],
  'pacote.py.nibabel': [
    'Ler e gravar imagens do cérebro, como as NIfTI',
    'Read and write brain images, such as NIfTI',
    'Leer y guardar imágenes del cerebro, como las NIfTI',
  ],
  'pacote.py.nilearn': [
    'Fazer estatística e aprendizado de máquina com fMRI',
    'Do statistics and machine learning with fMRI',
    'Hacer estadística y aprendizaje automático con fMRI',
  ],
  'pacote.py.numpy': [
    'Calcular com matrizes; quase todos os outros precisam dele',
    'Calculate with arrays; almost all others need it',
    'Calcular con matrices; casi todos los demás lo necesitan',
  ],
  'pacote.py.onnxruntime': [
    'Executar modelos de IA em formato ONNX',
    'Run AI models in ONNX format',
    'Ejecutar modelos de IA en formato ONNX',
  ],
  'pacote.py.pandas': [
    'Trabalhar com tabelas de participantes e de resultados',
    'Work with tables of participants and results',
    'Trabajar con tablas de participantes y de resultados',
  ],
  'pacote.py.pydicom': [
    'Ler os arquivos DICOM que saem do equipamento',
    'Read the DICOM files that scanners write',
    'Leer los archivos DICOM que genera el equipo',
  ],
  'pacote.py.safetensors': [
    'Abrir os pesos de modelos de IA sem executar código deles',
    'Open the weights of AI models without running any code in them',
    'Abrir los pesos de modelos de IA sin ejecutar código de ellos',
  ],
  'pacote.py.scikit-image': [
    'Filtrar, segmentar e medir imagens',
    'Filter, segment and measure images',
    'Filtrar, segmentar y medir imágenes',
  ],
  'pacote.py.scikit-learn': [
    'Classificar, agrupar e prever, com validação cruzada',
    'Classify, cluster and predict, with cross-validation',
    'Clasificar, agrupar y predecir, con validación cruzada',
  ],
  'pacote.py.scipy': [
    'Filtrar sinais, interpolar e fazer testes estatísticos',
    'Filter signals, interpolate and run statistical tests',
    'Filtrar señales, interpolar y hacer pruebas estadísticas',
  ],
  'pacote.py.torch': [
    'Executar e treinar redes neurais (PyTorch)',
    'Run and train neural networks (PyTorch)',
    'Ejecutar y entrenar redes neuronales (PyTorch)',
  ],
})
