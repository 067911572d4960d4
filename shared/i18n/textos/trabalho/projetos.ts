import { textos } from '../../familia'

/** The screen of a person's own data, and its list of projects. */
export default textos({
  'trabalho.titulo': ['Meus dados', 'My data', 'Mis datos'],
  'trabalho.subtitulo': [
    'Projetos, arquivos e downloads deste computador',
    'Projects, files and downloads on this computer',
    'Proyectos, archivos y descargas de este equipo',
  ],
  'trabalho.pasta_de_trabalho': [
    'Pasta de trabalho: {caminho}',
    'Workspace folder: {caminho}',
    'Carpeta de trabajo: {caminho}',
  ],
  'trabalho.aba.arquivos': ['Arquivos', 'Files', 'Archivos'],
  'trabalho.aba.bids': ['BIDS', 'BIDS', 'BIDS'],
  'trabalho.aba.downloads': ['Downloads', 'Downloads', 'Descargas'],

  'trabalho.acao.abrir_visualizador': ['Abrir no visualizador', 'Open in the viewer', 'Abrir en el visor'],
  'trabalho.acao.analisar_r': ['Analisar em R', 'Analyse in R', 'Analizar en R'],
  'trabalho.acao.importar_pasta': ['Importar pasta', 'Import folder', 'Importar carpeta'],
  'trabalho.acao.limpar_selecao': ['Limpar seleção', 'Clear selection', 'Quitar selección'],
  'trabalho.acao.nova_pasta': ['Novo projeto', 'New project', 'Nuevo proyecto'],
  'trabalho.acao.recarregar': [
    'Ler de novo a lista de projetos',
    'Read the list of projects again',
    'Leer de nuevo la lista de proyectos',
  ],

  'trabalho.projetos.titulo': ['Projetos', 'Projects', 'Proyectos'],
  'trabalho.projetos.filtrar': ['Nome ou pasta', 'Name or folder', 'Nombre o carpeta'],
  'trabalho.projetos.carregando': ['Lendo os projetos…', 'Reading the projects…', 'Leyendo los proyectos…'],
  'trabalho.projetos.erro_titulo': [
    'A lista de projetos não pôde ser lida',
    'The list of projects could not be read',
    'No se pudo leer la lista de proyectos',
  ],
  'trabalho.projetos.vazio': ['Nenhum projeto ainda.', 'No projects yet.', 'Ningún proyecto todavía.'],
  'trabalho.projetos.sem_filtro': [
    'Nenhum projeto com este nome ou pasta.',
    'No project with this name or folder.',
    'Ningún proyecto con este nombre o carpeta.',
  ],
  'trabalho.projeto.atualizado_em': ['Atualizado em {data}', 'Updated on {data}', 'Actualizado el {data}'],
  'trabalho.projeto.bids_dica': [
    'Organizado no padrão BIDS: a aba BIDS mostra participantes, sessões e modalidades',
    'Organised in the BIDS standard: the BIDS tab shows participants, sessions and modalities',
    'Organizado según el estándar BIDS: la pestaña BIDS muestra participantes, sesiones y modalidades',
  ],
  'trabalho.projeto.mostrar_pasta': [
    'Mostrar no gerenciador de arquivos',
    'Show in the file manager',
    'Mostrar en el administrador de archivos',
  ],
  'trabalho.projeto.remover': [
    'Remover da lista (os arquivos ficam)',
    'Remove from the list (the files stay)',
    'Quitar de la lista (los archivos se quedan)',
  ],

  'trabalho.vazio.titulo': ['Traga seus dados para cá', 'Bring your data here', 'Traiga sus datos aquí'],
  'trabalho.vazio.texto': [
    'Um projeto é uma pasta deste computador com as suas imagens, sinais e tabelas. Nada é movido nem copiado. Se a pasta segue o padrão BIDS, você vê também participantes, sessões e modalidades. {complemento}',
    'A project is a folder on this computer with your images, signals and tables. Nothing is moved or copied. If the folder follows the BIDS standard, you also see participants, sessions and modalities. {complemento}',
    'Un proyecto es una carpeta de este equipo con sus imágenes, señales y tablas. No se mueve ni se copia nada. Si la carpeta sigue el estándar BIDS, verá también participantes, sesiones y modalidades. {complemento}',
  ],
  'trabalho.vazio.dentro_da_pasta': [
    'A pasta pode estar em qualquer lugar, inclusive em {caminho}.',
    'The folder can be anywhere, including in {caminho}.',
    'La carpeta puede estar en cualquier lugar, incluso en {caminho}.',
  ],

  'trabalho.novo.aviso': [
    'Nada é movido nem copiado: o projeto só guarda onde fica a pasta.',
    'Nothing is moved or copied: the project only remembers where the folder is.',
    'No se mueve ni se copia nada: el proyecto solo recuerda dónde está la carpeta.',
  ],
  'trabalho.novo.criar': ['Criar projeto', 'Create project', 'Crear proyecto'],
  'trabalho.novo.erro_titulo': [
    'O projeto não foi criado',
    'The project was not created',
    'El proyecto no se creó',
  ],
  'trabalho.novo.escolher': ['Escolher', 'Choose', 'Elegir'],
  'trabalho.novo.nome_rotulo': ['Nome', 'Name', 'Nombre'],
  'trabalho.novo.nome_dica': [
    'Como ele aparece na lista.',
    'How it appears in the list.',
    'Como aparece en la lista.',
  ],
  'trabalho.novo.nome_placeholder': [
    'Estudo de memória, piloto',
    'Memory study, pilot',
    'Estudio de memoria, piloto',
  ],
  'trabalho.novo.pasta_rotulo': ['Pasta', 'Folder', 'Carpeta'],
  'trabalho.novo.pasta_dica': [
    'Onde estão as imagens, os sinais e as tabelas.',
    'Where the images, signals and tables are.',
    'Donde están las imágenes, las señales y las tablas.',
  ],
  'trabalho.novo.pasta_placeholder': [
    'Nenhuma pasta escolhida',
    'No folder chosen',
    'Ninguna carpeta elegida',
  ],
  'trabalho.novo.seletor_titulo': [
    'Escolha a pasta do projeto',
    'Choose the project folder',
    'Elija la carpeta del proyecto',
  ],
  'trabalho.novo.sem_nome': [
    'Dê um nome ao projeto.',
    'Give the project a name.',
    'Dé un nombre al proyecto.',
  ],
  'trabalho.novo.sem_pasta': [
    'Escolha a pasta do projeto.',
    'Choose the project folder.',
    'Elija la carpeta del proyecto.',
  ],

  'trabalho.remover.titulo': [
    'Remover o projeto da lista?',
    'Remove the project from the list?',
    '¿Quitar el proyecto de la lista?',
  ],
  'trabalho.remover.confirmar': ['Remover da lista', 'Remove from the list', 'Quitar de la lista'],
  'trabalho.remover.projeto_antes': ['O projeto', 'The project', 'El proyecto'],
  'trabalho.remover.projeto_depois': [
    'sai da lista, e os pesos de modelos congelados para ele deixam de estar congelados.',
    'leaves the list, and the model weights frozen for it are no longer frozen.',
    'sale de la lista, y los pesos de modelos congelados para él dejan de estarlo.',
  ],
  'trabalho.remover.nada_apagado': [
    'Nenhum arquivo é apagado.',
    'No file is deleted.',
    'No se borra ningún archivo.',
  ],
  'trabalho.remover.pasta_antes': ['A pasta', 'The folder', 'La carpeta'],
  'trabalho.remover.pasta_depois': [
    'fica como está, e você pode importá-la de novo.',
    'stays as it is, and you can import it again.',
    'queda como está, y puede importarla de nuevo.',
  ],
})
