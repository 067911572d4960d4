import { textos } from '../../familia'

/** The live R session: its state, what can be done with it, and the notes that the screen writes into the console. */
export default textos({
  'playground.sessao.titulo': ['Sessão R {estado}', 'R session {estado}', 'Sesión de R {estado}'],
  'playground.sessao.atualizar': ['Consultar de novo', 'Ask again', 'Consultar de nuevo'],
  'playground.sessao.consultando': [
    'Consultando a sessão…',
    'Asking for the session…',
    'Consultando la sesión…',
  ],
  'playground.sessao.parada.rotulo': ['parada', 'stopped', 'detenida'],
  'playground.sessao.parada.descricao': [
    'Nenhum R está aberto. Ao iniciar, ele começa vazio.',
    'No R is open. When you start it, it begins empty.',
    'No hay ningún R abierto. Al iniciarlo, empieza vacío.',
  ],
  'playground.sessao.iniciando.rotulo': ['iniciando', 'starting', 'iniciando'],
  'playground.sessao.iniciando.descricao': [
    'O R está abrindo e carregando suas funções.',
    'R is opening and loading its functions.',
    'R se está abriendo y cargando sus funciones.',
  ],
  'playground.sessao.pronta.rotulo': ['pronta', 'ready', 'lista'],
  'playground.sessao.pronta.descricao': [
    'O que você cria fica até a sessão ser encerrada, mesmo que saia desta tela.',
    'What you create stays until the session is ended, even if you leave this screen.',
    'Lo que usted crea se conserva hasta que se cierre la sesión, aunque salga de esta pantalla.',
  ],
  'playground.sessao.ocupada.rotulo': ['calculando', 'computing', 'calculando'],
  'playground.sessao.ocupada.descricao': [
    'Um comando está em execução. Você pode sair desta tela e voltar depois.',
    'A command is running. You can leave this screen and come back later.',
    'Hay un comando en ejecución. Puede salir de esta pantalla y volver después.',
  ],
  'playground.sessao.erro.rotulo': ['com erro', 'failed', 'con error'],
  'playground.sessao.erro.descricao': [
    'O R não está respondendo. Reinicie a sessão para continuar.',
    'R is not answering. Restart the session to go on.',
    'R no responde. Reinicie la sesión para continuar.',
  ],
  'playground.sessao.parou': ['O R parou', 'R has stopped', 'R se detuvo'],
  'playground.sessao.em_jogo.um': [
    'A sessão R será encerrada, e {n} objeto se perde.',
    'The R session will be ended, and {n} object will be lost.',
    'La sesión de R se cerrará y se perderá {n} objeto.',
  ],
  'playground.sessao.em_jogo.outros': [
    'A sessão R será encerrada, e {n} objetos se perdem.',
    'The R session will be ended, and {n} objects will be lost.',
    'La sesión de R se cerrará y se perderán {n} objetos.',
  ],

  'playground.info.memoria': ['Memória', 'Memory', 'Memoria'],
  'playground.info.ativa_desde': ['Ativa desde', 'Open since', 'Activa desde'],
  'playground.info.objetos': ['Objetos', 'Objects', 'Objetos'],

  'playground.acao.iniciar': ['Iniciar', 'Start', 'Iniciar'],
  'playground.acao.iniciar.dica': ['Abre um R vazio', 'Opens an empty R', 'Abre un R vacío'],
  'playground.acao.iniciar.sem_r': [
    'O R não foi encontrado neste computador',
    'R was not found on this computer',
    'No se encontró R en este equipo',
  ],
  'playground.acao.reiniciar': ['Reiniciar', 'Restart', 'Reiniciar'],
  'playground.acao.reiniciar.dica': [
    'Começa de novo, sem os objetos',
    'Begins anew, without the objects',
    'Empieza de nuevo, sin los objetos',
  ],
  'playground.acao.interromper': ['Interromper', 'Interrupt', 'Interrumpir'],
  'playground.acao.interromper.dica': [
    'Para o comando em execução; os objetos ficam',
    'Stops the running command; the objects stay',
    'Detiene el comando en ejecución; los objetos se conservan',
  ],
  'playground.acao.encerrar': ['Encerrar', 'End', 'Cerrar'],
  'playground.acao.encerrar.dica': [
    'Termina o R e solta a memória',
    'Ends R and frees its memory',
    'Termina R y libera la memoria',
  ],
  'playground.acao.mostrar_pasta': ['Mostrar na pasta', 'Show in folder', 'Mostrar en la carpeta'],

  'playground.confirmar.encerrar.titulo': [
    'Encerrar a sessão R?',
    'End the R session?',
    '¿Cerrar la sesión de R?',
  ],
  'playground.confirmar.encerrar.mensagem': [
    'Os objetos da sessão se perdem. O código, o console e os gráficos ficam na tela.',
    'The objects of the session will be lost. The code, the console and the plots stay on the screen.',
    'Los objetos de la sesión se perderán. El código, la consola y los gráficos permanecen en la pantalla.',
  ],
  'playground.confirmar.reiniciar.titulo': [
    'Reiniciar a sessão R?',
    'Restart the R session?',
    '¿Reiniciar la sesión de R?',
  ],
  'playground.confirmar.reiniciar.mensagem': [
    'Um R vazio toma o lugar deste, e os objetos se perdem. O código, o console e os gráficos ficam na tela.',
    'An empty R takes the place of this one, and the objects will be lost. The code, the console and the plots stay on the screen.',
    'Un R vacío reemplaza a este y los objetos se perderán. El código, la consola y los gráficos permanecen en la pantalla.',
  ],

  'playground.r.ausente.titulo': [
    'O Playground precisa do R',
    'The Playground needs R',
    'El Playground necesita R',
  ],
  'playground.r.ausente.texto': [
    'O R ainda não foi encontrado neste computador. Instale-o ou diga onde ele está.',
    'R has not been found on this computer yet. Install it or say where it is.',
    'Aún no se ha encontrado R en este equipo. Instálelo o indique dónde está.',
  ],
  'playground.r.procurar': ['Procurar de novo', 'Search again', 'Buscar de nuevo'],
  'playground.r.configurar': ['Configurar', 'Set up', 'Configurar'],
  'playground.ponte.titulo': [
    'A sessão R não pôde ser consultada',
    'The R session could not be reached',
    'No se pudo consultar la sesión de R',
  ],

  'playground.msg.iniciando': ['Iniciando o R…', 'Starting R…', 'Iniciando R…'],
  'playground.msg.pronta': [
    'R {versao} pronto. pg_ajuda() mostra por onde começar.',
    'R {versao} is ready. pg_ajuda() shows where to begin.',
    'R {versao} listo. pg_ajuda() muestra por dónde empezar.',
  ],
  'playground.msg.versao_desconhecida': [
    '(versão desconhecida)',
    '(unknown version)',
    '(versión desconocida)',
  ],
  'playground.msg.reiniciando': [
    'Reiniciando a sessão…',
    'Restarting the session…',
    'Reiniciando la sesión…',
  ],
  'playground.msg.encerrada': ['Sessão encerrada', 'Session ended', 'Sesión cerrada'],
  'playground.msg.interrupcao': [
    'Pedido de interrupção enviado',
    'Request to interrupt sent',
    'Solicitud de interrupción enviada',
  ],
  'playground.msg.ocupada': [
    'Um comando ainda está em execução',
    'A command is still running',
    'Aún hay un comando en ejecución',
  ],
  'playground.msg.parada': [
    'A sessão está parada. Inicie-a para executar.',
    'The session is stopped. Start it to run code.',
    'La sesión está detenida. Iníciela para ejecutar.',
  ],
  'playground.msg.editor_vazio': [
    'Não há código para executar',
    'There is no code to run',
    'No hay código que ejecutar',
  ],
  'playground.msg.resumo_ok': [
    'Pronto em {tempo}{extras}',
    'Done in {tempo}{extras}',
    'Listo en {tempo}{extras}',
  ],
  'playground.msg.resumo_falha': [
    'Parou com erro em {tempo}{extras}',
    'Stopped with an error after {tempo}{extras}',
    'Se detuvo con un error en {tempo}{extras}',
  ],
  'playground.msg.graficos.um': ['{n} gráfico', '{n} plot', '{n} gráfico'],
  'playground.msg.graficos.outros': ['{n} gráficos', '{n} plots', '{n} gráficos'],
  'playground.msg.carregando': [
    'Carregando {arquivo} em {objeto}',
    'Loading {arquivo} into {objeto}',
    'Cargando {arquivo} en {objeto}',
  ],
})
