import { textos } from '../../familia'

export default textos({
  'aviso.tela.nao_mostrada': [
    'Isto não pôde ser mostrado',
    'This could not be shown',
    'No se pudo mostrar esto',
  ],
  'aviso.tela.nao_mostrada_texto': [
    'Houve um erro ao desenhar esta parte da janela. Os arquivos no disco não mudaram, e o resto do aplicativo continua funcionando.',
    'Something went wrong while this part of the window was drawn. The files on disk are unchanged, and the rest of the application goes on working.',
    'Hubo un error al dibujar esta parte de la ventana. Los archivos del disco no cambiaron y el resto de la aplicación sigue funcionando.',
  ],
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
