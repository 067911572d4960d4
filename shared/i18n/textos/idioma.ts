import { textos } from '../familia'

export default textos({
  'idioma.rotulo': ['Idioma', 'Language', 'Idioma'],
  'idioma.auto': [
    'Automático (idioma do sistema)',
    'Automatic (system language)',
    'Automático (idioma del sistema)',
  ],
})
