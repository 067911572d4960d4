/*
 * Names of the colour maps as people read them, in three languages.
 */
import { textos } from '../familia'

/**
 * Position alone tells the languages apart: Portuguese, English, Spanish.
 */
export default textos({
  'colormap.grayscale': ['Tons de cinza', 'Grayscale', 'Escala de grises'],
  'colormap.hot': ['Calor', 'Hot', 'Calor'],
  'colormap.viridis': ['Viridis', 'Viridis', 'Viridis'],
  'colormap.cool': ['Frio', 'Cool', 'Frío'],
  'colormap.spectral': ['Espectral', 'Spectral', 'Espectral'],
  'colormap.bone': ['Osso', 'Bone', 'Hueso'],
  'colormap.jet': ['Jet', 'Jet', 'Jet'],
  'colormap.sinais': ['Negativo e positivo', 'Negative and positive', 'Negativo y positivo'],
})
