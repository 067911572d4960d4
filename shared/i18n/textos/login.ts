/*
 * Holds the wording of the sign-in screen in Portuguese, English and Spanish, from the form and
 * its field errors to the portal address dialog, the connection status and the toasts. It has no
 * logic of its own: one object literal goes to `textos`, and the result is the default export.
 * Each key leads to three strings whose language is told by position alone, so two strings swapped
 * within an entry would still compile and put a sentence under the wrong language. Names in
 * braces, such as `{versao}`, mark values that are not known here, and they read the same in all
 * three languages.
 */
import { textos } from '../familia'

/**
 * Keep `{servidor}` and `{versao}` unchanged when translating: they are names, not words, and must
 * match across an entry. Texts that state a version have a twin without one, such as
 * `portal_ok_versao` and `portal_ok_sem_versao`, so a portal whose version is unknown needs no
 * sentence with a gap. Some entries only read well together: `titulo_linha1` and `titulo_linha2`
 * are halves of one sentence, and the English "Create one" leans on the question in
 * `cadastro.pergunta`. Equal wording under two keys, as in `falha_titulo` and `portal_titulo`, is
 * stored twice, so changing one leaves the other as it was.
 */
export default textos({
  'login.acao.alterar_endereco': ['Alterar endereço', 'Change address', 'Cambiar dirección'],
  'login.acao.entrando': ['Entrando…', 'Signing in…', 'Entrando…'],
  'login.acao.entrar': ['Entrar', 'Sign in', 'Entrar'],
  'login.acao.testar_conexao': ['Testar conexão', 'Test connection', 'Probar conexión'],

  'login.cadastro.aviso': [
    'O cadastro abre no navegador e é gratuito para pesquisa.',
    'Registration opens in the browser and is free for research.',
    'El registro se abre en el navegador y es gratuito para investigación.',
  ],
  'login.cadastro.link': ['Criar no portal', 'Create one at the portal', 'Crear en el portal'],
  'login.cadastro.pergunta': ['Ainda não tem conta?', 'No account yet?', '¿Aún no tiene cuenta?'],

  'login.campo.email': ['E-mail', 'E-mail', 'Correo electrónico'],
  'login.campo.email_aria': ['E-mail da conta', 'Account e-mail', 'Correo electrónico de la cuenta'],
  'login.campo.email_placeholder': ['nome@instituicao.br', 'name@institution.org', 'nombre@institucion.org'],
  'login.campo.lembrar': [
    'Manter a sessão neste computador',
    'Stay signed in on this computer',
    'Mantener la sesión en este equipo',
  ],
  'login.campo.senha': ['Senha', 'Password', 'Contraseña'],
  'login.campo.senha_aria': ['Senha da conta', 'Account password', 'Contraseña de la cuenta'],
  'login.campo.senha_mostrar': ['Mostrar a senha', 'Show the password', 'Mostrar la contraseña'],
  'login.campo.senha_ocultar': ['Ocultar a senha', 'Hide the password', 'Ocultar la contraseña'],

  'login.endereco.acao_salvar': ['Salvar endereço', 'Save address', 'Guardar dirección'],
  'login.endereco.campo': ['Endereço', 'Address', 'Dirección'],
  'login.endereco.dica': [
    'Completo, com https:// no começo.',
    'In full, beginning with https://.',
    'Completa, con https:// al principio.',
  ],
  'login.endereco.erro_invalido': [
    'Isto não é um endereço da web. Escreva-o completo, como https://portal.exemplo.br.',
    'This is not a web address. Write it in full, like https://portal.example.org.',
    'Esto no es una dirección web. Escríbala completa, como https://portal.ejemplo.org.',
  ],
  'login.endereco.erro_recusado': [
    'O endereço não foi salvo. Confira-o e tente de novo.',
    'The address was not saved. Check it and try again.',
    'La dirección no se guardó. Revísela e inténtelo de nuevo.',
  ],
  'login.endereco.erro_vazio': [
    'Escreva o endereço do portal.',
    'Enter the portal address.',
    'Escriba la dirección del portal.',
  ],
  'login.endereco.explicacao': [
    'O portal guarda a sua conta. Se a sua instituição tem um próprio, peça o endereço a quem o administra.',
    'The portal keeps your account. If your institution has its own, ask whoever runs it for the address.',
    'El portal guarda su cuenta. Si su institución tiene uno propio, pida la dirección a quien lo administra.',
  ],
  'login.endereco.falha_titulo': [
    'O portal não respondeu',
    'The portal did not answer',
    'El portal no respondió',
  ],
  'login.endereco.ok_sem_versao': ['Pode salvar.', 'You can save it.', 'Puede guardarla.'],
  'login.endereco.ok_titulo': ['O portal respondeu', 'The portal answered', 'El portal respondió'],
  'login.endereco.ok_versao': ['Versão {versao}.', 'Version {versao}.', 'Versión {versao}.'],
  'login.endereco.titulo': ['Endereço do portal', 'Portal address', 'Dirección del portal'],
  'login.endereco.usar_oficial': ['Usar o padrão', 'Use the default', 'Usar la predeterminada'],

  'login.erro.credencial_titulo': ['Entrada recusada', 'Sign-in refused', 'Acceso rechazado'],
  'login.erro.geral_titulo': ['Não foi possível entrar', 'Could not sign in', 'No se pudo entrar'],
  'login.erro.portal_endereco': ['Endereço:', 'Address:', 'Dirección:'],
  'login.erro.portal_titulo': [
    'O portal não respondeu',
    'The portal did not answer',
    'El portal no respondió',
  ],

  'login.form.subtitulo': [
    'Com a sua conta em {servidor}',
    'With your account at {servidor}',
    'Con su cuenta en {servidor}',
  ],
  'login.form.titulo': ['Entrar', 'Sign in', 'Entrar'],

  'login.hero.descricao': [
    'Explore bases públicas, examine imagens e sinais, rode análises em R. Os seus dados ficam neste computador.',
    'Explore public datasets, examine images and signals, run analyses in R. Your data stay on this computer.',
    'Explore bases públicas, examine imágenes y señales, ejecute análisis en R. Sus datos quedan en este equipo.',
  ],
  'login.hero.titulo_linha1': ['Do dado bruto', 'From raw data', 'Del dato bruto'],
  'login.hero.titulo_linha2': [
    'ao resultado reprodutível.',
    'to reproducible results.',
    'al resultado reproducible.',
  ],

  'login.ilustracao.dica': [
    'Passe o cursor pelo córtex para ver as fibras.',
    'Move the pointer over the cortex to see the fibres.',
    'Pase el cursor por la corteza para ver las fibras.',
  ],
  'login.ilustracao.indisponivel': [
    'A ilustração não pôde ser carregada.',
    'The illustration could not be loaded.',
    'No se pudo cargar la ilustración.',
  ],
  'login.marca.subtitulo': [
    'Bancada de neuroimagem e sinais biomédicos',
    'Workbench for neuroimaging and biomedical signals',
    'Banco de trabajo de neuroimagen y señales biomédicas',
  ],

  'login.portal.acessivel': ['Portal acessível', 'Portal reachable', 'Portal accesible'],
  'login.portal.acessivel_versao': [
    'Portal acessível, versão {versao}',
    'Portal reachable, version {versao}',
    'Portal accesible, versión {versao}',
  ],
  'login.portal.botao_titulo': [
    'Alterar o endereço do portal',
    'Change the portal address',
    'Cambiar la dirección del portal',
  ],
  'login.portal.corrigir': ['Corrigir', 'Fix', 'Corregir'],
  'login.portal.corrigir_titulo': [
    'Alterar o endereço do portal',
    'Change the portal address',
    'Cambiar la dirección del portal',
  ],
  'login.portal.inacessivel': ['Portal inacessível', 'Portal unreachable', 'Portal inaccesible'],
  'login.portal.nao_verificado': ['Portal não verificado', 'Portal not checked', 'Portal no verificado'],
  'login.portal.testar': ['Testar', 'Test', 'Probar'],
  'login.portal.testar_titulo': [
    'Testar a conexão com o portal',
    'Test the connection to the portal',
    'Probar la conexión con el portal',
  ],
  'login.portal.verificando': ['Verificando o portal…', 'Checking the portal…', 'Verificando el portal…'],

  'login.rodape.creditos': [
    'Grupo de Pesquisas Solvane, Mivo, Ortessia, Vostra',
    'Solvane Research Group, Mivo, Ortessia, Vostra',
    'Grupo de Investigación Solvane, Mivo, Ortessia, Vostra',
  ],

  'login.selo.analises': ['Análises em R', 'Analyses in R', 'Análisis en R'],
  'login.selo.datasets': ['Bases públicas', 'Public datasets', 'Bases públicas'],
  'login.selo.visualizador': [
    'Volumes em três planos',
    'Volumes in three planes',
    'Volúmenes en tres planos',
  ],

  'login.sessao.entendi': ['Entendi', 'Got it', 'Entendido'],
  'login.sessao.titulo': ['A sessão terminou', 'The session has ended', 'La sesión terminó'],

  'login.toast.endereco_salvo': [
    'Endereço do portal salvo',
    'Portal address saved',
    'Dirección del portal guardada',
  ],
  'login.toast.navegador_erro': [
    'Não foi possível abrir o navegador',
    'Could not open the browser',
    'No se pudo abrir el navegador',
  ],
  'login.toast.nao_lembrada': [
    'A sessão vale só até fechar o aplicativo',
    'The session lasts only until you close the application',
    'La sesión dura solo hasta cerrar la aplicación',
  ],
  'login.toast.nao_lembrada_msg': [
    'Este computador não tem um cofre de senhas disponível, e nós não as guardamos de outro jeito.',
    'This computer has no password vault available, and we keep secrets in no other way.',
    'Este equipo no tiene un almacén de contraseñas disponible, y no las guardamos de otra forma.',
  ],
  'login.toast.portal_ok_sem_versao': [
    '{servidor} respondeu.',
    '{servidor} answered.',
    '{servidor} respondió.',
  ],
  'login.toast.portal_ok_versao': [
    '{servidor} respondeu, versão {versao}.',
    '{servidor} answered, version {versao}.',
    '{servidor} respondió, versión {versao}.',
  ],

  'login.validacao.email_invalido': [
    'Confira o e-mail: falta alguma parte, como em nome@instituicao.br.',
    'Check the e-mail: a part is missing, as in name@institution.org.',
    'Revise el correo: falta alguna parte, como en nombre@institucion.org.',
  ],
  'login.validacao.email_vazio': ['Escreva o seu e-mail.', 'Enter your e-mail.', 'Escriba su correo.'],
  'login.validacao.senha_incorreta': [
    'Confira a senha e tente de novo.',
    'Check the password and try again.',
    'Revise la contraseña e inténtelo de nuevo.',
  ],
  'login.validacao.senha_vazia': ['Escreva a sua senha.', 'Enter your password.', 'Escriba su contraseña.'],
})
