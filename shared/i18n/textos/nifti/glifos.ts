import { textos } from '../../familia'

/** The orientations of fibres in each voxel. */
export default textos({
  'nifti.glifos.abrir': ['Abrir coeficientes', 'Open coefficients', 'Abrir coeficientes'],
  'nifti.glifos.convencao_ausente': [
    'O arquivo não diz em que convenção estão os coeficientes. Foram lidos como {convencao}: compare com um feixe conhecido antes de confiar nas direções.',
    'The file does not say which convention its coefficients follow. They were read as {convencao}: compare with a bundle that you know before you trust the directions.',
    'El archivo no dice en qué convención están los coeficientes. Se leyeron como {convencao}: compare con un haz conocido antes de confiar en las direcciones.',
  ],
  'nifti.glifos.convencao_mrtrix': [
    'Arquivo do MRtrix: os coeficientes são lidos na convenção dele, nas direções do scanner.',
    'A file by MRtrix: its coefficients are read in its own convention, in the directions of the scanner.',
    'Archivo de MRtrix: los coeficientes se leen en su convención, en las direcciones del escáner.',
  ],
  'nifti.glifos.convencao_ok': [
    'Convenção {convencao}, declarada no arquivo.',
    'Convention {convencao}, as the file says.',
    'Convención {convencao}, declarada en el archivo.',
  ],
  'nifti.glifos.direcoes': ['Pontos de cada contorno', 'Points of each outline', 'Puntos de cada contorno'],
  'nifti.glifos.direcoes_n': ['{n} direções', '{n} directions', '{n} direcciones'],
  'nifti.glifos.erro_geometria': [
    'O volume tem {base} voxels e o arquivo {arquivo}: as fibras não ficariam no lugar certo.',
    'The volume has {base} voxels and the file {arquivo}: the fibres would not lie in the right place.',
    'El volumen tiene {base} vóxeles y el archivo {arquivo}: las fibras no quedarían en su lugar.',
  ],
  'nifti.glifos.erro_ncoef': [
    'O arquivo tem {n} volumes. Coeficientes de fODF vêm em 1, 6, 15, 28, 45, 66, 91, 120 ou 153.',
    'The file has {n} volumes. Coefficients of an fODF come as 1, 6, 15, 28, 45, 66, 91, 120 or 153.',
    'El archivo tiene {n} volúmenes. Los coeficientes de fODF vienen en 1, 6, 15, 28, 45, 66, 91, 120 o 153.',
  ],
  'nifti.glifos.escala': ['Tamanho', 'Size', 'Tamaño'],
  'nifti.glifos.escala_aria': ['Tamanho dos contornos', 'Size of the outlines', 'Tamaño de los contornos'],
  'nifti.glifos.espessura': ['Traço', 'Stroke', 'Trazo'],
  'nifti.glifos.espessura_aria': ['Traço dos contornos', 'Stroke of the outlines', 'Trazo de los contornos'],
  'nifti.glifos.explicacao': [
    'Cada contorno é o corte da fODF neste plano, na cor da direção: vermelho de lado a lado, verde de frente para trás, azul de cima para baixo.',
    'Each outline is the fODF cut by this plane, in the colour of its direction: red from side to side, green from front to back, blue from top to bottom.',
    'Cada contorno es el corte de la fODF en este plano, en el color de la dirección: rojo de lado a lado, verde de delante hacia atrás, azul de arriba abajo.',
  ],
  'nifti.glifos.lendo': [
    'Lendo {feitos} de {total} coeficientes',
    'Reading {feitos} of {total} coefficients',
    'Leyendo {feitos} de {total} coeficientes',
  ],
  'nifti.glifos.lmax': [
    'lmax {lmax} · {n} coeficientes',
    'lmax {lmax} · {n} coefficients',
    'lmax {lmax} · {n} coeficientes',
  ],
  'nifti.glifos.projecao_desliga': [
    'Os contornos aparecem só no corte único, não em projeções.',
    'The outlines appear in single slices only, not in projections.',
    'Los contornos aparecen solo en el corte único, no en proyecciones.',
  ],
  'nifti.glifos.remover_dica': [
    'Tira os contornos das imagens',
    'Takes the outlines off the images',
    'Quita los contornos de las imágenes',
  ],
  'nifti.glifos.ressalva': [
    'Cada um tem seu próprio tamanho: mostram a forma, não a quantidade de fibras.',
    'Each is scaled by itself: they show the shape, not the amount of fibres.',
    'Cada uno tiene su propio tamaño: muestran la forma, no la cantidad de fibras.',
  ],
  'nifti.glifos.rodape': ['{n} contornos', '{n} outlines', '{n} contornos'],
  'nifti.glifos.rodape_truncado': [
    '{n} contornos, 1 em cada {passo} voxels',
    '{n} outlines, 1 in {passo} voxels',
    '{n} contornos, 1 de cada {passo} vóxeles',
  ],
  'nifti.glifos.so_cruzamentos': ['Só cruzamentos', 'Crossings only', 'Solo cruces'],
  'nifti.glifos.so_cruzamentos_dica': [
    'Mostra só os voxels com mais de uma orientação de fibras',
    'Shows only voxels with more than one fibre orientation',
    'Muestra solo los vóxeles con más de una orientación de fibras',
  ],
  'nifti.glifos.titulo': [
    'Orientação das fibras (fODF)',
    'Fibre orientations (fODF)',
    'Orientación de las fibras (fODF)',
  ],
  'nifti.glifos.vazia': [
    'Um volume de coeficientes desenha, em cada voxel, para onde as fibras vão.',
    'A volume of coefficients draws, in each voxel, which way the fibres run.',
    'Un volumen de coeficientes dibuja, en cada vóxel, hacia dónde van las fibras.',
  ],
  'nifti.glifos.visivel': ['Mostrar', 'Show', 'Mostrar'],
})
