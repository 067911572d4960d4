import { textos } from '../../familia'

/** The course of a voxel through a series. */
export default textos({
  'nifti.serie.carregando': [
    'Lendo a série do voxel…',
    'Reading the voxel’s course…',
    'Leyendo la serie del vóxel…',
  ],
  'nifti.serie.cv': ['CV', 'CV', 'CV'],
  'nifti.serie.cv_dica': [
    'Coeficiente de variação: o desvio padrão em relação à média',
    'Coefficient of variation: the standard deviation relative to the mean',
    'Coeficiente de variación: la desviación típica respecto a la media',
  ],
  'nifti.serie.dp': ['DP', 'SD', 'DT'],
  'nifti.serie.eixo_indice': ['volume', 'volume', 'volumen'],
  'nifti.serie.eixo_tempo': ['tempo (TR de {tr} s)', 'time (TR of {tr} s)', 'tiempo (TR de {tr} s)'],
  'nifti.serie.erro_titulo': [
    'Não foi possível ler a série deste voxel',
    'This voxel’s course could not be read',
    'No se pudo leer la serie de este vóxel',
  ],
  'nifti.serie.grafico_aria': [
    'Valor do voxel em cada volume da série',
    'The voxel’s value in each volume of the series',
    'Valor del vóxel en cada volumen de la serie',
  ],
  'nifti.serie.grafico_dica': [
    'Clique para ir a um volume da série',
    'Click to go to a volume of the series',
    'Haga clic para ir a un volumen de la serie',
  ],
  'nifti.serie.grafico_vazio': [
    'Este voxel não tem valores na série',
    'This voxel has no values in the series',
    'Este vóxel no tiene valores en la serie',
  ],
  'nifti.serie.media': ['média', 'mean', 'media'],
  'nifti.serie.mostrar': ['Mostrar', 'Show', 'Mostrar'],
  'nifti.serie.titulo': ['Curva do voxel', 'Voxel course', 'Curva del vóxel'],
  'nifti.serie.vazio': [
    'Leve a cruz a um voxel para ver seu valor ao longo da série.',
    'Put the cross-hair on a voxel to see its value through the series.',
    'Lleve la cruz a un vóxel para ver su valor a lo largo de la serie.',
  ],
  'nifti.serie.volume_n': ['volume {n}', 'volume {n}', 'volumen {n}'],
  'nifti.serie.voxel': ['voxel {coord}', 'voxel {coord}', 'vóxel {coord}'],
})
