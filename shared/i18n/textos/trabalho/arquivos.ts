import { textos } from '../../familia'

/** The files of a project. */
export default textos({
  'trabalho.arquivos.arvore_rotulo': ['Arquivos do projeto', 'Project files', 'Archivos del proyecto'],
  'trabalho.arquivos.escolha_projeto': ['Escolha um projeto', 'Choose a project', 'Elija un proyecto'],
  'trabalho.arquivos.escolha_projeto_texto': [
    'Os arquivos da pasta dele aparecem aqui.',
    'The files of its folder appear here.',
    'Los archivos de su carpeta aparecen aquí.',
  ],
  'trabalho.arquivos.voltar_pasta': ['Subir uma pasta', 'Up one folder', 'Subir una carpeta'],
  'trabalho.arquivos.mostrar_pasta': [
    'Mostrar a pasta do projeto no gerenciador de arquivos',
    'Show the project folder in the file manager',
    'Mostrar la carpeta del proyecto en el administrador de archivos',
  ],
  'trabalho.arquivos.selecionar_visiveis': [
    'Selecionar os arquivos visíveis',
    'Select the visible files',
    'Seleccionar los archivos visibles',
  ],
  'trabalho.arquivos.reler': ['Ler a pasta de novo', 'Read the folder again', 'Leer la carpeta de nuevo'],
  'trabalho.arquivos.filtrar': ['Filtrar por nome', 'Filter by name', 'Filtrar por nombre'],
  'trabalho.arquivos.visiveis.um': ['{n} arquivo visível', '{n} visible file', '{n} archivo visible'],
  'trabalho.arquivos.visiveis.outros': [
    '{n} arquivos visíveis',
    '{n} visible files',
    '{n} archivos visibles',
  ],
  'trabalho.arquivos.selecionados.um': [
    '{n} arquivo selecionado',
    '{n} file selected',
    '{n} archivo seleccionado',
  ],
  'trabalho.arquivos.selecionados.outros': [
    '{n} arquivos selecionados',
    '{n} files selected',
    '{n} archivos seleccionados',
  ],
  'trabalho.arquivos.dica_clique': [
    'Clique para selecionar;',
    'Click to select;',
    'Haga clic para seleccionar;',
  ],
  'trabalho.arquivos.dica_somar': ['adiciona,', 'adds,', 'añade,'],
  'trabalho.arquivos.dica_intervalo': [
    'seleciona um intervalo,',
    'selects a range,',
    'selecciona un intervalo,',
  ],
  'trabalho.arquivos.dica_abre': ['abre.', 'opens.', 'abre.'],

  'trabalho.arvore.abrir_pasta_trilha': [
    'Entrar nesta pasta (Ctrl+Enter)',
    'Go into this folder (Ctrl+Enter)',
    'Entrar en esta carpeta (Ctrl+Enter)',
  ],
  'trabalho.arvore.erro_titulo': [
    'A pasta não pôde ser lida',
    'The folder could not be read',
    'No se pudo leer la carpeta',
  ],
  'trabalho.arvore.lendo': ['Lendo a pasta…', 'Reading the folder…', 'Leyendo la carpeta…'],
  'trabalho.arvore.nao_exibidos.um': [
    'Há mais {n} item que não aparece aqui. Filtre por nome para encontrá-lo.',
    '{n} more item is not shown. Filter by name to find it.',
    'Hay {n} elemento más que no aparece aquí. Filtre por nombre para encontrarlo.',
  ],
  'trabalho.arvore.nao_exibidos.outros': [
    'Há mais {n} itens que não aparecem aqui. Filtre por nome para encontrá-los.',
    '{n} more items are not shown. Filter by name to find them.',
    'Hay {n} elementos más que no aparecen aquí. Filtre por nombre para encontrarlos.',
  ],
  'trabalho.arvore.pasta_vazia': [
    'Esta pasta está vazia.',
    'This folder is empty.',
    'Esta carpeta está vacía.',
  ],
  'trabalho.arvore.sem_filtro': [
    'Nenhum nome contém o texto do filtro. Pastas fechadas não são examinadas.',
    'No name contains the filter text. Closed folders are not searched.',
    'Ningún nombre contiene el texto del filtro. Las carpetas cerradas no se examinan.',
  ],

  'trabalho.tipo.nifti': ['Volume NIfTI', 'NIfTI volume', 'Volumen NIfTI'],
  'trabalho.tipo.dicom': ['DICOM', 'DICOM', 'DICOM'],
  'trabalho.tipo.eeg': ['Sinal eletrofisiológico', 'Electrophysiological signal', 'Señal electrofisiológica'],
  'trabalho.tipo.meg': ['MEG', 'MEG', 'MEG'],
  'trabalho.tipo.fnirs': ['fNIRS', 'fNIRS', 'fNIRS'],
  'trabalho.tipo.surface': ['Superfície cortical', 'Cortical surface', 'Superficie cortical'],
  'trabalho.tipo.raster': ['Imagem', 'Image', 'Imagen'],
  'trabalho.tipo.table': ['Tabela', 'Table', 'Tabla'],
  'trabalho.tipo.json': ['JSON', 'JSON', 'JSON'],
  'trabalho.tipo.text': ['Texto', 'Text', 'Texto'],
  'trabalho.tipo.archive': ['Arquivo compactado', 'Compressed archive', 'Archivo comprimido'],
  'trabalho.tipo.desconhecido': ['Outro formato', 'Other format', 'Otro formato'],
})
