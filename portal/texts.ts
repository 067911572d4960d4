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

  studyLink: [
    'Como se faz um estudo, passo a passo',
    'How to do a study, step by step',
    'Cómo se hace un estudio, paso a paso',
  ],
  documentationText: [
    'O caminho de um estudo, dos seus arquivos ao pacote que outra pessoa pode conferir. Você entra no aplicativo com uma conta deste portal.',
    'The way of a study, from your files to the package that somebody else can check. You sign in to the application with an account on this portal.',
    'El camino de un estudio, de sus archivos al paquete que otra persona puede comprobar. Usted entra en la aplicación con una cuenta de este portal.',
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

/** The way of a study. Names in quotation marks are the application's own. */
export const STUDY: { title: Text; text: Text }[] = [
  {
    title: ['Importe', 'Import', 'Importe'],
    text: [
      'Em “Meus dados”, aperte “Importar pasta” e escolha a pasta com as suas imagens, sinais e tabelas. Nada é movido nem copiado. Bases públicas estão em “Explorar”.',
      'Under “My data”, press “Import folder” and choose the folder with your images, signals and tables. Nothing is moved or copied. Public datasets are under “Explore”.',
      'En “Mis datos”, pulse “Importar carpeta” y elija la carpeta con sus imágenes, señales y tablas. No se mueve ni se copia nada. Las bases públicas están en “Explorar”.',
    ],
  },
  {
    title: ['Olhe', 'Look', 'Mire'],
    text: [
      'Na aba “Arquivos”, clique em um exame e aperte “Abrir no visualizador”. Antes de medir, veja se ele está inteiro, na orientação certa e sem artefatos.',
      'On the “Files” tab, click a scan and press “Open in the viewer”. Before you measure, see that it is complete, the right way round and free of artefacts.',
      'En la pestaña “Archivos”, haga clic en un examen y pulse “Abrir en el visor”. Antes de medir, vea que esté completo, en la orientación correcta y sin artefactos.',
    ],
  },
  {
    title: ['Exclua', 'Exclude', 'Excluya'],
    text: [
      'Na aba “BIDS” de “Meus dados”, “Ir a Coortes” leva a “Montar coorte”, que reúne os participantes. Na aba “Exclusões”, diga quem fica de fora e por quê; na aba “Tabela da análise”, “Exportar tabela” grava a tabela sem essas pessoas. As imagens delas continuam na pasta: não as escolha no Laboratório.',
      'On the “BIDS” tab of “My data”, “Go to Cohorts” leads to “Build cohort”, which gathers the participants. On the “Exclusions” tab, say who is left out and why; on the “Analysis table” tab, “Export table” writes the table without them. Their images remain in the folder: do not choose them in the Lab.',
      'En la pestaña “BIDS” de “Mis datos”, “Ir a Cohortes” lleva a “Formar cohorte”, que reúne a los participantes. En la pestaña “Exclusiones”, diga quién queda fuera y por qué; en la pestaña “Tabla del análisis”, “Exportar tabla” guarda la tabla sin esas personas. Sus imágenes siguen en la carpeta: no las elija en el Laboratorio.',
    ],
  },
  {
    title: ['Analise', 'Analyse', 'Analice'],
    text: [
      'Em “Laboratório”, procure o método pelo nome, como teste t ou Bland-Altman. Escolha a tabela ou as imagens, diga quais colunas usar e aperte “Executar”. O que sai fica em “Resultados”, de onde um mapa se abre sobre o seu exame.',
      'Under “Lab”, look for the method by its name, such as t-test or Bland-Altman. Choose the table or the images, say which columns to use and press “Run”. What comes out is kept under “Results”, from where a map opens over its scan.',
      'En “Laboratorio”, busque el método por su nombre, como prueba t o Bland-Altman. Elija la tabla o las imágenes, diga qué columnas usar y pulse “Ejecutar”. Lo que sale queda en “Resultados”, desde donde un mapa se abre sobre su examen.',
    ],
  },
  {
    title: ['Repita', 'Repeat', 'Repita'],
    text: [
      'Em “Histórico”, na aba “Execuções”, “Repetir” roda a análise de novo com os mesmos arquivos e parâmetros e compara os dois resultados.',
      'Under “History”, on the “Runs” tab, “Repeat” runs the analysis again with the same files and parameters and compares the two results.',
      'En “Historial”, en la pestaña “Ejecuciones”, “Repetir” ejecuta el análisis de nuevo con los mismos archivos y parámetros y compara los dos resultados.',
    ],
  },
  {
    title: ['Empacote', 'Package', 'Empaquete'],
    text: [
      'Ali mesmo, “Gerar pacote” grava um arquivo ZIP com o necessário para outra pessoa conferir e repetir o trabalho. Os seus arquivos de entrada não vão nele: guarde-os.',
      'In the same place, “Write package” writes a ZIP file with what somebody else needs to check and repeat the work. Your input files are left out of it: keep them.',
      'Ahí mismo, “Generar paquete” guarda un archivo ZIP con lo necesario para que otra persona compruebe y repita el trabajo. Sus archivos de entrada no van en él: consérvelos.',
    ],
  },
]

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
