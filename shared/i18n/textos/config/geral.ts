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
  'config.acao.interromper': ['Interromper', 'Stop', 'Interrumpir'],
  'config.arquivo.todos': ['Todos os arquivos', 'All files', 'Todos los archivos'],
  'config.coluna.acao': ['Ação', 'Action', 'Acción'],
  'config.coluna.biblioteca': ['Biblioteca', 'Library', 'Biblioteca'],
  'config.coluna.caminho': ['Caminho', 'Path', 'Ruta'],
  'config.coluna.conteudo': ['Conteúdo', 'Contents', 'Contenido'],
  'config.coluna.erro': ['O que aconteceu', 'What happened', 'Qué ocurrió'],
  'config.coluna.estado': ['Estado', 'State', 'Estado'],
  'config.coluna.exigencia': ['Exigência', 'Needed', 'Exigencia'],
  'config.coluna.instalada': ['Instalada', 'Installed', 'Instalada'],
  'config.coluna.mais_recente': ['Publicada', 'Published', 'Publicada'],
  'config.coluna.onde': ['Onde', 'Where', 'Dónde'],
  'config.coluna.pacote': ['Pacote', 'Package', 'Paquete'],
  'config.coluna.pasta': ['Pasta', 'Folder', 'Carpeta'],
  'config.coluna.para_que_serve': ['Para que serve', 'What it is for', 'Para qué sirve'],
  'config.coluna.script': ['Análise', 'Analysis', 'Análisis'],
  'config.coluna.situacao': ['Situação', 'Status', 'Situación'],
  'config.coluna.usado_por': ['Usado por', 'Used by', 'Usado por'],
  'config.console.aguardando_instalador': [
    'Preparando a instalação…',
    'Getting the installation ready…',
    'Preparando la instalación…',
  ],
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
