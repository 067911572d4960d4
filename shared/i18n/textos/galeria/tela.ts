import { textos } from '../../familia'

/** The gallery of AI models. */
export default textos({
  'galeria.titulo': ['Modelos de IA', 'AI models', 'Modelos de IA'],
  'galeria.subtitulo': [
    'Treinados por outros grupos, rodam neste computador',
    'Trained by other groups, they run on this computer',
    'Entrenados por otros grupos, funcionan en este equipo',
  ],
  'galeria.explicacao': [
    'O desempenho foi medido nos exames de quem publicou. Antes de confiar em um modelo, valide-o com os seus.',
    'The performance was measured on the scans of those who published it. Before you trust a model, validate it on yours.',
    'El rendimiento se midió en los exámenes de quienes lo publicaron. Antes de confiar en un modelo, valídelo con los suyos.',
  ],
  'galeria.carregando': ['Lendo o catálogo…', 'Reading the catalogue…', 'Leyendo el catálogo…'],
  'galeria.erro.titulo': [
    'Não consegui ler os modelos',
    'The models could not be read',
    'No se pudieron leer los modelos',
  ],
  'galeria.contagem.modelos.um': ['{n} modelo', '{n} model', '{n} modelo'],
  'galeria.contagem.modelos.outros': ['{n} modelos', '{n} models', '{n} modelos'],
  'galeria.contagem.prontos': ['prontos: {quantidade}', 'ready: {quantidade}', 'listos: {quantidade}'],
  'galeria.contagem.arquivo': ['{arquivo} aberto', '{arquivo} open', '{arquivo} abierto'],
  'galeria.grupo.contagem.um': ['{n} modelo', '{n} model', '{n} modelo'],
  'galeria.grupo.contagem.outros': ['{n} modelos', '{n} models', '{n} modelos'],

  'galeria.busca.placeholder': [
    'Nome, tarefa ou doença',
    'Name, task or disease',
    'Nombre, tarea o enfermedad',
  ],
  'galeria.filtro.modalidade_dica': [
    'Só os modelos que leem {tipo}',
    'Only the models that read {tipo}',
    'Solo los modelos que leen {tipo}',
  ],
  'galeria.filtro.sequencia': ['Pede {sequencia}', 'Asks for {sequencia}', 'Pide {sequencia}'],
  'galeria.filtro.sequencia_dica': [
    'Só os modelos que pedem esta sequência',
    'Only the models that ask for this sequence',
    'Solo los modelos que piden esta secuencia',
  ],
  'galeria.filtro.serve': ['Servem para {arquivo}', 'Fit {arquivo}', 'Sirven para {arquivo}'],
  'galeria.filtro.serve_sem_arquivo': [
    'Servem para o arquivo aberto',
    'Fit the open file',
    'Sirven para el archivo abierto',
  ],
  'galeria.filtro.instalados': ['Neste computador', 'On this computer', 'En este equipo'],
  'galeria.filtro.limpar': ['Limpar filtros', 'Clear filters', 'Limpiar filtros'],
  'galeria.filtro.limpar_dica': [
    'Mostra de novo todos os modelos',
    'Shows all models again',
    'Muestra de nuevo todos los modelos',
  ],
  'galeria.vazio.catalogo.titulo': ['Nenhum modelo', 'No models', 'Ningún modelo'],
  'galeria.vazio.catalogo.texto': [
    'O catálogo veio vazio. Ele vem com o aplicativo e não precisa de internet.',
    'The catalogue came empty. It comes with the application and needs no internet.',
    'El catálogo llegó vacío. Viene con la aplicación y no necesita internet.',
  ],
  'galeria.vazio.filtros.titulo': [
    'Nenhum modelo passa pelos filtros',
    'No model passes the filters',
    'Ningún modelo pasa los filtros',
  ],
  'galeria.vazio.filtros.texto': [
    'Tire um filtro ou procure por outra palavra.',
    'Remove a filter or search for another word.',
    'Quite un filtro o busque otra palabra.',
  ],

  'galeria.acao.recarregar_dica': [
    'Lê de novo o catálogo e o que há neste computador',
    'Reads the catalogue again, and what is on this computer',
    'Lee de nuevo el catálogo y lo que hay en este equipo',
  ],
  'galeria.acao.usar': ['Usar', 'Use', 'Usar'],
  'galeria.acao.usar_dica': [
    'Abre a análise no Laboratório com {arquivo}',
    'Opens the analysis in the Lab with {arquivo}',
    'Abre el análisis en el Laboratorio con {arquivo}',
  ],
  'galeria.acao.abrir_cartao': ['Abrir análise', 'Open analysis', 'Abrir análisis'],
  'galeria.acao.abrir_cartao_dica': [
    'Abre “{cartao}” no Laboratório',
    'Opens “{cartao}” in the Lab',
    'Abre “{cartao}” en el Laboratorio',
  ],
  'galeria.acao.abrir_cartao.varios.um': [
    '{n} análise usa este modelo',
    '{n} analysis uses this model',
    '{n} análisis usa este modelo',
  ],
  'galeria.acao.abrir_cartao.varios.outros': [
    '{n} análises usam este modelo: escolha uma',
    '{n} analyses use this model: choose one',
    '{n} análisis usan este modelo: elija uno',
  ],
  'galeria.acao.sem_cartao': [
    'Nenhuma análise da biblioteca usa este modelo ainda',
    'No analysis of the library uses this model yet',
    'Ningún análisis de la biblioteca usa este modelo todavía',
  ],
  'galeria.cartoes.titulo': ['Análises com {modelo}', 'Analyses with {modelo}', 'Análisis con {modelo}'],
  'galeria.cartoes.texto': [
    'Qual delas abrir no Laboratório?',
    'Which one should open in the Lab?',
    '¿Cuál abrir en el Laboratorio?',
  ],
  'galeria.toast.link_erro': ['O endereço não abriu', 'The address did not open', 'La dirección no se abrió'],

  'galeria.familia.tumor': ['Tumor', 'Tumour', 'Tumor'],
  'galeria.familia.tumor.dica': [
    'Contorno e partes de tumores do encéfalo.',
    'Outline and parts of brain tumours.',
    'Contorno y partes de tumores del encéfalo.',
  ],
  'galeria.familia.lesao': ['Lesão', 'Lesion', 'Lesión'],
  'galeria.familia.lesao.dica': [
    'AVC, substância branca e esclerose múltipla.',
    'Stroke, white matter and multiple sclerosis.',
    'Ictus, sustancia blanca y esclerosis múltiple.',
  ],
  'galeria.familia.anatomia': ['Anatomia', 'Anatomy', 'Anatomía'],
  'galeria.familia.anatomia.dica': [
    'Regiões e estruturas do encéfalo.',
    'Regions and structures of the brain.',
    'Regiones y estructuras del encéfalo.',
  ],
  'galeria.familia.biomarcador': ['Biomarcador', 'Biomarker', 'Biomarcador'],
  'galeria.familia.biomarcador.dica': [
    'Um número por exame, para comparar grupos.',
    'One number per scan, to compare groups.',
    'Un número por examen, para comparar grupos.',
  ],
  'galeria.familia.triagem': ['Triagem', 'Sorting', 'Clasificación'],
  'galeria.familia.triagem.dica': [
    'Separam os exames que pedem atenção.',
    'They set apart the scans that need attention.',
    'Separan los exámenes que piden atención.',
  ],
  'galeria.familia.sinal': ['Sinal', 'Signal', 'Señal'],
  'galeria.familia.sinal.dica': [
    'Sono, crises e características do EEG.',
    'Sleep, seizures and features of the EEG.',
    'Sueño, crisis y características del EEG.',
  ],
  'galeria.familia.preparo': ['Preparo', 'Preparation', 'Preparación'],
  'galeria.familia.preparo.dica': [
    'Deixam o exame pronto para outras análises.',
    'They make a scan ready for other analyses.',
    'Dejan el examen listo para otros análisis.',
  ],
  'galeria.familia.interativo': ['Interativo', 'Interactive', 'Interactivo'],
  'galeria.familia.interativo.dica': [
    'Trabalham a partir dos seus cliques na imagem.',
    'They work from your clicks in the image.',
    'Trabajan a partir de sus clics en la imagen.',
  ],
  'galeria.familia.outros': ['Outros', 'Others', 'Otros'],
  'galeria.familia.outros.dica': [
    'O que não cabe nas outras famílias.',
    'What fits none of the other families.',
    'Lo que no cabe en las otras familias.',
  ],
})
