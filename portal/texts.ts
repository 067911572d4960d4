import type { Text } from './language'

/** What the interface's requests are told when something is refused. */
export const REFUSALS = {
  badCredentials: [
    'E-mail ou senha incorretos.',
    'Wrong e-mail or password.',
    'Correo o contraseña incorrectos.',
  ],
  tooManyAttempts: [
    'Muitas senhas erradas seguidas. Aguarde 15 minutos e tente de novo.',
    'Too many wrong passwords in a row. Wait 15 minutes and try again.',
    'Demasiadas contraseñas incorrectas seguidas. Espere 15 minutos y vuelva a intentarlo.',
  ],
  sessionEnded: [
    'A sessão terminou. Entre novamente.',
    'The session has ended. Sign in again.',
    'La sesión ha terminado. Vuelva a entrar.',
  ],
  badData: [
    'Os dados enviados não têm a forma esperada.',
    'The data sent do not have the expected form.',
    'Los datos enviados no tienen la forma esperada.',
  ],
  notJson: [
    'Este endereço só aceita dados em JSON.',
    'This address only accepts JSON data.',
    'Esta dirección solo acepta datos en JSON.',
  ],
  tooLarge: [
    'Os dados enviados são grandes demais.',
    'The data sent are too large.',
    'Los datos enviados son demasiado grandes.',
  ],
  notFound: [
    'Este endereço não existe no portal.',
    'This address does not exist on the portal.',
    'Esta dirección no existe en el portal.',
  ],
  wrongMethod: [
    'Este endereço não aceita esse tipo de pedido.',
    'This address does not accept that kind of request.',
    'Esta dirección no acepta ese tipo de petición.',
  ],
  fromBrowser: [
    'Este endereço é reservado ao aplicativo Trevalion Lumacrest.',
    'This address is reserved for the Trevalion Lumacrest application.',
    'Esta dirección está reservada a la aplicación Trevalion Lumacrest.',
  ],
  foreignHost: [
    'O portal só atende pelo seu próprio endereço neste computador.',
    'The portal only answers at its own address on this computer.',
    'El portal solo responde en su propia dirección en este equipo.',
  ],
  noAssistant: [
    'O assistente não está configurado neste portal.',
    'The assistant is not set up on this portal.',
    'El asistente no está configurado en este portal.',
  ],
  failed: [
    'O portal não conseguiu concluir o pedido. O motivo está no terminal em que ele foi iniciado.',
    'The portal could not complete the request. The reason is in the terminal it was started from.',
    'El portal no pudo completar la petición. El motivo está en el terminal desde el que se inició.',
  ],
} satisfies Record<string, Text>

/** What stands on the pages. */
export const PAGES = {
  portal: ['Portal', 'Portal', 'Portal'],
  homeTitle: ['Portal deste computador', 'This computer’s portal', 'Portal de este equipo'],
  homeText: [
    'Guarda as contas de quem usa o Trevalion Lumacrest aqui e o histórico de cada uma. Nada sai deste computador.',
    'It keeps the accounts of the people who use Trevalion Lumacrest here, and the history of each. Nothing leaves this computer.',
    'Guarda las cuentas de quienes usan Trevalion Lumacrest aquí y el historial de cada una. Nada sale de este equipo.',
  ],
  account: ['Minha conta', 'My account', 'Mi cuenta'],
  history: ['Histórico', 'History', 'Historial'],
  documentation: ['Documentação', 'Documentation', 'Documentación'],
  contact: ['Contato', 'Contact', 'Contacto'],

  signUp: ['Criar conta', 'Create account', 'Crear cuenta'],
  signUpText: [
    'Com ela você entra no Trevalion Lumacrest. A conta fica só neste computador.',
    'You sign in to Trevalion Lumacrest with it. The account stays on this computer only.',
    'Con ella entra en Trevalion Lumacrest. La cuenta se queda solo en este equipo.',
  ],
  haveAccount: ['Já tenho conta', 'I have an account', 'Ya tengo cuenta'],
  signIn: ['Entrar', 'Sign in', 'Entrar'],
  signOut: ['Sair', 'Sign out', 'Salir'],
  name: ['Nome', 'Name', 'Nombre'],
  email: ['E-mail', 'E-mail', 'Correo electrónico'],
  password: ['Senha', 'Password', 'Contraseña'],
  passwordHint: [
    'De 8 a 256 caracteres. Não há como recuperá-la: anote-a em lugar seguro.',
    '8 to 256 characters. It cannot be recovered: keep a note of it in a safe place.',
    'De 8 a 256 caracteres. No se puede recuperar: anótela en un lugar seguro.',
  ],
  passwordAgain: ['Repita a senha', 'Repeat the password', 'Repita la contraseña'],
  institution: ['Instituição', 'Institution', 'Institución'],
  researchArea: ['Área de pesquisa', 'Research area', 'Área de investigación'],
  optional: ['opcional', 'optional', 'opcional'],
  created: ['Conta criada', 'Account created', 'Cuenta creada'],
  createdText: [
    'Volte ao Trevalion Lumacrest e entre com este e-mail e a senha que você escolheu:',
    'Go back to Trevalion Lumacrest and sign in with this e-mail and the password you chose:',
    'Vuelva a Trevalion Lumacrest y entre con este correo y la contraseña que eligió:',
  ],
  since: ['Conta criada em', 'Account created on', 'Cuenta creada el'],

  searches: ['Buscas', 'Searches', 'Búsquedas'],
  downloads: ['Downloads', 'Downloads', 'Descargas'],
  noSearches: ['Nenhuma busca até agora.', 'No searches yet.', 'Ninguna búsqueda por ahora.'],
  noDownloads: ['Nenhum download até agora.', 'No downloads yet.', 'Ninguna descarga por ahora.'],
  when: ['Quando', 'When', 'Cuándo'],
  query: ['Busca', 'Search', 'Búsqueda'],
  modality: ['Modalidade', 'Modality', 'Modalidad'],
  results: ['Resultados', 'Results', 'Resultados'],
  dataset: ['Base', 'Dataset', 'Base de datos'],
  file: ['Arquivo', 'File', 'Archivo'],

  documentationText: [
    'Como começar com o Trevalion Lumacrest:',
    'How to start with Trevalion Lumacrest:',
    'Cómo empezar con Trevalion Lumacrest:',
  ],
  step1: [
    'Crie uma conta neste portal e entre com ela no aplicativo.',
    'Create an account on this portal and sign in to the application with it.',
    'Cree una cuenta en este portal y entre con ella en la aplicación.',
  ],
  step2: [
    'Em “Explorar”, encontre uma base pública e baixe-a; ou traga os seus próprios arquivos em “Meus dados”.',
    'Under “Explore”, find a public dataset and download it; or bring your own files under “My data”.',
    'En “Explorar”, encuentre una base pública y descárguela; o traiga sus propios archivos en “Mis datos”.',
  ],
  step3: [
    'Abra imagens e sinais no visualizador e rode as análises no laboratório. Cada execução fica em “Resultados”.',
    'Open images and signals in the viewer and run the analyses in the lab. Every run is kept under “Results”.',
    'Abra imágenes y señales en el visor y ejecute los análisis en el laboratorio. Cada ejecución queda en “Resultados”.',
  ],
  documentationMore: [
    'O arquivo README.md, na pasta do aplicativo, conta o resto.',
    'The file README.md in the application’s folder tells the rest.',
    'El archivo README.md, en la carpeta de la aplicación, cuenta el resto.',
  ],
  contactText: [
    'Este portal roda no seu próprio computador e não tem uma equipe por trás. Para dúvidas sobre o aplicativo, procure quem cuida dele no seu laboratório.',
    'This portal runs on your own computer and has no staff behind it. With questions about the application, turn to whoever looks after it in your lab.',
    'Este portal funciona en su propio equipo y no tiene personal detrás. Si tiene dudas sobre la aplicación, consulte a quien la mantiene en su laboratorio.',
  ],
  back: ['Voltar ao início', 'Back to the start', 'Volver al inicio'],
} satisfies Record<string, Text>

/** What is wrong with a form, by the field it belongs to. */
export const MISTAKES = {
  nameMissing: ['Escreva o seu nome.', 'Enter your name.', 'Escriba su nombre.'],
  emailForm: [
    'Escreva um e-mail completo, como nome@laboratorio.br.',
    'Enter a complete e-mail address, like name@lab.org.',
    'Escriba un correo completo, como nombre@laboratorio.es.',
  ],
  emailTaken: [
    'Já existe uma conta com este e-mail.',
    'There is already an account with this e-mail.',
    'Ya existe una cuenta con este correo.',
  ],
  passwordLength: [
    'A senha precisa ter de 8 a 256 caracteres.',
    'The password must have 8 to 256 characters.',
    'La contraseña debe tener de 8 a 256 caracteres.',
  ],
  passwordsDiffer: [
    'As duas senhas são diferentes.',
    'The two passwords differ.',
    'Las dos contraseñas son distintas.',
  ],
  formExpired: [
    'Este formulário já foi usado ou ficou aberto por muito tempo. Confira os dados e envie de novo.',
    'This form was already used or was open for too long. Check the data and send it again.',
    'Este formulario ya se usó o estuvo abierto demasiado tiempo. Revise los datos y envíelo de nuevo.',
  ],
} satisfies Record<string, Text>
