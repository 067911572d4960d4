import { textos } from '../../familia'

/** The records that let a project's analyses be audited. */
export default textos({
  'config.rigor.projeto.titulo': ['Projeto', 'Project', 'Proyecto'],
  'config.rigor.projeto.texto': [
    'Congelar pesos e gerar o pacote de proveniência são feitos por projeto.',
    'Freezing weights and writing the provenance package are done project by project.',
    'Congelar pesos y generar el paquete de procedencia se hacen por proyecto.',
  ],
  'config.rigor.projeto.aria': ['Projeto', 'Project', 'Proyecto'],
  'config.rigor.projeto.dica': [
    'Vale para as duas seções seguintes.',
    'Applies to the next two sections.',
    'Vale para las dos secciones siguientes.',
  ],
  'config.rigor.projeto.carregando': [
    'Lendo os projetos…',
    'Reading the projects…',
    'Leyendo los proyectos…',
  ],
  'config.rigor.projeto.erro': [
    'Os projetos não puderam ser lidos',
    'The projects could not be read',
    'No se pudieron leer los proyectos',
  ],
  'config.rigor.projeto.vazio.titulo': ['Nenhum projeto ainda', 'No project yet', 'Aún no hay proyectos'],
  'config.rigor.projeto.vazio.texto': [
    'Crie ou importe um em Meus dados.',
    'Create or import one in My data.',
    'Cree o importe uno en Mis datos.',
  ],
  'config.rigor.projeto.vazio.acao': ['Ir para Meus dados', 'Go to My data', 'Ir a Mis datos'],
  'config.rigor.pacote.titulo': ['Pacote de proveniência', 'Provenance package', 'Paquete de procedencia'],
  'config.rigor.pacote.texto': [
    'Um só arquivo com os pesos congelados do projeto: o SHA-256, os termos e a origem de cada um.',
    "One file with the project's frozen weights: the SHA-256, terms and origin of each.",
    'Un solo archivo con los pesos congelados del proyecto: el SHA-256, los términos y el origen de cada uno.',
  ],
  'config.rigor.pacote.execucao': [
    'O pacote de uma única execução está no Histórico.',
    'The package of a single run is in the History.',
    'El paquete de una sola ejecución está en el Historial.',
  ],
})
