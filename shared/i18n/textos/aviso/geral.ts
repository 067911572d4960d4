import { textos } from '../../familia'

export default textos({
  'aviso.biblioteca': ['Biblioteca de scripts', 'Script library', 'Biblioteca de scripts'],
  'aviso.configuracoes': ['Configurações', 'Settings', 'Configuración'],
  'aviso.falha_iniciar': ['Falha ao iniciar', 'Failed to start', 'Error al iniciar'],
  'aviso.idioma_nao_carregou': [
    'Os textos deste idioma não puderam ser carregados. Feche o aplicativo e abra-o de novo.',
    'The texts of this language could not be loaded. Close the application and open it again.',
    'No se pudieron cargar los textos de este idioma. Cierre la aplicación y vuelva a abrirla.',
  ],
  'aviso.nome': ['Avisos', 'Messages', 'Avisos'],
  'aviso.nao_salvou': ['Não foi possível salvar', 'Could not save', 'No se pudo guardar'],
  'aviso.rascunho': [
    'Se o aplicativo terminar agora, o trabalho não salvo se perde',
    'If the application ends now, unsaved work is lost',
    'Si la aplicación termina ahora, se pierde el trabajo sin guardar',
  ],
})
