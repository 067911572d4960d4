import { textos } from '../familia'

/** The search of public datasets. */
export default textos({
  'explorar.busca.placeholder': [
    'Assunto, tarefa ou doença',
    'Topic, task or disease',
    'Tema, tarea o enfermedad',
  ],
  'explorar.acao.buscar_titulo': [
    'Buscar no OpenNeuro; sem palavras, mostra o acervo inteiro',
    'Search OpenNeuro; without words, it shows the whole repository',
    'Buscar en OpenNeuro; sin palabras, muestra todo el repositorio',
  ],
  'explorar.acao.limpar': ['Limpar', 'Clear', 'Limpiar'],
  'explorar.acao.limpar_titulo': [
    'Apagar a busca e voltar ao início',
    'Clear the search and go back to the start',
    'Borrar la búsqueda y volver al inicio',
  ],
  'explorar.filtro.modalidade_titulo': [
    'Mostrar só os conjuntos que têm esta modalidade',
    'Show only datasets that have this modality',
    'Mostrar solo los conjuntos que tienen esta modalidad',
  ],
  'explorar.filtro.modalidade_aria': ['Modalidade', 'Modality', 'Modalidad'],
  'explorar.filtro.ordenar_titulo': [
    'Ordem dos resultados',
    'Order of the results',
    'Orden de los resultados',
  ],
  'explorar.filtro.ordenar_aria': ['Ordem', 'Order', 'Orden'],

  'explorar.modalidade.todas': ['Todas as modalidades', 'All modalities', 'Todas las modalidades'],
  'explorar.modalidade.mri': ['Ressonância (MRI)', 'Magnetic resonance (MRI)', 'Resonancia (MRI)'],
  'explorar.modalidade.eeg': ['EEG', 'EEG', 'EEG'],
  'explorar.modalidade.ieeg': [
    'EEG intracraniano (iEEG)',
    'Intracranial EEG (iEEG)',
    'EEG intracraneal (iEEG)',
  ],
  'explorar.modalidade.meg': [
    'Magnetoencefalografia (MEG)',
    'Magnetoencephalography (MEG)',
    'Magnetoencefalografía (MEG)',
  ],
  'explorar.modalidade.pet': [
    'Emissão de pósitrons (PET)',
    'Positron emission (PET)',
    'Emisión de positrones (PET)',
  ],
  'explorar.modalidade.nirs': [
    'Infravermelho próximo (NIRS)',
    'Near infrared (NIRS)',
    'Infrarrojo cercano (NIRS)',
  ],

  'explorar.ordenar.newest': ['Mais recentes', 'Newest first', 'Más recientes'],
  'explorar.ordenar.oldest': ['Mais antigos', 'Oldest first', 'Más antiguos'],
  'explorar.ordenar.activity': ['Mais ativos', 'Most active', 'Más activos'],
  'explorar.ordenar.relevance': ['Mais relevantes', 'Most relevant', 'Más relevantes'],

  'explorar.visao.grade': ['Cartões', 'Cards', 'Tarjetas'],
  'explorar.visao.grade_titulo': ['Ver em cartões', 'Show as cards', 'Ver en tarjetas'],
  'explorar.visao.lista': ['Tabela', 'Table', 'Tabla'],
  'explorar.visao.lista_titulo': ['Ver em tabela', 'Show as a table', 'Ver en tabla'],

  'explorar.cabecalho.titulo': ['Conjuntos públicos', 'Public datasets', 'Conjuntos públicos'],
  'explorar.subtitulo.inicial': [
    'Dados que outros grupos publicaram no OpenNeuro, livres para baixar e analisar.',
    'Data that other groups have published on OpenNeuro, free to download and analyse.',
    'Datos que otros grupos publicaron en OpenNeuro, libres para descargar y analizar.',
  ],
  'explorar.subtitulo.carregando': [
    'Buscando no OpenNeuro…',
    'Searching OpenNeuro…',
    'Buscando en OpenNeuro…',
  ],
  'explorar.subtitulo.erro': [
    'A busca não terminou.',
    'The search did not finish.',
    'La búsqueda no terminó.',
  ],
  'explorar.subtitulo.resultados.um': [
    'Mostrando {n} conjunto',
    'Showing {n} dataset',
    'Mostrando {n} conjunto',
  ],
  'explorar.subtitulo.resultados.outros': [
    'Mostrando {n} conjuntos',
    'Showing {n} datasets',
    'Mostrando {n} conjuntos',
  ],
  'explorar.subtitulo.para_termo': ['para “{termo}”', 'for “{termo}”', 'para “{termo}”'],
  'explorar.subtitulo.modalidade': ['· {modalidade}', '· {modalidade}', '· {modalidade}'],
  'explorar.subtitulo.acervo_completo': [
    'do acervo inteiro',
    'from the whole repository',
    'de todo el repositorio',
  ],

  'explorar.inicio.titulo': [
    'O que você quer estudar?',
    'What do you want to study?',
    '¿Qué quiere estudiar?',
  ],
  'explorar.inicio.texto': [
    'Escreva um assunto, uma tarefa ou uma doença, ou comece por um destes termos.',
    'Type a topic, a task or a disease, or start with one of these terms.',
    'Escriba un tema, una tarea o una enfermedad, o empiece por uno de estos términos.',
  ],
  'explorar.inicio.navegar': [
    'Ver o acervo inteiro',
    'Browse the whole repository',
    'Ver todo el repositorio',
  ],
  'explorar.inicio.navegar_titulo': [
    'Mostrar todos os conjuntos públicos, sem busca',
    'Show all public datasets, without a search',
    'Mostrar todos los conjuntos públicos, sin búsqueda',
  ],
  'explorar.inicio.aviso_titulo': ['Busque em inglês', 'Search in English', 'Busque en inglés'],
  'explorar.inicio.aviso_antes': [
    'Quase todos os títulos e descrições do OpenNeuro estão em inglês',
    'Almost all titles and descriptions on OpenNeuro are in English',
    'Casi todos los títulos y descripciones de OpenNeuro están en inglés',
  ],
  'explorar.inicio.aviso_depois': [
    'e termos em outras línguas encontram pouco.',
    'and terms in other languages find little.',
    'y los términos en otros idiomas encuentran poco.',
  ],
  'explorar.termo.buscar_titulo': ['Buscar “{termo}”', 'Search for “{termo}”', 'Buscar “{termo}”'],

  'explorar.erro.titulo': ['A busca não deu certo', 'The search did not work', 'La búsqueda no funcionó'],
  'explorar.erro.dica': [
    'O que você já baixou continua disponível em “Meus dados”.',
    'What you have already downloaded is still there, under “My data”.',
    'Lo que ya descargó sigue disponible en “Mis datos”.',
  ],
  'explorar.erro.mais_resultados': [
    'Não foi possível carregar mais resultados',
    'More results could not be loaded',
    'No se pudieron cargar más resultados',
  ],
  'explorar.vazio.titulo': [
    'Nenhum conjunto encontrado',
    'No datasets found',
    'No se encontró ningún conjunto',
  ],
  'explorar.vazio.texto': [
    'Tente menos palavras, um termo em inglês ou outra modalidade.',
    'Try fewer words, an English term or another modality.',
    'Pruebe con menos palabras, un término en inglés u otra modalidad.',
  ],
  'explorar.vazio.limpar': ['Limpar a busca', 'Clear the search', 'Limpiar la búsqueda'],

  'explorar.lista.dica': [
    'Clique numa linha para ver o conjunto.',
    'Click a row to see the dataset.',
    'Haga clic en una fila para ver el conjunto.',
  ],
  'explorar.tabela.id': ['Conjunto', 'Dataset', 'Conjunto'],
  'explorar.tabela.titulo': ['Título', 'Title', 'Título'],
  'explorar.tabela.modalidades': ['Modalidades', 'Modalities', 'Modalidades'],
  'explorar.tabela.sujeitos': ['Participantes', 'Participants', 'Participantes'],
  'explorar.tabela.tamanho': ['Tamanho', 'Size', 'Tamaño'],
  'explorar.tabela.downloads': ['Downloads', 'Downloads', 'Descargas'],
  'explorar.tabela.publicado': ['Publicado', 'Published', 'Publicado'],

  'explorar.mais.carregar': ['Carregar mais', 'Load more', 'Cargar más'],
  'explorar.mais.limite': [
    'São mostrados no máximo {total} resultados. Para ver outros, use mais palavras ou uma modalidade.',
    'At most {total} results are shown. To see others, add words or choose a modality.',
    'Se muestran {total} resultados como máximo. Para ver otros, añada palabras o elija una modalidad.',
  ],
  'explorar.mais.fim': ['Não há mais resultados.', 'There are no more results.', 'No hay más resultados.'],

  'explorar.card.sujeitos.um': ['{n} participante', '{n} participant', '{n} participante'],
  'explorar.card.sujeitos.outros': ['{n} participantes', '{n} participants', '{n} participantes'],
  'explorar.card.sujeitos_titulo': [
    'Participantes com dados no conjunto',
    'Participants with data in the dataset',
    'Participantes con datos en el conjunto',
  ],
  'explorar.card.tarefas.um': ['{n} tarefa', '{n} task', '{n} tarea'],
  'explorar.card.tarefas.outros': ['{n} tarefas', '{n} tasks', '{n} tareas'],
  'explorar.card.tarefas_titulo': [
    'Tarefas feitas durante a aquisição; o repouso também conta',
    'Tasks done during acquisition; rest counts as one',
    'Tareas realizadas durante la adquisición; el reposo también cuenta',
  ],
  'explorar.card.tamanho_titulo': [
    'Tamanho da versão inteira',
    'Size of the whole version',
    'Tamaño de la versión completa',
  ],
  'explorar.card.downloads_titulo': [
    'Vezes que o conjunto foi baixado, segundo o OpenNeuro',
    'Times the dataset was downloaded, according to OpenNeuro',
    'Veces que se descargó el conjunto, según OpenNeuro',
  ],
  'explorar.card.analisar': ['Analisar', 'Analyse', 'Analizar'],
  'explorar.card.analisar_titulo': [
    'Ver arquivos e análises sugeridas para este conjunto',
    'See the files of this dataset and the analyses suggested for it',
    'Ver los archivos de este conjunto y los análisis sugeridos',
  ],
})
