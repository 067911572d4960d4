import { textos } from '../../familia'

/** The account, its session and the portal that keeps it. */
export default textos({
  'config.conta.sem_sessao.titulo': ['Nenhuma conta aberta', 'No account open', 'Ninguna cuenta abierta'],
  'config.conta.sem_sessao.texto': [
    'Entre com a sua conta para ver aqui os dados dela.',
    'Sign in to see your account here.',
    'Inicie sesión para ver aquí los datos de su cuenta.',
  ],

  'config.conta.pesquisador.titulo': ['Perfil', 'Profile', 'Perfil'],
  'config.conta.campo.nome': ['Nome', 'Name', 'Nombre'],
  'config.conta.campo.email': ['E-mail', 'E-mail', 'Correo electrónico'],
  'config.conta.campo.instituicao': ['Instituição', 'Institution', 'Institución'],
  'config.conta.campo.area': ['Área de pesquisa', 'Research area', 'Área de investigación'],
  'config.conta.campo.criada_em': ['Conta criada em', 'Account created', 'Cuenta creada el'],
  'config.conta.acao.perfil': ['Perfil no portal', 'Profile at the portal', 'Perfil en el portal'],
  'config.conta.acao.historico': ['Histórico no portal', 'History at the portal', 'Historial en el portal'],

  'config.conta.sessao.titulo': ['Sessão', 'Session', 'Sesión'],
  'config.conta.sessao.tag_offline': ['Sem conexão', 'Offline', 'Sin conexión'],
  'config.conta.sessao.tag_online': ['Conectada', 'Connected', 'Conectada'],
  'config.conta.campo.ultima_verificacao': ['Verificada em', 'Checked', 'Verificada el'],
  'config.conta.campo.validade': ['Vale até', 'Valid until', 'Válida hasta'],
  'config.conta.campo.offline_restante': ['Uso sem conexão', 'Offline use', 'Uso sin conexión'],
  'config.conta.campo.portal_sessao': ['Portal', 'Portal', 'Portal'],
  'config.conta.dias.um': ['{n} dia', '{n} day', '{n} día'],
  'config.conta.dias.outros': ['{n} dias', '{n} days', '{n} días'],
  'config.conta.dias_offline.um': [
    '{n} dia de uso sem conexão',
    '{n} day of offline use',
    '{n} día de uso sin conexión',
  ],
  'config.conta.dias_offline.outros': [
    '{n} dias de uso sem conexão',
    '{n} days of offline use',
    '{n} días de uso sin conexión',
  ],
  'config.conta.alerta.offline_titulo': [
    'O portal está fora de alcance',
    'The portal is out of reach',
    'El portal está fuera de alcance',
  ],
  'config.conta.alerta.offline_texto': [
    'Você pode continuar assim por {dias}. Depois disso, será preciso entrar de novo, com internet.',
    'You can go on like this for {dias}. After that you will have to sign in again, with internet.',
    'Puede seguir así durante {dias}. Después tendrá que iniciar sesión de nuevo, con internet.',
  ],
  'config.conta.alerta.online_titulo': [
    'Tudo certo com a sessão',
    'Your session is in order',
    'Su sesión está en orden',
  ],
  'config.conta.alerta.online_texto': [
    'Se a internet faltar, você continua trabalhando pelos dias indicados acima.',
    'Should the internet fail, you can go on working for the days given above.',
    'Si falla internet, puede seguir trabajando durante los días indicados arriba.',
  ],
  'config.conta.acao.revalidar': ['Verificar agora', 'Check now', 'Verificar ahora'],
  'config.conta.acao.revalidar_dica': [
    'Perguntar ao portal se a sessão continua valendo',
    'Ask the portal whether the session still holds',
    'Preguntar al portal si la sesión sigue vigente',
  ],
  'config.conta.acao.sair': ['Sair da conta', 'Sign out', 'Cerrar sesión'],
  'config.conta.acao.sair_dica': [
    'Encerrar a sessão neste computador',
    'End the session on this computer',
    'Terminar la sesión en este equipo',
  ],
  'config.conta.nota_acesso': [
    'Sair não apaga nada: dados, execuções e projetos ficam neste computador.',
    'Signing out deletes nothing: data, runs and projects stay on this computer.',
    'Cerrar sesión no borra nada: datos, ejecuciones y proyectos quedan en este equipo.',
  ],
  'config.conta.sair.titulo': ['Sair da conta?', 'Sign out?', '¿Cerrar sesión?'],
  'config.conta.sair.mensagem': [
    'Os documentos abertos são fechados. Para voltar, será preciso entrar de novo, com internet.',
    'Open documents are closed. To come back you will have to sign in again, with internet.',
    'Los documentos abiertos se cierran. Para volver tendrá que iniciar sesión de nuevo, con internet.',
  ],

  'config.conta.endereco.titulo': ['Endereço do portal', 'Portal address', 'Dirección del portal'],
  'config.conta.endereco.descricao': [
    'O portal guarda a sua conta. Mude o endereço só se a sua instituição tiver um portal próprio.',
    'The portal keeps your account. Change its address only if your institution has a portal of its own.',
    'El portal guarda su cuenta. Cambie la dirección solo si su institución tiene un portal propio.',
  ],
  'config.conta.endereco.rotulo': ['Endereço', 'Address', 'Dirección'],
  'config.conta.endereco.aria': ['Endereço do portal', 'Portal address', 'Dirección del portal'],
  'config.conta.endereco.dica': [
    'Completo, com https:// no começo.',
    'In full, beginning with https://.',
    'Completa, con https:// al principio.',
  ],
  'config.conta.endereco.testar': ['Testar', 'Test', 'Probar'],
  'config.conta.endereco.testar_dica': [
    'Ver se há um portal neste endereço',
    'See whether there is a portal at this address',
    'Ver si hay un portal en esta dirección',
  ],
  'config.conta.endereco.salvar_dica': [
    'Usar este endereço de agora em diante',
    'Use this address from now on',
    'Usar esta dirección de ahora en adelante',
  ],
  'config.conta.endereco.vazio': [
    'Escreva o endereço do portal.',
    'Enter the portal address.',
    'Escriba la dirección del portal.',
  ],
  'config.conta.endereco.invalido': [
    'Isto não é um endereço da web. Escreva-o completo, como https://portal.exemplo.br.',
    'This is not a web address. Write it in full, like https://portal.example.org.',
    'Esto no es una dirección web. Escríbala completa, como https://portal.ejemplo.org.',
  ],
  'config.conta.endereco.recusado': [
    'O endereço não foi salvo, e o anterior continua valendo. Confira-o e tente de novo.',
    'The address was not saved, and the previous one still applies. Check it and try again.',
    'La dirección no se guardó, y la anterior sigue vigente. Revísela e inténtelo de nuevo.',
  ],
  'config.conta.endereco.salvo_titulo': [
    'Endereço do portal salvo',
    'Portal address saved',
    'Dirección del portal guardada',
  ],
  'config.conta.endereco.salvo_msg': [
    'O portal agora é {servidor}.',
    'The portal is now {servidor}.',
    'El portal ahora es {servidor}.',
  ],
  'config.conta.endereco.ok_titulo': ['O portal respondeu', 'The portal answered', 'El portal respondió'],
  'config.conta.endereco.ok_com_versao': [
    '{servidor}, versão {versao}.',
    '{servidor}, version {versao}.',
    '{servidor}, versión {versao}.',
  ],
  'config.conta.endereco.ok_sem_versao': [
    '{servidor} pode ser usado.',
    '{servidor} can be used.',
    '{servidor} se puede usar.',
  ],
  'config.conta.endereco.falha_titulo': [
    'O portal não respondeu',
    'The portal did not answer',
    'El portal no respondió',
  ],
  'config.conta.endereco.falha_nota': [
    'Testar não muda o endereço em uso.',
    'Testing does not change the address in use.',
    'Probar no cambia la dirección en uso.',
  ],
  'config.conta.endereco.troca_titulo': [
    'O endereço ainda não foi salvo',
    'The address is not saved yet',
    'La dirección aún no se ha guardado',
  ],
  'config.conta.endereco.troca_texto': [
    'O portal em uso ainda é {servidor}. Uma sessão vale só no portal em que foi aberta: para usar outro, salve o endereço, saia e entre com uma conta de lá.',
    'The portal in use is still {servidor}. A session holds only at the portal where it was opened: to use another, save its address, sign out and sign in with an account there.',
    'El portal en uso sigue siendo {servidor}. Una sesión vale solo en el portal donde se abrió: para usar otro, guarde la dirección, cierre sesión e iníciela con una cuenta de allí.',
  ],

  'config.conta.toast.encerrada_titulo': ['A sessão terminou', 'The session has ended', 'La sesión terminó'],
  'config.conta.toast.encerrada_msg': ['Entre de novo.', 'Sign in again.', 'Inicie sesión de nuevo.'],
  'config.conta.toast.offline_titulo': [
    'O portal está fora de alcance',
    'The portal is out of reach',
    'El portal está fuera de alcance',
  ],
  'config.conta.toast.offline_msg': ['Você ainda tem {dias}.', 'You still have {dias}.', 'Aún tiene {dias}.'],
  'config.conta.toast.revalidada_titulo': ['Sessão verificada', 'Session checked', 'Sesión verificada'],
  'config.conta.toast.revalidada_msg': [
    'O portal a confirmou em {quando}.',
    'The portal confirmed it on {quando}.',
    'El portal la confirmó el {quando}.',
  ],
  'config.conta.toast.revalidar_erro': [
    'Não foi possível verificar a sessão',
    'Could not check the session',
    'No se pudo verificar la sesión',
  ],
})
