import { textos } from '../../familia'

export default textos({
  'aviso.tela.texto': [
    'Tente novamente. Se o problema continuar, feche o aplicativo e abra-o de novo.',
    'Try again. If the problem persists, close the application and open it again.',
    'Inténtelo de nuevo. Si el problema continúa, cierre la aplicación y vuelva a abrirla.',
  ],
  'aviso.tela.titulo': [
    'A tela não pôde ser carregada',
    'The screen could not be loaded',
    'No se pudo cargar la pantalla',
  ],
})
