import { textos } from '../../familia'

export default textos({
  'historico.aba.buscas': ['Buscas', 'Searches', 'Búsquedas'],
  'historico.aba.downloads': ['Downloads', 'Downloads', 'Descargas'],
  'historico.aba.execucoes': ['Execuções', 'Runs', 'Ejecuciones'],
})
