import { textos } from '../familia'

export default textos({
  'trilho.nome': ['Telas', 'Screens', 'Pantallas'],
  'trilho.painel': ['Painel', 'Dashboard', 'Panel'],
  'trilho.painel.dica': [
    'Novidades das bases públicas e do seu ambiente',
    'What is new in the public datasets and in your environment',
    'Novedades de las bases públicas y de su entorno',
  ],
  'trilho.explorar': ['Explorar', 'Explore', 'Explorar'],
  'trilho.explorar.dica': [
    'Buscar conjuntos de dados públicos',
    'Search public datasets',
    'Buscar conjuntos de datos públicos',
  ],
  'trilho.dados': ['Meus dados', 'My data', 'Mis datos'],
  'trilho.dados.dica': [
    'Projetos, arquivos e conjuntos BIDS deste computador',
    'Projects, files and BIDS datasets on this computer',
    'Proyectos, archivos y conjuntos BIDS de este equipo',
  ],
  'trilho.visualizador': ['Visualizador', 'Viewer', 'Visor'],
  'trilho.visualizador.dica': [
    'Ver volumes, sinais, superfícies e tabelas',
    'View volumes, signals, surfaces and tables',
    'Ver volúmenes, señales, superficies y tablas',
  ],
  'trilho.laboratorio': ['Laboratório', 'Lab', 'Laboratorio'],
  'trilho.laboratorio.dica': [
    'Escolher uma análise e executá-la nos seus dados',
    'Choose an analysis and run it on your data',
    'Elegir un análisis y ejecutarlo con sus datos',
  ],
  'trilho.playground': ['Playground', 'Playground', 'Playground'],
  'trilho.playground.dica': [
    'Trabalhar em uma sessão viva do R',
    'Work in a live R session',
    'Trabajar en una sesión viva de R',
  ],
  'trilho.biblioteca': ['Biblioteca', 'Library', 'Biblioteca'],
  'trilho.biblioteca.dica': [
    'Todas as análises, com a ficha de cada uma',
    'All analyses, each with its sheet',
    'Todos los análisis, cada uno con su ficha',
  ],
  'trilho.modelos': ['Modelos de IA', 'AI models', 'Modelos de IA'],
  'trilho.modelos.dica': [
    'Modelos treinados: o que fazem, o que exigem e os seus pesos',
    'Trained models: what they do, what they require and their weights',
    'Modelos entrenados: qué hacen, qué exigen y sus pesos',
  ],
  'trilho.coortes': ['Coortes', 'Cohorts', 'Cohortes'],
  'trilho.coortes.dica': [
    'Quem entra no estudo, quem fica de fora e a tabela para analisar',
    'Who is in the study, who is left out, and the table to analyse',
    'Quién entra en el estudio, quién queda fuera y la tabla para analizar',
  ],
  'trilho.resultados': ['Resultados', 'Results', 'Resultados'],
  'trilho.resultados.dica': [
    'As execuções e o que cada uma produziu',
    'The runs and what each one produced',
    'Las ejecuciones y lo que produjo cada una',
  ],
  'trilho.historico': ['Histórico', 'History', 'Historial'],
  'trilho.historico.dica': [
    'Buscas, downloads e execuções anteriores',
    'Past searches, downloads and runs',
    'Búsquedas, descargas y ejecuciones anteriores',
  ],
  'trilho.configuracoes': ['Configurações', 'Settings', 'Configuración'],
  'trilho.configuracoes.dica': [
    'Conta, R, Python, pastas e aparência',
    'Account, R, Python, folders and appearance',
    'Cuenta, R, Python, carpetas y apariencia',
  ],
  'trilho.recolher': ['Recolher', 'Collapse', 'Contraer'],
  'trilho.recolher.dica': ['Mostrar só os ícones', 'Show only the icons', 'Mostrar solo los iconos'],
  'trilho.expandir.dica': ['Mostrar os nomes', 'Show the names', 'Mostrar los nombres'],
})
