/*
 * Wording for the choice of what each plane shows: the current slice alone, or the highest, mean
 * or lowest value across several slices. A projection can take in the whole volume or a slab
 * around the current slice, whose thickness is worded in millimetres. The same four choices come
 * in several lengths, from a short button label to a full name and a descriptive option, so a
 * change to one choice touches several keys. Each entry lists its texts in the order Portuguese,
 * English, Spanish.
 */
import { textos } from '../../familia'

/**
 * Names in braces are filled in at display time and must stay identical in the three languages.
 * The place of each one decides the form of the words that fit it. {modo} opens its sentence, so a
 * capitalised name suits it: "Maximum intensity: each point sums up the voxels of several slices."
 * {valor} falls in the middle, so the valor_ phrases start in lower case and carry their article:
 * "Each point shows the highest value across several slices". The slice count has a singular and a
 * plural key, giving "1 slice" and "5 slices".
 */
export default textos({
  'nifti.projecao.botao_fatia': ['Corte', 'Slice', 'Corte'],
  'nifti.projecao.botao_maxima': ['Máx', 'Max', 'Máx'],
  'nifti.projecao.botao_media': ['Média', 'Mean', 'Media'],
  'nifti.projecao.botao_minima': ['Mín', 'Min', 'Mín'],
  'nifti.projecao.composicao': ['Cada plano mostra', 'Each plane shows', 'Cada plano muestra'],
  'nifti.projecao.cortes.outros': ['{n} cortes', '{n} slices', '{n} cortes'],
  'nifti.projecao.cortes.um': ['{n} corte', '{n} slice', '{n} corte'],
  'nifti.projecao.espessura': ['Espessura', 'Thickness', 'Espesor'],
  'nifti.projecao.espessura_aria': [
    'Espessura do bloco, em milímetros',
    'Slab thickness in millimetres',
    'Espesor del bloque, en milímetros',
  ],
  'nifti.projecao.espessura_bloco_aria': ['Espessura do bloco', 'Slab thickness', 'Espesor del bloque'],
  'nifti.projecao.espessura_dica': [
    'Quantos milímetros ao redor do corte atual entram na projeção',
    'How many millimetres around the current slice are projected',
    'Cuántos milímetros alrededor del corte actual entran en la proyección',
  ],
  'nifti.projecao.explicacao': [
    '{modo}: cada ponto resume os voxels de vários cortes. As medidas são as do que está na tela, não as de um corte só.',
    '{modo}: each point sums up the voxels of several slices. Measurements are of what is on the screen, not of a single slice.',
    '{modo}: cada punto resume los vóxeles de varios cortes. Las medidas son las de lo que está en pantalla, no las de un solo corte.',
  ],
  'nifti.projecao.fatia': ['Corte único', 'Single slice', 'Corte único'],
  'nifti.projecao.fatia_dica': [
    'Cada plano mostra só o corte atual',
    'Each plane shows the current slice only',
    'Cada plano muestra solo el corte actual',
  ],
  'nifti.projecao.maxima': ['Máxima intensidade', 'Maximum intensity', 'Máxima intensidad'],
  'nifti.projecao.media': ['Média', 'Mean', 'Media'],
  'nifti.projecao.minima': ['Mínima intensidade', 'Minimum intensity', 'Mínima intensidad'],
  'nifti.projecao.modo_aria': [
    'Composição dos planos',
    'Composition of the planes',
    'Composición de los planos',
  ],
  'nifti.projecao.opcao_fatia': ['O corte atual', 'The current slice', 'El corte actual'],
  'nifti.projecao.opcao_maxima': [
    'O maior valor de vários cortes',
    'The highest value of several slices',
    'El valor más alto de varios cortes',
  ],
  'nifti.projecao.opcao_media': [
    'A média de vários cortes',
    'The mean of several slices',
    'La media de varios cortes',
  ],
  'nifti.projecao.opcao_minima': [
    'O menor valor de vários cortes',
    'The lowest value of several slices',
    'El valor más bajo de varios cortes',
  ],
  'nifti.projecao.projetar_dica': [
    'Cada ponto mostra {valor} ao longo de vários cortes',
    'Each point shows {valor} across several slices',
    'Cada punto muestra {valor} a lo largo de varios cortes',
  ],
  'nifti.projecao.sem_projecao': [
    'Com uma projeção, vasos e lesões espalhados por vários cortes aparecem em uma só imagem.',
    'With a projection, vessels and lesions that run through several slices show in one picture.',
    'Con una proyección, vasos y lesiones repartidos por varios cortes aparecen en una sola imagen.',
  ],
  'nifti.projecao.titulo': ['Composição', 'Composition', 'Composición'],
  'nifti.projecao.valor_maximo': ['o maior valor', 'the highest value', 'el valor más alto'],
  'nifti.projecao.valor_medio': ['o valor médio', 'the mean value', 'el valor medio'],
  'nifti.projecao.valor_minimo': ['o menor valor', 'the lowest value', 'el valor más bajo'],
  'nifti.projecao.volume_inteiro': ['Todos os cortes', 'All slices', 'Todos los cortes'],
  'nifti.projecao.volume_inteiro_dica': [
    'Projetar o volume inteiro, ou só um bloco ao redor do corte atual',
    'Project the whole volume, or only a slab around the current slice',
    'Proyectar el volumen entero, o solo un bloque alrededor del corte actual',
  ],
})
