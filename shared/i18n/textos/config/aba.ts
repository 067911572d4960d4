/*
 * Labels of the settings tabs in Portuguese, English and Spanish.
 */
import { textos } from '../../familia'

/**
 * The note `config.cache.nota_pastas` spells out the `pastas` label, so renaming that tab means
 * editing both.
 */
export default textos({
  'config.aba.conta': ['Conta', 'Account', 'Cuenta'],
  'config.aba.r': ['R', 'R', 'R'],
  'config.aba.python': ['Python', 'Python', 'Python'],
  'config.aba.pacotes': ['Pacotes', 'Packages', 'Paquetes'],
  'config.aba.cache': ['Cache', 'Cache', 'Caché'],
  'config.aba.pastas': ['Pastas', 'Folders', 'Carpetas'],
  'config.aba.rigor': ['Rigor', 'Rigour', 'Rigor'],
  'config.aba.aparencia': ['Aparência', 'Appearance', 'Apariencia'],
  'config.aba.sobre': ['Sobre', 'About', 'Acerca de'],
})
