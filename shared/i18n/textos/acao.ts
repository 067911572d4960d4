import { textos } from '../familia'

export default textos({
  'acao.abrir': ['Abrir', 'Open', 'Abrir'],
  'acao.atualizar': ['Atualizar', 'Refresh', 'Actualizar'],
  'acao.buscar': ['Buscar', 'Search', 'Buscar'],
  'acao.cancelar': ['Cancelar', 'Cancel', 'Cancelar'],
  'acao.confirmar': ['Confirmar', 'Confirm', 'Confirmar'],
  'acao.copiado': ['Copiado', 'Copied', 'Copiado'],
  'acao.copiar': ['Copiar', 'Copy', 'Copiar'],
  'acao.executar': ['Executar', 'Run', 'Ejecutar'],
  'acao.fechar': ['Fechar', 'Close', 'Cerrar'],
  'acao.remover': ['Remover', 'Remove', 'Quitar'],
  'acao.salvar': ['Salvar', 'Save', 'Guardar'],
  'acao.tentar_novamente': ['Tentar novamente', 'Try again', 'Intentar de nuevo'],
})
