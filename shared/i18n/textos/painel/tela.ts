/*
 * Supplies the wording of the dashboard screen in Portuguese, English and Spanish, from the
 * greeting and the OpenNeuro search to the shortcuts and toast messages. The module holds data
 * only: one flat object of dotted keys is handed to textos when the module loads, and the result
 * is the default export. Each key carries three strings in the fixed order Portuguese, English,
 * Spanish, so position alone tells the language. Parts that vary stand as names in braces, such as
 * {nome} or {n}, and the code that shows a text has to supply values under those same names.
 */
import { textos } from '../../familia'

/**
 * Keep the braced names identical in the three strings of an entry, since a translated name would
 * no longer match its value. Keys ending in .um and .outros are singular and plural of one
 * message: 1 goes with “1 participant”, 3 with “3 participants”. In autores_mais, {total} counts
 * only the authors left out: six authors with two named need 4, giving “and 4 more”. The {erro} in
 * erro_texto is followed directly by a new sentence, so it must bring its own full stop. The
 * fragment dica_depois starts in lower case because it ends a phrase begun by whatever is placed
 * before it.
 */
export default textos({
  'painel.cabecalho.titulo': ['Olá, {nome}', 'Hello, {nome}', 'Hola, {nome}'],
  'painel.cabecalho.pesquisador': ['pesquisador(a)', 'researcher', 'investigador(a)'],
  'painel.cabecalho.subtitulo': [
    'O que há nas bases públicas e no seu ambiente, e por onde continuar.',
    'What the public datasets and your environment hold, and where to go on.',
    'Qué hay en las bases públicas y en su entorno, y por dónde seguir.',
  ],
  'painel.cabecalho.atualizar': [
    'Consultar o OpenNeuro de novo',
    'Ask OpenNeuro again',
    'Consultar OpenNeuro de nuevo',
  ],

  'painel.busca.rotulo': ['Buscar no OpenNeuro', 'Search OpenNeuro', 'Buscar en OpenNeuro'],
  'painel.busca.placeholder': [
    'Assunto, tarefa ou doença',
    'Topic, task or disease',
    'Tema, tarea o enfermedad',
  ],
  'painel.busca.modalidade': ['Modalidade', 'Modality', 'Modalidad'],
  'painel.busca.modalidade_aria': ['Modalidade', 'Modality', 'Modalidad'],
  'painel.busca.enviar_titulo': [
    'Mostrar os conjuntos de dados encontrados',
    'Show the datasets found',
    'Mostrar los conjuntos de datos encontrados',
  ],
  'painel.busca.dica_antes': [
    'Termos em inglês encontram mais.',
    'English terms find more.',
    'Los términos en inglés encuentran más.',
  ],
  'painel.busca.dica_depois': ['busca.', 'searches.', 'busca.'],
  'painel.modalidade.todas': ['Todas', 'All', 'Todas'],
  'painel.modalidade.mri': ['Ressonância (MRI)', 'Magnetic resonance (MRI)', 'Resonancia (MRI)'],
  'painel.modalidade.eeg': ['EEG', 'EEG', 'EEG'],
  'painel.modalidade.ieeg': ['EEG intracraniano', 'Intracranial EEG', 'EEG intracraneal'],
  'painel.modalidade.meg': ['MEG', 'MEG', 'MEG'],
  'painel.modalidade.pet': ['PET', 'PET', 'PET'],
  'painel.modalidade.nirs': ['NIRS', 'NIRS', 'NIRS'],

  'painel.stats.datasets': ['conjuntos públicos', 'public datasets', 'conjuntos públicos'],
  'painel.stats.datasets_padrao': ['—', '—', '—'],
  'painel.stats.sujeitos': ['participantes', 'participants', 'participantes'],
  'painel.stats.sujeitos_padrao': ['—', '—', '—'],
  'painel.stats.scripts': ['análises prontas', 'analyses to use', 'análisis listos'],
  'painel.stats.execucoes': [
    'execuções recentes concluídas',
    'recent runs completed',
    'ejecuciones recientes completadas',
  ],
  'painel.stats.arquivos': ['arquivos abertos', 'open files', 'archivos abiertos'],

  'painel.destaques.titulo': [
    'Mais ativos no OpenNeuro',
    'Most active on OpenNeuro',
    'Más activos en OpenNeuro',
  ],
  'painel.destaques.ver_tudo': ['Explorar', 'Explore', 'Explorar'],
  'painel.destaques.ver_tudo_titulo': [
    'Explorar todos os conjuntos de dados públicos',
    'Explore all public datasets',
    'Explorar todos los conjuntos de datos públicos',
  ],
  'painel.destaques.erro_titulo': [
    'O OpenNeuro não respondeu',
    'OpenNeuro did not answer',
    'OpenNeuro no respondió',
  ],
  'painel.destaques.erro_texto': [
    '{erro} Os arquivos deste computador continuam à mão.',
    '{erro} The files on this computer are still at hand.',
    '{erro} Los archivos de este equipo siguen a mano.',
  ],
  'painel.destaques.erro_acao_titulo': [
    'Consultar o OpenNeuro de novo',
    'Ask OpenNeuro again',
    'Consultar OpenNeuro de nuevo',
  ],
  'painel.destaques.vazio': [
    'O OpenNeuro não indicou nenhum conjunto de dados agora. Busque por um assunto acima.',
    'OpenNeuro named no dataset just now. Search for a topic above.',
    'OpenNeuro no indicó ningún conjunto de datos ahora. Busque un tema arriba.',
  ],
  'painel.card.abrir': ['Abrir {id}: {nome}', 'Open {id}: {nome}', 'Abrir {id}: {nome}'],
  'painel.card.sujeitos.um': ['{n} participante', '{n} participant', '{n} participante'],
  'painel.card.sujeitos.outros': ['{n} participantes', '{n} participants', '{n} participantes'],
  'painel.dataset.sem_autoria': ['Autoria não informada', 'Authors not stated', 'Autoría no indicada'],
  'painel.dataset.autores_mais': [
    '{autores} e mais {total}',
    '{autores} and {total} more',
    '{autores} y {total} más',
  ],

  'painel.atalhos.titulo': ['Atalhos', 'Shortcuts', 'Atajos'],
  'painel.atalhos.abrir_imagem': ['Abrir arquivos', 'Open files', 'Abrir archivos'],
  'painel.atalhos.abrir_imagem_titulo': [
    'Escolher imagens ou registros deste computador e vê-los',
    'Choose images or recordings on this computer and look at them',
    'Elegir imágenes o registros de este equipo y verlos',
  ],
  'painel.atalhos.importar': ['Importar projeto', 'Import project', 'Importar proyecto'],
  'painel.atalhos.importar_titulo': [
    'Registrar uma pasta deste computador como projeto; nada é copiado',
    'Register a folder on this computer as a project; nothing is copied',
    'Registrar una carpeta de este equipo como proyecto; no se copia nada',
  ],
  'painel.atalhos.explorar': ['Bases públicas', 'Public datasets', 'Bases públicas'],
  'painel.atalhos.explorar_titulo': [
    'Buscar conjuntos de dados para baixar',
    'Search datasets to download',
    'Buscar conjuntos de datos para descargar',
  ],
  'painel.atalhos.biblioteca': ['Análises', 'Analyses', 'Análisis'],
  'painel.atalhos.biblioteca_titulo': [
    'Escolher uma análise na Biblioteca',
    'Choose an analysis in the Library',
    'Elegir un análisis en la Biblioteca',
  ],
  'painel.atalhos.formatos': [
    'NIfTI, DICOM, EDF, BDF, BrainVision, SNIRF, GIFTI, TRK e outros',
    'NIfTI, DICOM, EDF, BDF, BrainVision, SNIRF, GIFTI, TRK and others',
    'NIfTI, DICOM, EDF, BDF, BrainVision, SNIRF, GIFTI, TRK y otros',
  ],

  'painel.toast.arquivo_falhou': [
    '{arquivo} não foi aberto',
    '{arquivo} was not opened',
    '{arquivo} no se abrió',
  ],
  'painel.toast.arquivos_abertos.um': ['{n} arquivo aberto', '{n} file opened', '{n} archivo abierto'],
  'painel.toast.arquivos_abertos.outros': [
    '{n} arquivos abertos',
    '{n} files opened',
    '{n} archivos abiertos',
  ],
  'painel.toast.enviado_visualizador': ['No Visualizador.', 'In the Viewer.', 'En el Visor.'],
  'painel.toast.abrir_arquivos_falhou': [
    'Não foi possível abrir os arquivos',
    'The files could not be opened',
    'No se pudieron abrir los archivos',
  ],
  'painel.toast.importar_falhou': [
    'O projeto não foi importado',
    'The project was not imported',
    'El proyecto no se importó',
  ],
  'painel.toast.importar_erro': [
    'Não foi possível importar o projeto',
    'The project could not be imported',
    'No se pudo importar el proyecto',
  ],
  'painel.toast.projeto_importado': ['Projeto importado', 'Project imported', 'Proyecto importado'],
  'painel.toast.pasta_falhou': [
    'Não foi possível abrir a pasta',
    'The folder could not be opened',
    'No se pudo abrir la carpeta',
  ],
  'painel.toast.navegador_falhou': [
    'Não foi possível abrir o navegador',
    'The browser could not be opened',
    'No se pudo abrir el navegador',
  ],
})
