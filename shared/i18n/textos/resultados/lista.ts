import { textos } from '../../familia'

/** The list of runs and its filters. */
export default textos({
  'resultados.titulo': ['Resultados', 'Results', 'Resultados'],
  'resultados.subtitulo': [
    'O que cada análise produziu, com os arquivos e os parâmetros usados.',
    'What each analysis produced, with the files and parameters it used.',
    'Lo que produjo cada análisis, con los archivos y los parámetros usados.',
  ],
  'resultados.barra.subtitulo': ['Nenhuma execução', 'No runs', 'Ninguna ejecución'],
  'resultados.contagem.um': ['{n} execução', '{n} run', '{n} ejecución'],
  'resultados.contagem.outros': ['{n} execuções', '{n} runs', '{n} ejecuciones'],
  'resultados.andamento.um': ['{n} em andamento', '{n} in progress', '{n} en curso'],
  'resultados.andamento.outros': ['{n} em andamento', '{n} in progress', '{n} en curso'],
  'resultados.guardadas': [
    '{tamanho} em uso. Ficam guardadas as {limite} execuções mais recentes, até {teto}. As mais antigas são apagadas, exceto as que têm trabalho seu ou arquivos que outras usam.',
    '{tamanho} in use. The latest {limite} runs are kept, up to {teto}. The oldest are deleted, except those with work of yours or files that others use.',
    '{tamanho} en uso. Se conservan las {limite} ejecuciones más recientes, hasta {teto}. Las más antiguas se eliminan, excepto las que tienen trabajo suyo o archivos que otras usan.',
  ],
  'resultados.carregando': ['Carregando as execuções…', 'Loading the runs…', 'Cargando las ejecuciones…'],

  'resultados.acao.laboratorio': ['Laboratório', 'Lab', 'Laboratorio'],
  'resultados.acao.laboratorio_dica': [
    'Abrir o Laboratório e executar outra análise',
    'Open the Lab and run another analysis',
    'Abrir el Laboratorio y ejecutar otro análisis',
  ],
  'resultados.acao.atualizar_dica': [
    'Ler de novo a lista de execuções',
    'Read the list of runs again',
    'Leer de nuevo la lista de ejecuciones',
  ],

  'resultados.busca.placeholder': [
    'Rótulo, análise ou arquivo',
    'Label, analysis or file',
    'Etiqueta, análisis o archivo',
  ],
  'resultados.filtro.estado_aria': ['Estado da execução', 'State of the run', 'Estado de la ejecución'],
  'resultados.filtro.estado_dica': [
    'Mostrar só as execuções neste estado',
    'Show only the runs in this state',
    'Mostrar solo las ejecuciones en este estado',
  ],
  'resultados.filtro.estado.todos': ['Todos os estados', 'All states', 'Todos los estados'],
  'resultados.filtro.estado.running': ['Executando', 'Running', 'Ejecutando'],
  'resultados.filtro.estado.succeeded': ['Concluídas', 'Completed', 'Completadas'],
  'resultados.filtro.estado.failed': ['Com falha', 'Failed', 'Con fallo'],
  'resultados.filtro.estado.canceled': ['Canceladas', 'Cancelled', 'Canceladas'],
  'resultados.filtro.estado.pending': ['Na fila', 'Queued', 'En cola'],
  'resultados.filtro.script_aria': ['Análise', 'Analysis', 'Análisis'],
  'resultados.filtro.script_dica': [
    'Mostrar só as execuções desta análise',
    'Show only the runs of this analysis',
    'Mostrar solo las ejecuciones de este análisis',
  ],
  'resultados.filtro.todos_scripts': ['Todas as análises', 'All analyses', 'Todos los análisis'],
  'resultados.filtro.limpar': ['Limpar filtros', 'Clear filters', 'Quitar filtros'],
  'resultados.exibidas.um': ['{n} de {total} execuções', '{n} of {total} runs', '{n} de {total} ejecuciones'],
  'resultados.exibidas.outros': [
    '{n} de {total} execuções',
    '{n} of {total} runs',
    '{n} de {total} ejecuciones',
  ],

  'resultados.codigo_editado': ['Código editado', 'Edited code', 'Código editado'],
  'resultados.codigo_editado.dica': [
    'Rodou com um código que não era o do cartão',
    'It ran with code that was not that of the card',
    'Se ejecutó con un código que no era el de la tarjeta',
  ],
  'resultados.item.dica': ['{rotulo} ({estado})', '{rotulo} ({estado})', '{rotulo} ({estado})'],
  'resultados.item.duracao_dica': ['Quanto tempo levou', 'How long it took', 'Cuánto tardó'],
  'resultados.item.artefatos_dica': [
    'Gráficos, tabelas, medidas e arquivos que a execução produziu',
    'Plots, tables, measures and files that the run produced',
    'Gráficos, tablas, medidas y archivos que produjo la ejecución',
  ],
  'resultados.artefatos.um': ['{n} resultado', '{n} output', '{n} resultado'],
  'resultados.artefatos.outros': ['{n} resultados', '{n} outputs', '{n} resultados'],

  'resultados.progresso.fila': [
    'Aguardando vaga para executar',
    'Waiting for its turn to run',
    'Esperando turno para ejecutarse',
  ],
  'resultados.progresso.executando': ['Em execução', 'Running', 'En ejecución'],

  'resultados.vazio.titulo': ['Nenhuma execução ainda', 'No runs yet', 'Todavía no hay ejecuciones'],
  'resultados.vazio.texto': [
    'Execute uma análise no Laboratório. O que ela produzir fica guardado aqui.',
    'Run an analysis in the Lab. What it produces is kept here.',
    'Ejecute un análisis en el Laboratorio. Lo que produzca queda guardado aquí.',
  ],
  'resultados.vazio.acao': ['Abrir o Laboratório', 'Open the Lab', 'Abrir el Laboratorio'],
  'resultados.vazio.biblioteca': [
    'Ver as análises da Biblioteca',
    'See the analyses in the Library',
    'Ver los análisis de la Biblioteca',
  ],
  'resultados.vazio.filtros.titulo': [
    'Nenhuma execução corresponde aos filtros',
    'No run matches the filters',
    'Ninguna ejecución coincide con los filtros',
  ],
  'resultados.vazio.filtros.texto': [
    'Tente outras palavras, outro estado ou outra análise.',
    'Try other words, another state or another analysis.',
    'Pruebe otras palabras, otro estado u otro análisis.',
  ],
  'resultados.selecione.titulo': ['Escolha uma execução', 'Choose a run', 'Elija una ejecución'],
  'resultados.selecione.texto': [
    'O que ela produziu aparece aqui.',
    'What it produced appears here.',
    'Lo que produjo aparece aquí.',
  ],
})
