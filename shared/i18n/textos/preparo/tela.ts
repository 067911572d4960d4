import { textos } from '../../familia'

/** The screen that makes a computer ready for analyses. */
export default textos({
  'preparo.cabecalho.titulo': ['Preparar o {app}', 'Set up {app}', 'Preparar {app}'],
  'preparo.cabecalho.subtitulo': [
    'As análises usam R e Python. Esta tela instala o que falta, uma vez só.',
    'Analyses use R and Python. This screen installs what is missing, and does so once.',
    'Los análisis usan R y Python. Esta pantalla instala lo que falta, una sola vez.',
  ],
  'preparo.cabecalho.subtitulo.pronto': [
    'O R e os pacotes que as análises usam estão neste computador.',
    'R and the packages that analyses use are on this computer.',
    'R y los paquetes que usan los análisis están en este equipo.',
  ],
  'preparo.cabecalho.versao': ['Versão {versao}', 'Version {versao}', 'Versión {versao}'],
  'preparo.cabecalho.autoria': ['Feito por {org}', 'Made by {org}', 'Hecho por {org}'],
  'preparo.plataforma.outro': ['Outro sistema', 'Another system', 'Otro sistema'],

  'preparo.progresso.titulo': ['Andamento', 'Progress', 'Avance'],
  'preparo.progresso.contagem': [
    '{feitas} de {total} etapas prontas',
    '{feitas} of {total} steps ready',
    '{feitas} de {total} etapas listas',
  ],
  'preparo.progresso.conferindo': ['Conferindo: {etapa}', 'Checking: {etapa}', 'Comprobando: {etapa}'],
  'preparo.progresso.etapa': ['Instalando: {etapa}', 'Installing: {etapa}', 'Instalando: {etapa}'],
  'preparo.progresso.preparando': [
    'Passando à próxima etapa…',
    'Going on to the next step…',
    'Pasando a la siguiente etapa…',
  ],
  'preparo.progresso.pronto': ['Pronto', 'Ready', 'Listo'],
  'preparo.progresso.obrigatorio': [
    'As análises já rodam. Falta uma parte opcional.',
    'Analyses run already. An optional part is missing.',
    'Los análisis ya funcionan. Falta una parte opcional.',
  ],
  'preparo.progresso.parado': ['Ainda falta: {etapa}', 'Still missing: {etapa}', 'Aún falta: {etapa}'],

  'preparo.acao.comecar': ['Começar a usar', 'Start working', 'Empezar a usar'],
  'preparo.acao.continuar': ['Continuar assim mesmo', 'Continue anyway', 'Continuar de todos modos'],
  'preparo.acao.instalar': ['Instalar', 'Install', 'Instalar'],
  'preparo.acao.tentar_passo': ['Tentar de novo', 'Try again', 'Intentar de nuevo'],
  'preparo.acao.baixar.r': ['Baixar o R', 'Download R', 'Descargar R'],
  'preparo.acao.baixar.python': ['Baixar o Python', 'Download Python', 'Descargar Python'],
  'preparo.acao.pular': ['Deixar para depois', 'Leave for later', 'Dejar para después'],
  'preparo.acao.retomar': ['Retomar', 'Resume', 'Retomar'],
  'preparo.acao.conferir': ['Conferir', 'Check', 'Comprobar'],
  'preparo.acao.abrir': ['Preparar este computador', 'Set up this computer', 'Preparar este equipo'],
  'preparo.acao.abrir_dica': [
    'Instalar o que falta do R, do Python e dos seus pacotes, passo a passo',
    'Install what is missing of R, Python and their packages, step by step',
    'Instalar lo que falta de R, Python y sus paquetes, paso a paso',
  ],

  'preparo.continuar.titulo': ['Se continuar agora', 'If you continue now', 'Si continúa ahora'],
  'preparo.continuar.titulo_depois': [
    'Até tudo estar pronto',
    'Until everything is ready',
    'Hasta que todo esté listo',
  ],
  'preparo.continuar.funciona': ['Já funciona', 'Works already', 'Ya funciona'],
  'preparo.continuar.funciona_texto': [
    'Abrir imagens e sinais, segmentar, medir, organizar projetos e baixar dados públicos.',
    'Opening images and recordings, segmenting, measuring, organising projects and downloading public data.',
    'Abrir imágenes y señales, segmentar, medir, organizar proyectos y descargar datos públicos.',
  ],
  'preparo.continuar.andamento': [
    'A instalação segue enquanto você trabalha.',
    'The installation goes on while you work.',
    'La instalación sigue mientras usted trabaja.',
  ],
  'preparo.continuar.andamento_r': [
    'A instalação segue enquanto você trabalha; a barra de baixo mostra quando o R estiver pronto.',
    'The installation goes on while you work; the bar at the bottom shows when R is ready.',
    'La instalación sigue mientras usted trabaja; la barra inferior muestra cuándo R está listo.',
  ],
  'preparo.continuar.voltar': [
    'Para voltar a esta tela: Configurações, R.',
    'To come back to this screen: Settings, R.',
    'Para volver a esta pantalla: Configuración, R.',
  ],
  'preparo.consequencia.geral': [
    'Sem ele nenhuma análise roda, e formatos que pedem conversão não abrem.',
    'Without it no analysis runs, and formats that need a conversion do not open.',
    'Sin él no funciona ningún análisis, y los formatos que necesitan conversión no se abren.',
  ],
  'preparo.consequencia.pacotes-r': [
    'Sem eles quase todas as análises rodam; algumas com menos métodos, e arquivos .mat e .mnc podem não abrir.',
    'Without them nearly all analyses run; some have fewer methods, and .mat and .mnc files may not open.',
    'Sin ellos funcionan casi todos los análisis; algunos con menos métodos, y los archivos .mat y .mnc pueden no abrirse.',
  ],
  'preparo.consequencia.python': [
    'Sem ele esperam os modelos de IA e as poucas análises que o usam.',
    'Without it AI models have to wait, and so do the few analyses that use it.',
    'Sin él esperan los modelos de IA y los pocos análisis que lo usan.',
  ],
  'preparo.consequencia.pacotes-python': [
    'Sem eles esperam os modelos de IA e as poucas análises que os usam.',
    'Without them AI models have to wait, and so do the few analyses that use them.',
    'Sin ellos esperan los modelos de IA y los pocos análisis que los usan.',
  ],

  'preparo.fim.titulo': ['Pronto para as análises', 'Ready for analyses', 'Listo para los análisis'],
  'preparo.fim.titulo.parcial': [
    'O essencial está pronto',
    'The essential part is ready',
    'Lo esencial está listo',
  ],
  'preparo.fim.texto': [
    'Atualizações ficam em Configurações, Pacotes.',
    'Updates are in Settings, Packages.',
    'Las actualizaciones están en Configuración, Paquetes.',
  ],
  'preparo.fim.pendente': [
    'O que falta pode ser instalado quando você quiser: Configurações, Python.',
    'What is missing can be installed whenever you like: Settings, Python.',
    'Lo que falta puede instalarse cuando usted quiera: Configuración, Python.',
  ],

  'preparo.etapas.titulo': ['Etapas', 'Steps', 'Etapas'],
  'preparo.passo.r.titulo': ['R', 'R', 'R'],
  'preparo.passo.r.descricao': [
    'O programa com que as análises calculam.',
    'The program that analyses calculate with.',
    'El programa con el que calculan los análisis.',
  ],
  'preparo.passo.r.ok': ['Está neste computador.', 'Is on this computer.', 'Está en este equipo.'],
  'preparo.passo.pacotes-r.titulo': ['Pacotes do R', 'R packages', 'Paquetes de R'],
  'preparo.passo.pacotes-r.descricao': [
    'Os métodos que as análises usam, e a leitura de alguns formatos.',
    'The methods that analyses use, and what reads some formats.',
    'Los métodos que usan los análisis, y la lectura de algunos formatos.',
  ],
  'preparo.passo.pacotes-r.ok': ['Estão neste computador.', 'Are on this computer.', 'Están en este equipo.'],
  'preparo.passo.python.titulo': ['Python', 'Python', 'Python'],
  'preparo.passo.python.descricao': [
    'Um ambiente só do aplicativo. O Python que você já usa fica como está.',
    "An environment of the application's own. The Python that you use stays as it is.",
    'Un entorno solo de la aplicación. El Python que usted ya usa queda como está.',
  ],
  'preparo.passo.python.ok': [
    'O ambiente do aplicativo está pronto.',
    "The application's environment is ready.",
    'El entorno de la aplicación está listo.',
  ],
  'preparo.passo.pacotes-python.titulo': ['Pacotes do Python', 'Python packages', 'Paquetes de Python'],
  'preparo.passo.pacotes-python.descricao': [
    'Leitura de imagens e sinais para os modelos de IA.',
    'What reads images and recordings for AI models.',
    'Lectura de imágenes y señales para los modelos de IA.',
  ],
  'preparo.passo.pacotes-python.ok': [
    'Estão neste computador.',
    'Are on this computer.',
    'Están en este equipo.',
  ],
  'preparo.passo.obrigatoria': ['necessária', 'needed', 'necesaria'],
  'preparo.passo.recomendada': ['recomendada', 'recommended', 'recomendada'],
  'preparo.passo.opcional': ['opcional', 'optional', 'opcional'],
  'preparo.passo.manual': ['instalação à mão', 'installed by hand', 'instalación a mano'],
  'preparo.passo.manual_texto': [
    'Quando estiver instalado, volte aqui e confira.',
    'Once it is installed, come back here and check.',
    'Cuando esté instalado, vuelva aquí y compruébelo.',
  ],

  'preparo.estado.pendente': ['A fazer', 'To do', 'Por hacer'],
  'preparo.estado.conferindo': ['Conferindo', 'Checking', 'Comprobando'],
  'preparo.estado.instalando': ['Instalando', 'Installing', 'Instalando'],
  'preparo.estado.ok': ['Pronto', 'Ready', 'Listo'],
  'preparo.estado.erro': ['Falhou', 'Failed', 'Falló'],
  'preparo.estado.pulado': ['Adiada', 'Put off', 'Aplazada'],

  'preparo.erro.acao': ['Não deu certo', 'That did not work', 'No funcionó'],
  'preparo.erro.titulo': ['Esta etapa parou', 'This step stopped', 'Esta etapa se detuvo'],
  'preparo.erro.sem_detalhe': [
    'Nada foi dito sobre o motivo. O registro, no fim desta tela, pode mostrá-lo.',
    'Nothing was said about the reason. The log, at the end of this screen, may show it.',
    'No se dijo nada sobre el motivo. El registro, al final de esta pantalla, puede mostrarlo.',
  ],
  'preparo.erro.sem_passos': [
    'Não foi possível ver o que há neste computador',
    'It was not possible to see what is on this computer',
    'No fue posible ver qué hay en este equipo',
  ],
  'preparo.erro.sem_passos_texto': [
    'O registro, no fim desta tela, diz por quê. Reinicie o aplicativo para tentar de novo.',
    'The log, at the end of this screen, says why. Restart the application to try again.',
    'El registro, al final de esta pantalla, dice por qué. Reinicie la aplicación para intentarlo de nuevo.',
  ],

  'preparo.registro.link': ['Abrir registros', 'Open logs', 'Abrir registros'],
  'preparo.registro.dica': [
    'Se algo falhar, o registro diz em que ponto foi.',
    'If something fails, the log says at what point.',
    'Si algo falla, el registro dice en qué punto fue.',
  ],
  'preparo.registro.erro': [
    'A pasta dos registros não foi aberta',
    'The folder of the logs was not opened',
    'No se abrió la carpeta de los registros',
  ],
})
