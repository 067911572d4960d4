import { textos } from '../../familia'

/** What several tabs of the settings say. */
export default textos({
  'config.titulo': ['Configurações', 'Settings', 'Configuración'],
  'config.subtitulo': [
    'A sua conta, as pastas e o jeito de trabalhar do {app}.',
    'Your account, the folders and the way {app} works.',
    'Su cuenta, las carpetas y la forma de trabajar de {app}.',
  ],
  'config.carregando.subtitulo': [
    'As suas preferências estão sendo lidas.',
    'Your preferences are being read.',
    'Se están leyendo sus preferencias.',
  ],
  'config.carregando.preferencias': [
    'Lendo as preferências…',
    'Reading the preferences…',
    'Leyendo las preferencias…',
  ],
  'config.lendo_info': [
    'Procurando as pastas do aplicativo…',
    'Looking for the application folders…',
    'Buscando las carpetas de la aplicación…',
  ],
  'config.acao.abrir_caminho': ['Abrir {caminho}', 'Open {caminho}', 'Abrir {caminho}'],
  'config.arquivo.todos': ['Todos os arquivos', 'All files', 'Todos los archivos'],
  'config.coluna.acao': ['Ação', 'Action', 'Acción'],
  'config.coluna.caminho': ['Caminho', 'Path', 'Ruta'],
  'config.coluna.conteudo': ['Conteúdo', 'Contents', 'Contenido'],
  'config.coluna.pasta': ['Pasta', 'Folder', 'Carpeta'],
  'config.erro.navegador': [
    'Não foi possível abrir o navegador',
    'Could not open the browser',
    'No se pudo abrir el navegador',
  ],
  'config.erro.pasta': [
    'Não foi possível abrir a pasta',
    'Could not open the folder',
    'No se pudo abrir la carpeta',
  ],
})
