import { textos } from '../../familia'

/** The page of one public dataset. */
export default textos({
  'dataset.vazio.titulo': ['Conjunto público', 'Public dataset', 'Conjunto público'],
  'dataset.vazio.subtitulo': [
    'Nenhum conjunto foi escolhido.',
    'No dataset has been chosen.',
    'No se ha elegido ningún conjunto.',
  ],
  'dataset.vazio.explorar': ['Explorar', 'Explore', 'Explorar'],
  'dataset.vazio.empty_titulo': [
    'Escolha um conjunto na busca',
    'Choose a dataset in the search',
    'Elija un conjunto en la búsqueda',
  ],
  'dataset.vazio.texto': [
    'Esta página mostra o que um conjunto contém, como citá-lo e como trazê-lo para o seu computador.',
    'This page shows what a dataset holds, how to cite it and how to bring it to your computer.',
    'Esta página muestra qué contiene un conjunto, cómo citarlo y cómo traerlo a su equipo.',
  ],
  'dataset.vazio.ir_busca': ['Ir para a busca', 'Go to the search', 'Ir a la búsqueda'],

  'dataset.carregando.titulo': ['Abrindo o conjunto', 'Opening the dataset', 'Abriendo el conjunto'],
  'dataset.carregando.texto': [
    'Lendo a versão mais recente no OpenNeuro…',
    'Reading the latest version on OpenNeuro…',
    'Leyendo la versión más reciente en OpenNeuro…',
  ],

  'dataset.erro.titulo': [
    'O conjunto não pôde ser aberto',
    'The dataset could not be opened',
    'No se pudo abrir el conjunto',
  ],
  'dataset.erro.alerta_titulo': ['{id} não foi lido', '{id} was not read', 'No se leyó {id}'],
  'dataset.erro.verifique_titulo': ['O que verificar', 'What to check', 'Qué comprobar'],
  'dataset.erro.verifique_texto': [
    'O código tem a forma ds000001. Um conjunto retirado do OpenNeuro ou ainda não publicado não aparece aqui.',
    'The accession number has the form ds000001. A dataset that was withdrawn from OpenNeuro or is not yet published ' +
      'does not appear here.',
    'El código tiene la forma ds000001. Un conjunto retirado de OpenNeuro o aún sin publicar no aparece aquí.',
  ],

  'dataset.acao.voltar_busca': ['Voltar à busca', 'Back to the search', 'Volver a la búsqueda'],
  'dataset.cabecalho.versao': ['versão {tag}', 'version {tag}', 'versión {tag}'],
  'dataset.cabecalho.publicado': ['publicado em {data}', 'published on {data}', 'publicado el {data}'],
  'dataset.cabecalho.abrir_openneuro': ['Abrir no OpenNeuro', 'Open on OpenNeuro', 'Abrir en OpenNeuro'],
  'dataset.cabecalho.abrir_openneuro_titulo': [
    'Abrir a página desta versão no navegador',
    'Open the page of this version in the browser',
    'Abrir la página de esta versión en el navegador',
  ],
  'dataset.cabecalho.baixar': ['Baixar', 'Download', 'Descargar'],
  'dataset.cabecalho.baixar_titulo': [
    'Baixar a versão inteira',
    'Download the whole version',
    'Descargar la versión completa',
  ],
  'dataset.cabecalho.voltar_titulo': [
    'Ir para a busca de conjuntos públicos',
    'Go to the search of public datasets',
    'Ir a la búsqueda de conjuntos públicos',
  ],

  'dataset.meta.licenca': ['Licença {licenca}', 'Licence {licenca}', 'Licencia {licenca}'],
  'dataset.meta.licenca_titulo': [
    'O que a licença permite fazer com os dados',
    'What the licence lets you do with the data',
    'Lo que la licencia permite hacer con los datos',
  ],
  'dataset.meta.doi_titulo': [
    'Abrir {doi} no navegador',
    'Open {doi} in the browser',
    'Abrir {doi} en el navegador',
  ],
  'dataset.meta.sem_doi': ['Sem DOI', 'No DOI', 'Sin DOI'],
  'dataset.meta.sem_doi_titulo': [
    'Esta versão não informa um DOI; cite o código e a versão',
    'This version states no DOI; cite its accession number and version',
    'Esta versión no indica un DOI; cite el código y la versión',
  ],
  'dataset.meta.downloads': ['{total} downloads', '{total} downloads', '{total} descargas'],
  'dataset.meta.downloads_titulo': [
    'Vezes que o conjunto foi baixado, segundo o OpenNeuro',
    'Times the dataset was downloaded, according to OpenNeuro',
    'Veces que se descargó el conjunto, según OpenNeuro',
  ],
  'dataset.meta.visualizacoes': ['{total} visualizações', '{total} views', '{total} visitas'],
  'dataset.meta.visualizacoes_titulo': [
    'Vezes que a página do conjunto foi vista, segundo o OpenNeuro',
    'Times the page of the dataset was viewed, according to OpenNeuro',
    'Veces que se vio la página del conjunto, según OpenNeuro',
  ],
  'dataset.meta.restrito': ['Acesso restrito', 'Restricted access', 'Acceso restringido'],
  'dataset.meta.autores': ['Autores:', 'Authors:', 'Autores:'],

  'dataset.stats.sujeitos': ['participantes', 'participants', 'participantes'],
  'dataset.stats.sessoes': ['sessões', 'sessions', 'sesiones'],
  'dataset.stats.tarefas': ['tarefas', 'tasks', 'tareas'],
  'dataset.stats.arquivos': ['arquivos', 'files', 'archivos'],
  'dataset.stats.tamanho': ['tamanho', 'size', 'tamaño'],

  'dataset.analise.titulo': ['Analisar estes dados', 'Analyse these data', 'Analizar estos datos'],
  'dataset.analise.ver_biblioteca': ['Ver a biblioteca', 'See the library', 'Ver la biblioteca'],
  'dataset.analise.ver_biblioteca_titulo': [
    'Ver todas as análises disponíveis',
    'See all available analyses',
    'Ver todos los análisis disponibles',
  ],
  'dataset.analise.abrir_lab': ['Abrir o Laboratório', 'Open the Lab', 'Abrir el Laboratorio'],
  'dataset.analise.abrir_lab_titulo': [
    'Abrir o Laboratório e escolher a análise lá',
    'Open the Lab and choose the analysis there',
    'Abrir el Laboratorio y elegir allí el análisis',
  ],
  'dataset.analise.com_modalidades': [
    'Sugestões para {modalidades}',
    'Suggestions for {modalidades}',
    'Sugerencias para {modalidades}',
  ],
  'dataset.analise.sem_modalidades': [
    'O conjunto não informa suas modalidades; estas análises servem a muitos dados.',
    'The dataset does not state its modalities; these analyses suit many kinds of data.',
    'El conjunto no indica sus modalidades; estos análisis sirven para muchos datos.',
  ],
  'dataset.analise.script_titulo': [
    'Abrir “{titulo}” no Laboratório',
    'Open “{titulo}” in the Lab',
    'Abrir “{titulo}” en el Laboratorio',
  ],
  'dataset.analise.tempo_titulo': [
    'Tempo estimado de execução',
    'Estimated running time',
    'Tiempo estimado de ejecución',
  ],
  'dataset.analise.sem_biblioteca_titulo': [
    'Nenhuma análise para sugerir',
    'No analyses to suggest',
    'Ningún análisis que sugerir',
  ],
  'dataset.analise.sem_biblioteca_texto': [
    'A biblioteca de scripts está vazia ou não pôde ser lida.',
    'The library of analyses is empty or could not be read.',
    'La biblioteca de análisis está vacía o no se pudo leer.',
  ],
  'dataset.analise.sem_biblioteca_acao': ['Abrir a biblioteca', 'Open the library', 'Abrir la biblioteca'],

  'dataset.readme.sem_readme': ['Sem README', 'No README', 'Sin README'],
  'dataset.readme.sem_readme_texto': [
    'Os autores não escreveram uma descrição para esta versão.',
    'The authors wrote no description for this version.',
    'Los autores no escribieron una descripción para esta versión.',
  ],
  'dataset.readme.ler_tudo': ['Ler tudo', 'Read all', 'Leer todo'],
  'dataset.readme.ler_tudo_titulo': [
    'Mostrar o README inteiro',
    'Show the whole README',
    'Mostrar el README completo',
  ],
  'dataset.readme.ler_tudo_link': [
    'Ler o README inteiro',
    'Read the whole README',
    'Leer el README completo',
  ],
  'dataset.readme.recolher': ['Recolher', 'Collapse', 'Contraer'],
  'dataset.readme.recolher_titulo': [
    'Mostrar só o começo do README',
    'Show only the beginning of the README',
    'Mostrar solo el comienzo del README',
  ],
  'dataset.readme.links_aviso': [
    'Os links abrem no navegador.',
    'Links open in the browser.',
    'Los enlaces se abren en el navegador.',
  ],

  'dataset.tarefas.titulo': ['Tarefas', 'Tasks', 'Tareas'],
  'dataset.creditos.titulo': ['Créditos', 'Credits', 'Créditos'],
  'dataset.creditos.autores': ['Autores', 'Authors', 'Autores'],
  'dataset.creditos.financiamento': ['Financiamento', 'Funding', 'Financiación'],
  'dataset.creditos.agradecimentos': ['Agradecimentos', 'Acknowledgements', 'Agradecimientos'],
  'dataset.creditos.referencias': ['Referências', 'References', 'Referencias'],
  'dataset.creditos.abrir_link': ['Abrir no navegador', 'Open in the browser', 'Abrir en el navegador'],

  'dataset.citar.titulo': ['Como citar', 'How to cite', 'Cómo citar'],
  'dataset.citar.texto_antes': [
    'Ao publicar resultados com estes dados, cite o conjunto pelo DOI',
    'When you publish results from these data, cite the dataset by its DOI',
    'Al publicar resultados con estos datos, cite el conjunto por su DOI',
  ],
  'dataset.citar.quando_houver': [
    '(quando houver; senão, pelo código e pela versão)',
    '(when it has one; else by its accession number and version)',
    '(cuando lo haya; si no, por su código y versión)',
  ],
  'dataset.citar.texto_depois': [
    'e os artigos que os autores pedem no README.',
    'and the papers that the authors ask for in the README.',
    'y los artículos que los autores piden en el README.',
  ],
  'dataset.citar.abrir_doi': ['Abrir o DOI', 'Open the DOI', 'Abrir el DOI'],
  'dataset.citar.abrir_doi_titulo': [
    'Abrir a página do DOI no navegador',
    'Open the page of the DOI in the browser',
    'Abrir la página del DOI en el navegador',
  ],
})
