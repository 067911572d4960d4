import { textos } from '../../familia'

export default textos({
  'aviso.biblioteca': ['Biblioteca de scripts', 'Script library', 'Biblioteca de scripts'],
  'aviso.configuracoes': ['Configurações', 'Settings', 'Configuración'],
  'aviso.falha_iniciar': ['Falha ao iniciar', 'Failed to start', 'Error al iniciar'],
  'aviso.nome': ['Avisos', 'Messages', 'Avisos'],
  'aviso.nao_salvou': ['Não foi possível salvar', 'Could not save', 'No se pudo guardar'],
})
