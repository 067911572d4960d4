import { textos } from '../../familia'

/** Reading and editing the R code of an analysis. */
export default textos({
  'laboratorio.codigo.editor': ['Editor de código R', 'R code editor', 'Editor de código R'],
  'laboratorio.codigo.abrindo': ['Carregando o editor…', 'Loading the editor…', 'Cargando el editor…'],
  'laboratorio.codigo.aviso.titulo': [
    'Você está editando uma análise do catálogo',
    'You are editing an analysis of the catalogue',
    'Está editando un análisis del catálogo',
  ],
  'laboratorio.codigo.aviso.texto': [
    'Executar usa o código como está aqui. Salvar cria uma cópia sua; a do catálogo não muda.',
    'Running uses the code as it stands here. Saving makes a copy of your own; the catalogue stays as it is.',
    'Ejecutar usa el código tal como está aquí. Guardar crea una copia suya; la del catálogo no cambia.',
  ],
  'laboratorio.codigo.do_catalogo': ['Do catálogo', 'From the catalogue', 'Del catálogo'],
  'laboratorio.codigo.modificado': ['Não salvo', 'Not saved', 'Sin guardar'],
  'laboratorio.codigo.restaurar': ['Restaurar', 'Restore', 'Restaurar'],
  'laboratorio.codigo.restaurar.dica': [
    'Descartar as mudanças e voltar ao código gravado',
    'Discard the changes and go back to the stored code',
    'Descartar los cambios y volver al código guardado',
  ],
  'laboratorio.codigo.salvar': ['Salvar', 'Save', 'Guardar'],
  'laboratorio.codigo.salvar.dica_catalogo': [
    'Gravar como uma cópia sua',
    'Store it as a copy of your own',
    'Guardar como una copia suya',
  ],
  'laboratorio.codigo.salvar.dica_copia': [
    'Gravar na sua cópia',
    'Store it in your copy',
    'Guardar en su copia',
  ],
  'laboratorio.restaurar.titulo': [
    'Descartar as mudanças?',
    'Discard the changes?',
    '¿Descartar los cambios?',
  ],
  'laboratorio.restaurar.mensagem': [
    'O código e os parâmetros voltam a ser os gravados. O que você escreveu e não salvou se perde.',
    'Code and parameters go back to the stored ones. What you wrote and did not save is lost.',
    'El código y los parámetros vuelven a ser los guardados. Lo que escribió y no guardó se pierde.',
  ],
  'laboratorio.restaurar.confirmar': ['Descartar', 'Discard', 'Descartar'],
})
