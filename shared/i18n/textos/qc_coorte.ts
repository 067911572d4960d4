import { textos } from '../familia'

/** A queue under blind review. */
export default textos({
  'qc_coorte.fila.abrir': ['Abrir outra', 'Open another', 'Abrir otra'],
  'qc_coorte.fila.abrir_dica': [
    'Abre uma fila guardada em outro lugar',
    'Opens a queue kept somewhere else',
    'Abre una cola guardada en otro lugar',
  ],
  'qc_coorte.fila.filtro.tabela': ['Tabelas', 'Tables', 'Tablas'],
  'qc_coorte.fila.erro.titulo': [
    'Esta fila não pode ser revisada',
    'This queue can’t be reviewed',
    'Esta cola no se puede revisar',
  ],
  'qc_coorte.fila.erro.gravar': [
    'As decisões não foram gravadas',
    'The decisions were not saved',
    'Las decisiones no se guardaron',
  ],
  'qc_coorte.fila.erro.vazada.titulo': [
    'Esta tabela não está às cegas',
    'This table is not blind',
    'Esta tabla no está a ciegas',
  ],
  'qc_coorte.fila.erro.vazada.texto': [
    'Estas colunas podem dizer quem é a pessoa, o grupo, o sítio ou a data: {colunas}. Nada dela foi mostrado. Use a fila que a análise gravou, ou tire essas colunas.',
    'These columns may tell the person, the group, the site or the date: {colunas}. Nothing of the table was shown. Use the queue that the analysis saved, or remove these columns.',
    'Estas columnas pueden decir quién es la persona, el grupo, el sitio o la fecha: {colunas}. No se mostró nada de la tabla. Use la cola que guardó el análisis o quite esas columnas.',
  ],
  'qc_coorte.fila.erro.sem_colunas': [
    'Uma fila tem as colunas ordem e codigo_cego, e um código em cada linha. Nesta tabela há: {colunas}.',
    'A queue has the columns ordem and codigo_cego, and a code in each row. This table has: {colunas}.',
    'Una cola tiene las columnas ordem y codigo_cego, y un código en cada fila. En esta tabla hay: {colunas}.',
  ],
  'qc_coorte.fila.erro.sem_itens': ['A tabela está vazia.', 'The table is empty.', 'La tabla está vacía.'],
  'qc_coorte.fila.parcial': [
    'A tela mostra os primeiros {n} de {total} casos da fila. Para revisar os outros, divida a tabela em arquivos menores.',
    'The screen shows the first {n} of the queue’s {total} cases. To review the others, split the table into smaller files.',
    'La pantalla muestra los primeros {n} de los {total} casos de la cola. Para revisar los demás, divida la tabla en archivos más pequeños.',
  ],
  'qc_coorte.fila.cego.titulo': [
    'Nada aqui diz quem é',
    'Nothing here says who it is',
    'Nada aquí dice quién es',
  ],
  'qc_coorte.fila.cego.texto': [
    'Participante, grupo, sítio e data ficaram fora desta fila.',
    'Participant, group, site and date were left out of this queue.',
    'Participante, grupo, sitio y fecha quedaron fuera de esta cola.',
  ],
  'qc_coorte.fila.avaliador.rotulo': ['Quem avalia', 'Reviewer', 'Quién evalúa'],
  'qc_coorte.fila.avaliador.dica': [
    'As decisões deste nome ficam guardadas neste computador.',
    'The decisions of this name are kept on this computer.',
    'Las decisiones de este nombre quedan guardadas en este equipo.',
  ],
  'qc_coorte.fila.avaliador.exemplo': ['Nome e sobrenome', 'First and last name', 'Nombre y apellido'],
  'qc_coorte.fila.avaliador.faltando': [
    'Para gravar, escreva o nome de quem avalia.',
    'To save, enter the reviewer’s name.',
    'Para guardar, escriba el nombre de quien evalúa.',
  ],
  'qc_coorte.fila.rascunho.recuperado': [
    'As decisões deste nome voltaram, e a revisão segue de onde parou.',
    'The decisions of this name are back, and the review goes on where it stopped.',
    'Las decisiones de este nombre volvieron, y la revisión sigue donde se detuvo.',
  ],
  'qc_coorte.fila.rascunho.nao_guardado': [
    'Este computador não está guardando as decisões: o espaço da janela acabou. Grave-as em um arquivo antes de sair.',
    'This computer is not keeping the decisions: the window’s storage is full. Save them to a file before you leave.',
    'Este equipo no está guardando las decisiones: se agotó el espacio de la ventana. Guárdelas en un archivo antes de salir.',
  ],
  'qc_coorte.fila.sem_nome.um': [
    '{n} decisão da revisão às cegas ainda não tem o nome de quem avalia e se perderá.',
    '{n} decision of the blind review has no reviewer’s name yet and will be lost.',
    '{n} decisión de la revisión a ciegas aún no tiene el nombre de quien evalúa y se perderá.',
  ],
  'qc_coorte.fila.sem_nome.outros': [
    '{n} decisões da revisão às cegas ainda não têm o nome de quem avalia e se perderão.',
    '{n} decisions of the blind review have no reviewer’s name yet and will be lost.',
    '{n} decisiones de la revisión a ciegas aún no tienen el nombre de quien evalúa y se perderán.',
  ],
  'qc_coorte.fila.de_quem.titulo': [
    'De quem são estas decisões?',
    'Whose decisions are these?',
    '¿De quién son estas decisiones?',
  ],
  'qc_coorte.fila.de_quem.texto.um': [
    'A decisão que está na tela foi tomada com o nome “{antes}”. Ela também é de “{agora}”? De todo modo, continua guardada com o primeiro nome.',
    'The decision on the screen was made under the name “{antes}”. Is it also “{agora}”’s? Either way, it stays kept under the first name.',
    'La decisión que está en la pantalla se tomó con el nombre “{antes}”. ¿También es de “{agora}”? De todos modos, sigue guardada con el primer nombre.',
  ],
  'qc_coorte.fila.de_quem.texto.outros': [
    'As {n} decisões que estão na tela foram tomadas com o nome “{antes}”. Elas também são de “{agora}”? De todo modo, continuam guardadas com o primeiro nome.',
    'The {n} decisions on the screen were made under the name “{antes}”. Are they also “{agora}”’s? Either way, they stay kept under the first name.',
    'Las {n} decisiones que están en la pantalla se tomaron con el nombre “{antes}”. ¿También son de “{agora}”? De todos modos, siguen guardadas con el primer nombre.',
  ],
  'qc_coorte.fila.de_quem.sim': [
    'Sim, é a mesma pessoa',
    'Yes, it’s the same person',
    'Sí, es la misma persona',
  ],
  'qc_coorte.fila.de_quem.nao': ['Não, começar sem elas', 'No, start without them', 'No, empezar sin ellas'],
  'qc_coorte.fila.progresso': [
    '{decididos} de {total} decididos · caso {posicao}',
    '{decididos} of {total} decided · case {posicao}',
    '{decididos} de {total} decididos · caso {posicao}',
  ],
  'qc_coorte.fila.item.codigo': ['Caso {codigo}', 'Case {codigo}', 'Caso {codigo}'],
  'qc_coorte.fila.item.atipicas.um': ['{n} medida atípica', '{n} atypical measure', '{n} medida atípica'],
  'qc_coorte.fila.item.atipicas.outros': [
    '{n} medidas atípicas',
    '{n} atypical measures',
    '{n} medidas atípicas',
  ],
  'qc_coorte.fila.item.atipicas_dica': [
    'Longe da mediana dos outros casos',
    'Far from the median of the other cases',
    'Lejos de la mediana de los demás casos',
  ],
  'qc_coorte.fila.item.sem_metricas': [
    'Esta fila não traz medidas.',
    'This queue has no measures.',
    'Esta cola no trae medidas.',
  ],
  'qc_coorte.fila.decisao.incluir': ['Incluir', 'Include', 'Incluir'],
  'qc_coorte.fila.decisao.incluir.dica': [
    'Entra na análise como está',
    'Goes into the analysis as it is',
    'Entra en el análisis como está',
  ],
  'qc_coorte.fila.decisao.ressalva': ['Com ressalva', 'With reservation', 'Con reserva'],
  'qc_coorte.fila.decisao.ressalva.dica': [
    'Entra, e o motivo da ressalva fica anotado',
    'Goes in, and the reason for the reservation is noted',
    'Entra, y el motivo de la reserva queda anotado',
  ],
  'qc_coorte.fila.decisao.excluir': ['Excluir', 'Exclude', 'Excluir'],
  'qc_coorte.fila.decisao.excluir.dica': [
    'Não entra. Pede um motivo',
    'Stays out. Asks for a reason',
    'No entra. Pide un motivo',
  ],
  'qc_coorte.fila.motivo.rotulo': ['Motivo', 'Reason', 'Motivo'],
  'qc_coorte.fila.motivo.exemplo': [
    'O que se vê nas medidas',
    'What the measures show',
    'Lo que se ve en las medidas',
  ],
  'qc_coorte.fila.motivo.obrigatorio': [
    'Uma exclusão precisa de um motivo.',
    'An exclusion needs a reason.',
    'Una exclusión necesita un motivo.',
  ],
  'qc_coorte.fila.categoria.rotulo': ['Categoria', 'Category', 'Categoría'],
  'qc_coorte.fila.nav.anterior': ['Anterior', 'Previous', 'Anterior'],
  'qc_coorte.fila.nav.proximo': ['Próximo', 'Next', 'Siguiente'],
  'qc_coorte.fila.gravar': ['Gravar decisões', 'Save decisions', 'Guardar decisiones'],
  'qc_coorte.fila.gravar_dica': [
    'Escreve um CSV com o que já foi decidido',
    'Writes a CSV with what is decided so far',
    'Escribe un CSV con lo ya decidido',
  ],
  'qc_coorte.fila.arquivo_padrao': [
    'decisoes-{avaliador}.csv',
    'decisions-{avaliador}.csv',
    'decisiones-{avaliador}.csv',
  ],
  'qc_coorte.fila.aviso.sem_motivo': [
    'Falta o motivo da exclusão: {codigos}',
    'The reason for the exclusion is missing: {codigos}',
    'Falta el motivo de la exclusión: {codigos}',
  ],
  'qc_coorte.fila.aviso.ver': ['Ver caso', 'Show case', 'Ver caso'],
  'qc_coorte.fila.pendentes.um': ['{n} caso sem decisão', '{n} undecided case', '{n} caso sin decisión'],
  'qc_coorte.fila.pendentes.outros': [
    '{n} casos sem decisão',
    '{n} undecided cases',
    '{n} casos sin decisión',
  ],
  'qc_coorte.fila.gravado.texto': [
    'Gravado em {quando}, em {caminho}',
    'Saved on {quando}, in {caminho}',
    'Guardado el {quando}, en {caminho}',
  ],
  'qc_coorte.fila.rodape': [
    'Dá para gravar no meio e continuar depois. As exclusões são feitas por você, na aba Exclusões.',
    'You can save halfway and go on later. You make the exclusions yourself, in the tab Exclusions.',
    'Se puede guardar a la mitad y seguir después. Las exclusiones las hace usted, en la pestaña Exclusiones.',
  ],
})
