import { textos } from '../familia'

export default textos({
  'viewport.espelhado_h': ['espelhado ↔', 'mirrored ↔', 'reflejado ↔'],
  'viewport.espelhado_v': ['espelhado ↕', 'mirrored ↕', 'reflejado ↕'],
})
