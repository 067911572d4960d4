import { textos } from '../familia'

/** The components of an EEG, which an analysis labelled and a person decides on. */
export default textos({
  'ica.sugestao.titulo': [
    'A análise sugere, você decide.',
    'The analysis suggests, you decide.',
    'El análisis sugiere, usted decide.',
  ],
  'ica.sugestao.texto': [
    'Os escores vêm da regra ou do modelo da análise e podem errar. Comece pelas margens pequenas: ali houve dúvida entre duas classes.',
    'The scores come from the analysis’s rule or model and can be wrong. Begin with small margins: there two classes were in doubt.',
    'Los escores vienen de la regla o del modelo del análisis y pueden fallar. Empiece por los márgenes pequeños: ahí hubo duda entre dos clases.',
  ],
  'ica.estado.lendo': ['Lendo os componentes…', 'Reading the components…', 'Leyendo los componentes…'],

  'ica.antes.titulo': ['Antes daqui:', 'Before this:', 'Antes de esto:'],
  'ica.antes.sem_registro': [
    'não há registro do que foi feito com o sinal.',
    'there is no record of what was done to the signal.',
    'no hay registro de lo que se hizo con la señal.',
  ],
  'ica.antes.eog_ausente': [
    'nenhuma regressão dos olhos.',
    'no regression of the eyes.',
    'ninguna regresión de los ojos.',
  ],
  'ica.antes.eog_sem_medida': [
    'houve uma regressão dos olhos, sem medida do que ela tirou.',
    'the eyes were regressed out; how much that removed was not measured.',
    'hubo una regresión de los ojos, sin medida de lo que quitó.',
  ],
  'ica.antes.eog_medida': [
    'a regressão dos olhos tirou {reducao}% da piscada média. Piscadas encontradas: {piscadas}.',
    'the regression of the eyes removed {reducao}% of the average blink. Blinks found: {piscadas}.',
    'la regresión de los ojos quitó el {reducao}% del parpadeo medio. Parpadeos encontrados: {piscadas}.',
  ],
  'ica.posto.desconhecido': [
    'O posto do sinal não é conhecido.',
    'The rank of the signal is not known.',
    'El rango de la señal no se conoce.',
  ],
  'ica.posto.medido': [
    'Posto medido: {posto} sinais independentes.',
    'Measured rank: {posto} independent signals.',
    'Rango medido: {posto} señales independientes.',
  ],
  'ica.posto.contado': [
    'Posto {posto}: os canais, menos {referencia} da referência média e {interpolados} repostos.',
    'Rank {posto}: the channels, less {referencia} for the average reference and {interpolados} replaced.',
    'Rango {posto}: los canales, menos {referencia} de la referencia media y {interpolados} repuestos.',
  ],
  'ica.posto.excedeu_titulo': [
    'Mais componentes do que o sinal permite',
    'More components than the signal allows',
    'Más componentes de los que permite la señal',
  ],
  'ica.posto.excedeu_texto': [
    'Sobram {excedente} além do posto, que é {posto}. Componentes a mais repetem pedaços dos outros: peça no máximo o posto.',
    'There are {excedente} beyond the rank, which is {posto}. Surplus components repeat pieces of the others: ask for the rank at most.',
    'Sobran {excedente} más allá del rango, que es {posto}. Los componentes de más repiten trozos de los otros: pida como máximo el rango.',
  ],

  'ica.resumo.removidos.um': ['{n} sai', '{n} to take out', '{n} sale'],
  'ica.resumo.removidos.outros': ['{n} saem', '{n} to take out', '{n} salen'],
  'ica.resumo.mantidos.um': ['{n} fica', '{n} to keep', '{n} se queda'],
  'ica.resumo.mantidos.outros': ['{n} ficam', '{n} to keep', '{n} se quedan'],
  'ica.resumo.decididos.um': ['{n} decidido por você', '{n} decided by you', '{n} decidido por usted'],
  'ica.resumo.decididos.outros': ['{n} decididos por você', '{n} decided by you', '{n} decididos por usted'],
  'ica.resumo.herdados.um': [
    '{n} sai sem voto aqui',
    '{n} goes without a vote here',
    '{n} sale sin voto aquí',
  ],
  'ica.resumo.herdados.outros': [
    '{n} saem sem voto aqui',
    '{n} go without a vote here',
    '{n} salen sin voto aquí',
  ],
  'ica.resumo.herdados_ajuda': [
    'Saem pela sugestão da análise, ou pela lista que ela recebeu.',
    'They go by the suggestion of the analysis, or by the list that it was given.',
    'Salen por la sugerencia del análisis, o por la lista que recibió.',
  ],
  'ica.variancia.medida': [
    'Sai {pct}% da variância',
    '{pct}% of the variance goes',
    'Sale el {pct}% de la varianza',
  ],
  'ica.variancia.sem_medida': [
    'A variância do que sai não foi medida',
    'The variance of what goes was not measured',
    'La varianza de lo que sale no se midió',
  ],

  'ica.gravacao.em': ['Gravado em {quando}', 'Saved on {quando}', 'Guardado el {quando}'],
  'ica.gravacao.ainda_nao': ['Nenhum voto gravado ainda', 'No vote saved yet', 'Ningún voto guardado aún'],
  'ica.gravacao.gravando': ['Gravando…', 'Saving…', 'Guardando…'],
  'ica.gravacao.falhou': [
    'Não foi gravado. Os votos continuam aqui, e o próximo tenta gravar todos',
    'Not saved. The votes are still here, and the next one tries to save them all',
    'No se guardó. Los votos siguen aquí, y el próximo intenta guardarlos todos',
  ],
  'ica.gravacao.pendente': [
    'Há votos sobre os componentes de “{arquivo}” que ainda não foram gravados.',
    'There are votes on the components of “{arquivo}” that are not saved yet.',
    'Hay votos sobre los componentes de “{arquivo}” que aún no se han guardado.',
  ],

  'ica.revisao.recusada_titulo': [
    'A revisão que estava gravada não foi usada',
    'The review that was saved was not used',
    'La revisión que estaba guardada no se usó',
  ],
  'ica.revisao.recusada.ilegivel': [
    'O arquivo não é uma revisão que se entenda. O seu primeiro voto começa outra e guarda esse arquivo ao lado, com outro nome.',
    'The file is no review that can be understood. Your first vote begins another and keeps that file beside it, under another name.',
    'El archivo no es una revisión que se entienda. Su primer voto empieza otra y conserva ese archivo al lado, con otro nombre.',
  ],
  'ica.revisao.recusada.versao': [
    'Ela é de outra versão do aplicativo. O seu primeiro voto começa outra e guarda essa ao lado, com outro nome.',
    'It belongs to another version of the application. Your first vote begins another and keeps that one beside it, under another name.',
    'Es de otra versión de la aplicación. Su primer voto empieza otra y conserva esa al lado, con otro nombre.',
  ],
  'ica.revisao.recusada.assinatura': [
    'Ela é de outra decomposição, em que os números eram de outros componentes. O seu primeiro voto começa outra e guarda essa ao lado, com outro nome.',
    'It belongs to another decomposition, whose numbers meant other components. Your first vote begins another and keeps that one beside it, under another name.',
    'Es de otra descomposición, en la que los números eran de otros componentes. Su primer voto empieza otra y conserva esa al lado, con otro nombre.',
  ],

  'ica.erro.titulo': [
    'A tabela de componentes não pôde ser lida',
    'The table of components could not be read',
    'No se pudo leer la tabla de componentes',
  ],
  'ica.erro.revisao': [
    'A revisão gravada não pôde ser lida. Para não perdê-la, nada se decide antes',
    'The saved review could not be read. So as not to lose it, nothing is decided before that',
    'No se pudo leer la revisión guardada. Para no perderla, nada se decide antes',
  ],
  'ica.erro.tabela_vazia': [
    'A tabela não tem nenhum componente. Execute a análise de novo.',
    'The table has no components. Run the analysis again.',
    'La tabla no tiene ningún componente. Ejecute el análisis de nuevo.',
  ],
  'ica.erro.colunas_faltando': [
    'Faltam colunas na tabela: {colunas}.',
    'The table lacks columns: {colunas}.',
    'Faltan columnas en la tabla: {colunas}.',
  ],
  'ica.aviso.titulo': ['Confira a tabela', 'Check the table', 'Revise la tabla'],
  'ica.aviso.sem_classes': [
    'Ela não traz o escore de cada classe, e por isso não se sabe onde houve dúvida.',
    'It lacks the score of each class, so there is no telling where there was doubt.',
    'No trae el escore de cada clase, y por eso no se sabe dónde hubo duda.',
  ],
  'ica.aviso.linha_sem_componente': [
    'Linhas sem um número de componente foram ignoradas.',
    'Rows without a component number were ignored.',
    'Se ignoraron las filas sin un número de componente.',
  ],
  'ica.aviso.componente_repetido': [
    'Há componentes com o mesmo número: um voto vale para todas as suas linhas.',
    'Some components share a number: a vote holds for all their rows.',
    'Hay componentes con el mismo número: un voto vale para todas sus filas.',
  ],

  'ica.ordem.por_margem': ['Dúvidas primeiro', 'Doubts first', 'Dudas primero'],
  'ica.ordem.ajuda': [
    'A menor margem no alto. Leva ao próximo componente sem voto.',
    'The smallest margin on top. Leads to the next component without a vote.',
    'El menor margen arriba. Lleva al próximo componente sin voto.',
  ],
  'ica.acao.exportar': ['Exportar TSV', 'Export TSV', 'Exportar TSV'],
  'ica.acao.segunda_passada': ['Limpar o sinal', 'Clean the signal', 'Limpiar la señal'],
  'ica.acao.segunda_passada.ajuda': [
    'Executa a análise de novo com estas decisões e grava o sinal limpo. O registro original não muda.',
    'Runs the analysis again with these decisions and writes the cleaned signal. The original recording stays as it is.',
    'Ejecuta el análisis de nuevo con estas decisiones y graba la señal limpia. El registro original no cambia.',
  ],
  'ica.acao.remover': ['Tirar', 'Take out', 'Quitar'],
  'ica.acao.remover.ajuda': [
    'Tirar apaga tudo o que o componente carrega, também o que houver de cérebro nele.',
    'Taking a component out erases all that it carries, any brain signal in it too.',
    'Quitar borra todo lo que lleva el componente, también lo que haya de cerebro en él.',
  ],
  'ica.acao.manter': ['Manter', 'Keep', 'Mantener'],
  'ica.acao.abrir_detalhe': ['Ver escores e figura', 'Show scores and figure', 'Ver escores y figura'],
  'ica.acao.fechar_detalhe': [
    'Fechar escores e figura',
    'Close scores and figure',
    'Cerrar escores y figura',
  ],

  'ica.componente.numero': ['C{n}', 'C{n}', 'C{n}'],
  'ica.rotulo.ausente': ['Sem rótulo', 'No label', 'Sin etiqueta'],
  'ica.classe.cerebro': ['Cérebro', 'Brain', 'Cerebro'],
  'ica.classe.musculo': ['Músculo', 'Muscle', 'Músculo'],
  'ica.classe.olho': ['Olho', 'Eye', 'Ojo'],
  'ica.classe.coracao': ['Coração', 'Heart', 'Corazón'],
  'ica.classe.linha': ['Rede elétrica', 'Mains', 'Red eléctrica'],
  'ica.classe.canal': ['Canal ruim', 'Bad channel', 'Canal malo'],
  'ica.classe.outro': ['Outro', 'Other', 'Otro'],
  'ica.escore.valor': ['{escore}', '{escore}', '{escore}'],
  'ica.escore.ajuda': [
    'Escore da classe, de 0 a 1. Só é uma probabilidade se a análise o disser.',
    'Score of the class, from 0 to 1. It is a probability only if the analysis says so.',
    'Escore de la clase, de 0 a 1. Solo es una probabilidad si el análisis lo dice.',
  ],
  'ica.margem.valor': ['margem {margem}', 'margin {margem}', 'margen {margem}'],
  'ica.margem.ajuda': [
    'Distância até a segunda classe: quanto menor, mais dúvida.',
    'Distance to the second class: the smaller, the more doubt.',
    'Distancia hasta la segunda clase: cuanto menor, más duda.',
  ],
  'ica.conferencia.soma': [
    'Os escores somam {soma}, e não 1.',
    'The scores sum to {soma}, not to 1.',
    'Los escores suman {soma}, y no 1.',
  ],
  'ica.conferencia.rotulo': [
    'O maior escore é de outra classe: {classe}.',
    'The highest score is of another class: {classe}.',
    'El mayor escore es de otra clase: {classe}.',
  ],
  'ica.decisao.removido': ['Sai', 'Goes', 'Sale'],
  'ica.decisao.mantido': ['Fica', 'Stays', 'Se queda'],
  'ica.origem.pesquisador-recusou': ['seu voto', 'your vote', 'su voto'],
  'ica.origem.pesquisador-manteve': ['seu voto', 'your vote', 'su voto'],
  'ica.origem.cartao-sugestao': ['pela análise', 'by the analysis', 'por el análisis'],
  'ica.origem.cartao-padrao': ['sem voto', 'no vote', 'sin voto'],

  'ica.figura.alt': [
    'Mapas e espectros dos componentes {de} a {ate}',
    'Maps and spectra of components {de} to {ate}',
    'Mapas y espectros de los componentes {de} a {ate}',
  ],
  'ica.figura.legenda': ['Componentes {de} a {ate}', 'Components {de} to {ate}', 'Componentes {de} a {ate}'],
  'ica.figura.ausente': [
    'Não há figura deste componente.',
    'There is no figure of this component.',
    'No hay figura de este componente.',
  ],

  'ica.listas.titulo': ['Para limpar o sinal', 'For cleaning the signal', 'Para limpiar la señal'],
  'ica.listas.texto': [
    '“Limpar o sinal” leva estas listas nos parâmetros.',
    '“Clean the signal” takes these lists along as parameters.',
    '“Limpiar la señal” lleva estas listas en los parámetros.',
  ],
  'ica.listas.recusados': ['Saem: {lista}', 'To take out: {lista}', 'Salen: {lista}'],
  'ica.listas.mantidos': [
    'Ficam por decisão sua: {lista}',
    'To keep, by your decision: {lista}',
    'Se quedan por decisión suya: {lista}',
  ],
  'ica.listas.nenhum': ['nenhum', 'none', 'ninguno'],
  'ica.tabela.titulo': ['Decisões', 'Decisions', 'Decisiones'],
  'ica.coluna.componente': ['Nº', 'No.', 'N.º'],
  'ica.coluna.rotulo': ['Rótulo', 'Label', 'Etiqueta'],
  'ica.coluna.escore': ['Escore', 'Score', 'Escore'],
  'ica.coluna.margem': ['Margem', 'Margin', 'Margen'],
  'ica.coluna.decisao': ['Decisão', 'Decision', 'Decisión'],
  'ica.coluna.autoria': ['Origem', 'Origin', 'Origen'],
  'ica.lote.titulo': ['Em lote:', 'In batches:', 'Por lotes:'],
  'ica.lote.texto': [
    'cada gravação tem os seus componentes, e os números de uma não servem para outra.',
    'each recording has components of its own, and the numbers of one mean nothing for another.',
    'cada grabación tiene sus componentes, y los números de una no sirven para otra.',
  ],
})
