import { textos } from '../../familia'

/** R packages for people's own code on images, signals and neural networks. */
export default textos({
  'config.imagens.titulo': [
    'Imagens e redes no seu código de R',
    'Images and networks in your own R code',
    'Imágenes y redes en su código de R',
  ],
  'config.imagens.descricao': [
    'As análises da Biblioteca já dizem do que precisam. Estes pacotes ajudam quem escreve R por conta própria.',
    'The Library’s analyses already say what they need. These packages help those who write their own R.',
    'Los análisis de la Biblioteca ya dicen lo que necesitan. Estos paquetes ayudan a quien escribe su propio R.',
  ],
  'config.imagens.acao.instalar': [
    'Instalar os que faltam ({total})',
    'Install missing ones ({total})',
    'Instalar los que faltan ({total})',
  ],
  'config.imagens.acao.nada': ['Nada a instalar', 'Nothing to install', 'Nada que instalar'],
  'config.imagens.acao.nada_dica': [
    'Os que estão no catálogo já estão instalados. Os outros se instalam à mão.',
    'Those in the catalogue are installed already. Others are installed by hand.',
    'Los que están en el catálogo ya están instalados. Los otros se instalan a mano.',
  ],
  'config.imagens.estado.fora': ['Fora do catálogo', 'Not in the catalogue', 'Fuera del catálogo'],
  'config.imagens.estado.fora_dica': [
    'O aplicativo não acompanha este pacote. Os comandos abaixo o instalam.',
    'The application does not keep track of this package. The commands below install it.',
    'La aplicación no sigue este paquete. Los comandos de abajo lo instalan.',
  ],
  'config.imagens.exige_libtorch': [
    'Pede a biblioteca libtorch.',
    'Needs the libtorch library.',
    'Necesita la biblioteca libtorch.',
  ],
  'config.imagens.grupo.volumes.titulo': ['Volumes', 'Volumes', 'Volúmenes'],
  'config.imagens.grupo.volumes.intro': [
    'Para abrir exames de imagem.',
    'For opening imaging exams.',
    'Para abrir exámenes de imagen.',
  ],
  'config.imagens.grupo.sinais.titulo': [
    'Sinais, superfícies e figuras',
    'Signals, surfaces and figures',
    'Señales, superficies y figuras',
  ],
  'config.imagens.grupo.sinais.intro': [
    'Para ler registros e malhas, e desenhar mapas.',
    'For reading recordings and meshes, and drawing maps.',
    'Para leer registros y mallas, y dibujar mapas.',
  ],
  'config.imagens.grupo.redes.titulo': ['Redes neurais', 'Neural networks', 'Redes neuronales'],
  'config.imagens.grupo.redes.intro': [
    'Para treinar ou aplicar redes no R. Os modelos da galeria não precisam destes.',
    'For training or applying networks in R. The gallery’s models do not need these.',
    'Para entrenar o aplicar redes en R. Los modelos de la galería no los necesitan.',
  ],
  'config.imagens.pkg.rnifti.finalidade': [
    'Lê e grava NIfTI',
    'Reads and writes NIfTI',
    'Lee y guarda NIfTI',
  ],
  'config.imagens.pkg.rnifti.detalhe': [
    'Rápido, e mantém a orientação do volume.',
    'Fast, and keeps the volume’s orientation.',
    'Rápido, y mantiene la orientación del volumen.',
  ],
  'config.imagens.pkg.oro_nifti.finalidade': [
    'Lê cabeçalhos NIfTI e ANALYZE',
    'Reads NIfTI and ANALYZE headers',
    'Lee cabeceras NIfTI y ANALYZE',
  ],
  'config.imagens.pkg.oro_nifti.detalhe': [
    'Mostra cada campo pelo nome.',
    'Shows each field by its name.',
    'Muestra cada campo por su nombre.',
  ],
  'config.imagens.pkg.oro_dicom.finalidade': ['Lê DICOM', 'Reads DICOM', 'Lee DICOM'],
  'config.imagens.pkg.oro_dicom.detalhe': [
    'Uma série vira uma matriz e uma tabela de campos.',
    'A series becomes an array and a table of fields.',
    'Una serie se convierte en una matriz y una tabla de campos.',
  ],
  'config.imagens.pkg.divest.finalidade': [
    'Converte DICOM em NIfTI',
    'Converts DICOM to NIfTI',
    'Convierte DICOM en NIfTI',
  ],
  'config.imagens.pkg.divest.detalhe': [
    'Reúne em volumes os cortes de uma pasta inteira.',
    'Gathers the slices of a whole folder into volumes.',
    'Reúne en volúmenes los cortes de una carpeta entera.',
  ],
  'config.imagens.pkg.r_matlab.finalidade': [
    'Lê e grava arquivos .mat',
    'Reads and writes .mat files',
    'Lee y guarda archivos .mat',
  ],
  'config.imagens.pkg.r_matlab.detalhe': [
    'Até a versão 6 do formato para gravar; os da 7.3 pedem o hdf5r.',
    'It writes them up to version 6 of the format; those of 7.3 need hdf5r.',
    'Los guarda hasta la versión 6 del formato; los de la 7.3 necesitan hdf5r.',
  ],
  'config.imagens.pkg.freesurferformats.finalidade': [
    'Lê superfícies e medidas do córtex',
    'Reads surfaces and measures of the cortex',
    'Lee superficies y medidas de la corteza',
  ],
  'config.imagens.pkg.freesurferformats.detalhe': [
    'Malhas, espessura, curvatura e rótulos, como o FreeSurfer os grava.',
    'Meshes, thickness, curvature and labels, as FreeSurfer writes them.',
    'Mallas, grosor, curvatura y etiquetas, como los guarda FreeSurfer.',
  ],
  'config.imagens.pkg.gifti.finalidade': ['Lê GIFTI', 'Reads GIFTI', 'Lee GIFTI'],
  'config.imagens.pkg.gifti.detalhe': [
    'Malhas e os valores que ficam sobre elas.',
    'Meshes and the values that lie on them.',
    'Mallas y los valores que están sobre ellas.',
  ],
  'config.imagens.pkg.edfreader.finalidade': ['Lê EDF e BDF', 'Reads EDF and BDF', 'Lee EDF y BDF'],
  'config.imagens.pkg.edfreader.detalhe': [
    'Os sinais e as anotações de registros como os de EEG e de sono.',
    'The signals and annotations of recordings such as EEG and sleep.',
    'Las señales y anotaciones de registros como los de EEG y de sueño.',
  ],
  'config.imagens.pkg.fields.finalidade': [
    'Interpola e desenha mapas',
    'Interpolates and draws maps',
    'Interpola y dibuja mapas',
  ],
  'config.imagens.pkg.fields.detalhe': [
    'De alguns pontos, como os eletrodos, faz uma superfície contínua.',
    'From a few points, such as electrodes, it makes a continuous surface.',
    'De algunos puntos, como los electrodos, hace una superficie continua.',
  ],
  'config.imagens.pkg.misc3d.finalidade': [
    'Desenha superfícies de volumes',
    'Draws surfaces of volumes',
    'Dibuja superficies de volúmenes',
  ],
  'config.imagens.pkg.misc3d.detalhe': [
    'Mostra em três dimensões onde o volume passa de um valor.',
    'Shows in three dimensions where a volume exceeds a value.',
    'Muestra en tres dimensiones dónde el volumen supera un valor.',
  ],
  'config.imagens.pkg.torch.finalidade': [
    'Redes neurais no R',
    'Neural networks in R',
    'Redes neuronales en R',
  ],
  'config.imagens.pkg.torch.detalhe': [
    'Calcula na placa de vídeo, quando há uma que sirva.',
    'Calculates on the graphics card, where there is a suitable one.',
    'Calcula en la tarjeta gráfica, cuando hay una que sirva.',
  ],
  'config.imagens.pkg.luz.finalidade': [
    'Treina redes com menos código',
    'Trains networks with less code',
    'Entrena redes con menos código',
  ],
  'config.imagens.pkg.luz.detalhe': [
    'Cuida das épocas, das medidas e de parar na hora certa.',
    'Takes care of epochs, metrics and stopping in time.',
    'Se ocupa de las épocas, las medidas y de parar a tiempo.',
  ],
  'config.imagens.pkg.torchvision.finalidade': [
    'Prepara imagens para redes',
    'Prepares images for networks',
    'Prepara imágenes para redes',
  ],
  'config.imagens.pkg.torchvision.detalhe': [
    'Recortes, escalas e redes já desenhadas para imagens.',
    'Crops, scales, and networks already designed for images.',
    'Recortes, escalas y redes ya diseñadas para imágenes.',
  ],
  'config.imagens.torch.titulo': [
    'O torch baixa mais uma parte',
    'torch downloads one more part',
    'torch descarga una parte más',
  ],
  'config.imagens.torch.texto_1': ['Depois do pacote', 'After the package', 'Después del paquete'],
  'config.imagens.torch.texto_2': [',', ',', ','],
  'config.imagens.torch.texto_3': [
    'baixa a biblioteca nativa, de',
    'downloads the native library, which takes',
    'descarga la biblioteca nativa, de',
  ],
  'config.imagens.torch.tamanho': ['alguns GB', 'a few GB', 'algunos GB'],
  'config.imagens.torch.texto_4': ['. O', '. The packages', '. Los paquetes'],
  'config.imagens.torch.e': ['e o', 'and', 'y'],
  'config.imagens.torch.texto_5': ['usam a mesma.', 'use the same one.', 'usan la misma.'],
  'config.imagens.instalacao_manual': ['Instalar à mão', 'Installing by hand', 'Instalar a mano'],
})
