import { textos } from '../familia'

export default textos({
  'saida.close.titulo': ['Fechar mesmo assim?', 'Close anyway?', '¿Cerrar de todos modos?'],
  'saida.close.confirmar': ['Fechar', 'Close', 'Cerrar'],
  'saida.reload.titulo': ['Recarregar mesmo assim?', 'Reload anyway?', '¿Recargar de todos modos?'],
  'saida.reload.confirmar': ['Recarregar', 'Reload', 'Recargar'],
  'saida.sign-out.titulo': [
    'Sair da conta mesmo assim?',
    'Sign out anyway?',
    '¿Cerrar la sesión de todos modos?',
  ],
  'saida.sign-out.confirmar': ['Sair da conta', 'Sign out', 'Cerrar sesión'],
  'saida.quit.titulo': [
    'Fechar o Trevalion Lumacrest mesmo assim?',
    'Close Trevalion Lumacrest anyway?',
    '¿Cerrar Trevalion Lumacrest de todos modos?',
  ],
  'saida.quit.confirmar': ['Fechar', 'Close', 'Cerrar'],
})
