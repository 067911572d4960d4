import { textos } from '../../familia'

/** Reading and editing the R code of an analysis. */
export default textos({
  'laboratorio.codigo.editor': ['Editor de código R', 'R code editor', 'Editor de código R'],
  'laboratorio.codigo.sair': [
    'Esc e depois Tab saem do editor.',
    'Esc and then Tab leave the editor.',
    'Esc y después Tab salen del editor.',
  ],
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
  'laboratorio.codigo.fora.titulo': [
    'Partes do cabeçalho ficaram de fora',
    'Parts of the header were left out',
    'Partes del encabezado quedaron fuera',
  ],
  'laboratorio.codigo.fora.name': [
    'O nome de um parâmetro começa com letra e tem só letras sem acento, números, ponto e “_”.',
    'The name of a parameter begins with a letter and has only letters without accents, digits, points and “_”.',
    'El nombre de un parámetro empieza con una letra y tiene solo letras sin acento, números, punto y “_”.',
  ],
  'laboratorio.codigo.fora.type': [
    'Este tipo não existe, e o parâmetro ficou como texto. Há string, number, integer, boolean, select, multiselect, column e columns.',
    'There is no such type, so the parameter is a text. There are string, number, integer, boolean, select, multiselect, column and columns.',
    'Ese tipo no existe, y el parámetro quedó como texto. Hay string, number, integer, boolean, select, multiselect, column y columns.',
  ],
  'laboratorio.codigo.fora.value': [
    'O valor não tem a forma que se espera ali.',
    'The value does not have the form that is expected there.',
    'El valor no tiene la forma que se espera ahí.',
  ],
  'laboratorio.codigo.fora.option': [
    'O valor inicial não é do tipo do parâmetro, ou não está entre as opções.',
    'The initial value is not of the type of the parameter, or not among its options.',
    'El valor inicial no es del tipo del parámetro, o no está entre las opciones.',
  ],
  'laboratorio.codigo.fora.key': [
    'Nenhuma linha do cabeçalho começa com esta palavra. A dos parâmetros é “param”.',
    'No line of the header begins with this word. That of parameters is “param”.',
    'Ninguna línea del encabezado empieza con esa palabra. La de los parámetros es “param”.',
  ],
  'laboratorio.codigo.fora.late': [
    'O cabeçalho termina na primeira linha de código, e esta vem depois.',
    'The header ends at the first line of code, and this one comes later.',
    'El encabezado termina en la primera línea de código, y esta viene después.',
  ],
  'laboratorio.codigo.modificado': ['Não salvo', 'Not saved', 'Sin guardar'],
  'laboratorio.codigo.outro.titulo': [
    'Esta execução usou outro código',
    'This run used other code',
    'Esta ejecución usó otro código',
  ],
  'laboratorio.codigo.outro.texto': [
    'O código do cartão não é o que rodou. Com qual você quer repetir a análise?',
    "The card's code is not what ran. Which do you want to repeat the analysis with?",
    'El código de la tarjeta no es el que se ejecutó. ¿Con cuál quiere repetir el análisis?',
  ],
  'laboratorio.codigo.outro.texto_editado': [
    'Na aba do código há mudanças suas que não foram salvas e não são o que rodou. Com qual código você quer repetir a análise? O da execução toma o lugar das suas mudanças.',
    'The code tab holds changes of yours that were not saved and are not what ran. Which code do you want to repeat the analysis with? That of the run takes the place of your changes.',
    'En la pestaña del código hay cambios suyos que no se guardaron y no son lo que se ejecutó. ¿Con qué código quiere repetir el análisis? El de la ejecución ocupa el lugar de sus cambios.',
  ],
  'laboratorio.codigo.outro.da_execucao': [
    'Usar o código da execução',
    "Use the run's code",
    'Usar el código de la ejecución',
  ],
  'laboratorio.codigo.outro.do_cartao': [
    'Usar o código do cartão',
    "Use the card's code",
    'Usar el código de la tarjeta',
  ],
  'laboratorio.codigo.outro.editado': [
    'Manter as minhas mudanças',
    'Keep my changes',
    'Mantener mis cambios',
  ],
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
