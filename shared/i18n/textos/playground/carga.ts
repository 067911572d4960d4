import { textos } from '../../familia'

/** Loading files into objects of the R session. */
export default textos({
  'playground.carga.secao': ['Carregar', 'Load', 'Cargar'],
  'playground.carga.escolher': ['Escolher arquivos', 'Choose files', 'Elegir archivos'],
  'playground.carga.escolher.dica': [
    'Volumes, gravações, superfícies e tabelas',
    'Volumes, recordings, surfaces and tables',
    'Volúmenes, registros, superficies y tablas',
  ],
  'playground.carga.escolher.sem_sessao': [
    'Inicie a sessão primeiro',
    'Start the session first',
    'Inicie la sesión primero',
  ],
  'playground.carga.abertos': ['Abertos no visualizador', 'Open in the viewer', 'Abiertos en el visor'],
  'playground.carga.sem_documentos': ['Nenhum arquivo aberto.', 'No open files.', 'Ningún archivo abierto.'],
  'playground.carga.doc': ['Carregar', 'Load', 'Cargar'],
  'playground.carga.doc.dica': [
    'Carregar {nome} em um objeto',
    'Load {nome} into an object',
    'Cargar {nome} en un objeto',
  ],
  'playground.carga.comando': ['Carga de {nome}', 'Loading of {nome}', 'Carga de {nome}'],
  'playground.carga.titulo': ['Carregar no R', 'Load into R', 'Cargar en R'],
  'playground.carga.restantes.um': [
    'Depois deste vem mais {n} arquivo.',
    '{n} more file comes after this one.',
    'Después de este viene {n} archivo más.',
  ],
  'playground.carga.restantes.outros': [
    'Depois deste vêm mais {n} arquivos.',
    '{n} more files come after this one.',
    'Después de este vienen {n} archivos más.',
  ],
  'playground.carga.sessao_parada.titulo': [
    'A sessão está parada',
    'The session is stopped',
    'La sesión está detenida',
  ],
  'playground.carga.sessao_parada.texto': [
    'Cancele, inicie a sessão e escolha o arquivo de novo.',
    'Cancel, start the session and choose the file again.',
    'Cancele, inicie la sesión y elija el archivo de nuevo.',
  ],
  'playground.carga.nome': ['Nome do objeto', 'Name of the object', 'Nombre del objeto'],
  'playground.carga.nome.dica': [
    'Começa com letra; depois valem letras, números, ponto e sublinhado.',
    'Begins with a letter; then letters, digits, points and underscores.',
    'Empieza por una letra; luego valen letras, números, puntos y guiones bajos.',
  ],
  'playground.carga.nome.erro': [
    'Use letras sem acento, números, ponto e sublinhado, começando com uma letra.',
    'Use unaccented letters, digits, points and underscores, beginning with a letter.',
    'Use letras sin acento, números, puntos y guiones bajos, empezando por una letra.',
  ],
  'playground.carga.nome.reservado': [
    'O R guarda esta palavra para si. Escolha outro nome.',
    'R keeps this word for itself. Choose another name.',
    'R reserva esta palabra para sí. Elija otro nombre.',
  ],
  'playground.carga.nome_existe.antes': ['O objeto', 'The object', 'El objeto'],
  'playground.carga.nome_existe.depois': [
    ' já existe e será substituído.',
    ' already exists and will be replaced.',
    ' ya existe y se reemplazará.',
  ],
  'playground.carga.cancelar_restantes': ['Cancelar todos', 'Cancel all', 'Cancelar todos'],
  'playground.carga.carregar': ['Carregar', 'Load', 'Cargar'],
  'playground.toast.seletor_erro': [
    'Não foi possível escolher arquivos',
    'Files could not be chosen',
    'No se pudieron elegir archivos',
  ],
  'playground.toast.pasta_erro': [
    'Não foi possível mostrar o gráfico na pasta',
    'The plot could not be shown in its folder',
    'No se pudo mostrar el gráfico en su carpeta',
  ],
  'playground.filtro.aceitos': ['Dados que o R lê', 'Data that R reads', 'Datos que R lee'],
  'playground.filtro.todos': ['Todos os arquivos', 'All files', 'Todos los archivos'],
})
