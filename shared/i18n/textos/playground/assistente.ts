import { textos } from '../../familia'

/** Asking for R code. What goes and what doesn't is what an ethics committee will read. */
export default textos({
  'playground.assistente.subtitulo': [
    'Diga o que quer calcular. O código volta aqui, para você ler antes de usar: nada roda sozinho.',
    'Say what you want to compute. The code comes back here for you to read before using it: nothing runs by itself.',
    'Diga qué quiere calcular. El código vuelve aquí para que lo lea antes de usarlo: nada se ejecuta solo.',
  ],
  'playground.assistente.status.verificando': [
    'Perguntando ao portal…',
    'Asking the portal…',
    'Consultando el portal…',
  ],
  'playground.assistente.status.falhou': [
    'Não deu para saber se há um assistente',
    'Whether there is an assistant could not be found out',
    'No se pudo saber si hay un asistente',
  ],
  'playground.assistente.status.indisponivel': [
    'O assistente não está disponível',
    'The assistant is not available',
    'El asistente no está disponible',
  ],
  'playground.assistente.status.sem_motivo': [
    'O portal não disse por quê. Tudo o mais no Playground funciona sem ele.',
    'The portal did not say why. Everything else in the Playground works without it.',
    'El portal no dijo por qué. Todo lo demás en el Playground funciona sin él.',
  ],
  'playground.assistente.status.provedor': [
    '{provedor} · {modelo}',
    '{provedor} · {modelo}',
    '{provedor} · {modelo}',
  ],

  'playground.assistente.pasta.secao': ['Seus dados', 'Your data', 'Sus datos'],
  'playground.assistente.pasta.texto': [
    'Com o resumo de uma pasta, o código já sai com os nomes dos seus arquivos e colunas.',
    'With the summary of a folder, the code comes with the names of your files and columns.',
    'Con el resumen de una carpeta, el código ya sale con los nombres de sus archivos y columnas.',
  ],
  'playground.assistente.pasta.escolher': ['Escolher uma pasta', 'Choose a folder', 'Elegir una carpeta'],
  'playground.assistente.pasta.dialogo': [
    'Pasta que o assistente pode conhecer',
    'Folder that the assistant may know',
    'Carpeta que el asistente puede conocer',
  ],
  'playground.assistente.pasta.trocar': ['Trocar', 'Change', 'Cambiar'],
  'playground.assistente.pasta.remover': ['Esquecer', 'Forget', 'Olvidar'],
  'playground.assistente.pasta.lendo': [
    'Lendo os cabeçalhos dos arquivos…',
    'Reading the headers of the files…',
    'Leyendo los encabezados de los archivos…',
  ],
  'playground.assistente.pasta.erro': [
    'A pasta não pôde ser lida',
    'The folder could not be read',
    'No se pudo leer la carpeta',
  ],
  'playground.assistente.pasta.arquivos.um': ['{n} arquivo', '{n} file', '{n} archivo'],
  'playground.assistente.pasta.arquivos.outros': ['{n} arquivos', '{n} files', '{n} archivos'],
  'playground.assistente.pasta.bids': ['BIDS: {detalhe}', 'BIDS: {detalhe}', 'BIDS: {detalhe}'],
  'playground.assistente.pasta.bids_sujeitos.um': ['{n} participante', '{n} participant', '{n} participante'],
  'playground.assistente.pasta.bids_sujeitos.outros': [
    '{n} participantes',
    '{n} participants',
    '{n} participantes',
  ],
  'playground.assistente.pasta.bids_sessoes.um': ['{n} sessão', '{n} session', '{n} sesión'],
  'playground.assistente.pasta.bids_sessoes.outros': ['{n} sessões', '{n} sessions', '{n} sesiones'],
  'playground.assistente.pasta.amostrado': [
    'A pasta é grande: o resumo fala só de uma parte dela.',
    'The folder is large: the summary tells of a part of it only.',
    'La carpeta es grande: el resumen solo habla de una parte.',
  ],

  'playground.assistente.privacidade.nivel.estrutura': [
    'Vai só a estrutura',
    'Only the structure is sent',
    'Solo se envía la estructura',
  ],
  'playground.assistente.privacidade.nivel.completo': [
    'Vão valores das tabelas',
    'Values of the tables are sent',
    'Se envían valores de las tablas',
  ],
  'playground.assistente.privacidade.trocar': ['Mudar', 'Change', 'Cambiar'],
  'playground.assistente.privacidade.ver': ['Ver o que vai', 'See what is sent', 'Ver lo que se envía'],
  'playground.assistente.privacidade.vai.estrutura': [
    'Vão o seu pedido e, da pasta escolhida, os nomes e tamanhos dos arquivos, as dimensões de imagens e sinais e os nomes das colunas. Nenhum valor das tabelas.',
    'Sent are your request and, of the chosen folder, the names and sizes of the files, the dimensions of images and signals and the names of columns. No value of the tables.',
    'Se envían su pedido y, de la carpeta elegida, los nombres y tamaños de los archivos, las dimensiones de imágenes y señales y los nombres de las columnas. Ningún valor de las tablas.',
  ],
  'playground.assistente.privacidade.vai.completo': [
    'Além da estrutura, vão as primeiras linhas de cada tabela e os valores, faixas e níveis de suas colunas. Antes de cada envio, o aplicativo mostra a lista e pergunta.',
    'Besides the structure, the first lines of each table are sent, and the values, ranges and levels of its columns. Before each request the application shows the list and asks.',
    'Además de la estructura, se envían las primeras líneas de cada tabla y los valores, rangos y niveles de sus columnas. Antes de cada envío, la aplicación muestra la lista y pregunta.',
  ],
  'playground.assistente.privacidade.nunca': [
    'Os voxels das imagens, as amostras dos sinais e o caminho completo da pasta não entram no resumo.',
    'The voxels of images, the samples of signals and the full path of the folder are not part of the summary.',
    'Los vóxeles de las imágenes, las muestras de las señales y la ruta completa de la carpeta no forman parte del resumen.',
  ],
  'playground.assistente.privacidade.engenharia': [
    'Um pedido em que o aplicativo reconhece CPF, nome de paciente do DICOM, data de nascimento, prontuário ou valores de uma coluna de identificação não é enviado.',
    'A request in which the application recognises a Brazilian CPF number, a DICOM patient name, a date of birth, a medical record number or values of an identifying column is not sent.',
    'Un pedido en el que la aplicación reconoce un número de CPF, un nombre de paciente de DICOM, una fecha de nacimiento, una historia clínica o valores de una columna de identificación no se envía.',
  ],
  'playground.assistente.privacidade.limites': [
    'Nomes, telefones e e-mails escritos no pedido ou no código não são reconhecidos: não os escreva. Dos nomes de arquivos vão só as palavras curtas e as que o aplicativo ou os títulos das colunas usam; as outras vão como “‹1›”. “Melhorar o do editor” e “Preparar análise” enviam também o código, com os caminhos que houver nele.',
    "Names, telephone numbers and e-mail addresses written in the request or in the code are not recognised: don't write them. Of file names only short words are sent and those that the application or the column headings use; the others go as “‹1›”. “Improve the editor's” and “Prepare analysis” also send the code, with any paths in it.",
    'Los nombres, teléfonos y correos escritos en el pedido o en el código no se reconocen: no los escriba. De los nombres de archivos van solo las palabras cortas y las que usan la aplicación o los títulos de las columnas; las demás van como “‹1›”. “Mejorar el del editor” y “Preparar análisis” envían también el código, con las rutas que contenga.',
  ],
  'playground.assistente.privacidade.titulo': [
    'O que vai com o pedido',
    'What goes with the request',
    'Qué va con el pedido',
  ],
  'playground.assistente.privacidade.pasta': [
    'Da pasta vai só o nome, “{nome}”',
    'Of the folder only the name goes, “{nome}”',
    'De la carpeta solo va el nombre, “{nome}”',
  ],
  'playground.assistente.privacidade.listados.um': [
    '{n} arquivo listado',
    '{n} file listed',
    '{n} archivo listado',
  ],
  'playground.assistente.privacidade.listados.outros': [
    '{n} arquivos listados',
    '{n} files listed',
    '{n} archivos listados',
  ],
  'playground.assistente.privacidade.arquivos': ['Arquivos', 'Files', 'Archivos'],
  'playground.assistente.privacidade.tabelas': ['Tabelas', 'Tables', 'Tablas'],
  'playground.assistente.privacidade.sem_colunas': [
    'Nenhuma tabela com linha de títulos.',
    'No table with a header row.',
    'Ninguna tabla con fila de títulos.',
  ],
  'playground.assistente.privacidade.amostra': [
    'Linhas das tabelas',
    'Lines of the tables',
    'Líneas de las tablas',
  ],
  'playground.assistente.privacidade.amostra_nota': [
    'Estas linhas vão como estão. Confira se nada nelas identifica alguém.',
    'These lines go as they are. Check that nothing in them identifies anybody.',
    'Estas líneas van tal como están. Compruebe que nada en ellas identifique a alguien.',
  ],
  'playground.assistente.privacidade.rodape.estrutura': [
    'Nenhum valor sai das tabelas: vão os nomes das colunas, como acima. O nível se muda em Configurações, Aparência.',
    'No value leaves the tables: the names of columns go, as above. The level is changed in Settings, Appearance.',
    'Ningún valor sale de las tablas: van los nombres de las columnas, como arriba. El nivel se cambia en Configuración, Apariencia.',
  ],
  'playground.assistente.privacidade.rodape.completo': [
    'Vão valores das suas tabelas, como acima. Use este nível só com dados já desidentificados; ele se muda em Configurações, Aparência.',
    'Values of your tables go, as above. Use this level only with data already de-identified; it is changed in Settings, Appearance.',
    'Van valores de sus tablas, como arriba. Use este nivel solo con datos ya desidentificados; se cambia en Configuración, Apariencia.',
  ],

  'playground.assistente.pedido.rotulo': ['Pedido', 'Request', 'Pedido'],
  'playground.assistente.pedido.dica': [
    'Ctrl Enter também envia. Cite os objetos pelo nome.',
    'Ctrl Enter sends it too. Name the objects.',
    'Ctrl Enter también lo envía. Cite los objetos por su nombre.',
  ],
  'playground.assistente.pedido.exemplo': [
    'Ex.: compare o volume de lesão entre os grupos',
    'E.g. compare lesion volume between the groups',
    'Ej.: compare el volumen de lesión entre los grupos',
  ],
  'playground.assistente.pedido.vazio': [
    'Escreva o que o código deve fazer.',
    'Write what the code should do.',
    'Escriba qué debe hacer el código.',
  ],
  'playground.assistente.acao.gerar': ['Pedir código', 'Ask for code', 'Pedir código'],
  'playground.assistente.acao.gerar.dica': [
    'Envia o pedido e o resumo da pasta, sem o código do editor',
    "Sends the request and the folder's summary, without the editor's code",
    'Envía el pedido y el resumen de la carpeta, sin el código del editor',
  ],
  'playground.assistente.acao.melhorar': [
    'Melhorar o do editor',
    "Improve the editor's",
    'Mejorar el del editor',
  ],
  'playground.assistente.acao.melhorar.dica': [
    'Envia também o código do editor, com os caminhos escritos nele',
    "Also sends the editor's code, with the paths written in it",
    'Envía también el código del editor, con las rutas escritas en él',
  ],
  'playground.assistente.acao.melhorar.sem_codigo': [
    'O editor está vazio: não há o que melhorar.',
    'The editor is empty: there is nothing to improve.',
    'El editor está vacío: no hay nada que mejorar.',
  ],
  'playground.assistente.acao.indisponivel': [
    'O portal não oferece um assistente agora',
    'The portal offers no assistant now',
    'El portal no ofrece un asistente ahora',
  ],
  'playground.assistente.acao.inserir': [
    'Inserir no cursor',
    'Insert at the cursor',
    'Insertar en el cursor',
  ],
  'playground.assistente.acao.inserir.dica': [
    'Põe o código no editor; quem o executa é você',
    'Puts the code into the editor; it is you who runs it',
    'Pone el código en el editor; quien lo ejecuta es usted',
  ],
  'playground.assistente.acao.substituir': [
    'Substituir o editor',
    'Replace the editor',
    'Reemplazar el editor',
  ],
  'playground.assistente.acao.substituir.dica': [
    'Troca todo o texto do editor; Ctrl Z o traz de volta',
    'Replaces all text in the editor; Ctrl Z brings it back',
    'Reemplaza todo el texto del editor; Ctrl Z lo recupera',
  ],
  'playground.assistente.acao.descartar': ['Descartar', 'Discard', 'Descartar'],
  'playground.assistente.erro.titulo': ['Pedido não atendido', 'Request not fulfilled', 'Pedido no atendido'],

  'playground.assistente.resposta.secao': ['Proposta', 'Proposal', 'Propuesta'],
  'playground.assistente.resposta.origem': [
    '{provedor} · {modelo}',
    '{provedor} · {modelo}',
    '{provedor} · {modelo}',
  ],
  'playground.assistente.resposta.revisar': [
    'Leia antes de executar: o código pode estar errado, e roda com acesso aos seus arquivos.',
    'Read it before you run it: the code may be wrong, and it runs with access to your files.',
    'Léalo antes de ejecutarlo: el código puede estar mal, y se ejecuta con acceso a sus archivos.',
  ],
  'playground.assistente.resposta.explicacao': ['Como funciona', 'How it works', 'Cómo funciona'],
  'playground.assistente.resposta.pacotes': ['Pacotes', 'Packages', 'Paquetes'],
  'playground.assistente.resposta.avisos': ['Atenção', 'Mind', 'Atención'],

  'playground.assistente.card.secao': [
    'Guardar como análise',
    'Keep as an analysis',
    'Guardar como análisis',
  ],
  'playground.assistente.card.texto': [
    'O assistente transforma o código do editor em uma análise da Biblioteca, com parâmetros e ajuda.',
    "The assistant turns the editor's code into an analysis of the Library, with parameters and help.",
    'El asistente convierte el código del editor en un análisis de la Biblioteca, con parámetros y ayuda.',
  ],
  'playground.assistente.card.salvar_card': ['Preparar análise', 'Prepare analysis', 'Preparar análisis'],
  'playground.assistente.card.salvar_card.dica': [
    'Envia o código do editor, com os caminhos escritos nele',
    "Sends the editor's code, with the paths written in it",
    'Envía el código del editor, con las rutas escritas en él',
  ],
  'playground.assistente.card.editor_vazio': [
    'Escreva primeiro o código no editor.',
    'Write the code in the editor first.',
    'Escriba primero el código en el editor.',
  ],
  'playground.assistente.card.pedido_padrao': [
    'Transforme este código em um cartão de análise, com parâmetros, textos de ajuda e resultados rotulados.',
    'Turn this code into an analysis card, with parameters, help texts and labelled results.',
    'Convierta este código en una tarjeta de análisis, con parámetros, textos de ayuda y resultados rotulados.',
  ],
  'playground.assistente.card.titulo': [
    'Guardar como análise',
    'Keep as an analysis',
    'Guardar como análisis',
  ],
  'playground.assistente.card.confira': [
    'Confira antes de guardar. A análise aparece na Biblioteca, onde o código ainda pode ser mudado.',
    'Check before you keep it. The analysis appears in the Library, where its code can still be changed.',
    'Revise antes de guardar. El análisis aparece en la Biblioteca, donde el código aún se puede cambiar.',
  ],
  'playground.assistente.card.campo_titulo': ['Título', 'Title', 'Título'],
  'playground.assistente.card.campo_resumo': ['Resumo', 'Summary', 'Resumen'],
  'playground.assistente.card.campo_codigo': ['Código', 'Code', 'Código'],
  'playground.assistente.card.salvar': ['Guardar análise', 'Keep analysis', 'Guardar análisis'],
  'playground.assistente.card.toast.salvo': ['Análise guardada', 'Analysis kept', 'Análisis guardado'],
  'playground.assistente.card.toast.salvo_msg': [
    '“{titulo}” está na Biblioteca.',
    '“{titulo}” is in the Library.',
    '“{titulo}” está en la Biblioteca.',
  ],
  'playground.assistente.card.toast.erro': [
    'A análise não foi guardada',
    'The analysis was not kept',
    'El análisis no se guardó',
  ],

  'playground.assistente.toast.pasta_erro': [
    'A escolha da pasta falhou',
    'Choosing the folder failed',
    'Falló la elección de la carpeta',
  ],
  'playground.assistente.toast.inserido': ['Código no editor', 'Code in the editor', 'Código en el editor'],
  'playground.assistente.toast.inserido_msg': [
    'Está no cursor. Leia e execute quando quiser.',
    'It stands at the cursor. Read it, and run it when you like.',
    'Está en el cursor. Léalo y ejecútelo cuando quiera.',
  ],
  'playground.assistente.toast.substituido': ['Editor substituído', 'Editor replaced', 'Editor reemplazado'],
  'playground.assistente.toast.substituido_msg': [
    'Ctrl Z traz o texto anterior de volta.',
    'Ctrl Z brings the earlier text back.',
    'Ctrl Z recupera el texto anterior.',
  ],
  'playground.assistente.toast.espera_msg': [
    'O editor ainda abria: o código está no texto dele.',
    'The editor was still opening: the code is in its text.',
    'El editor aún se abría: el código está en su texto.',
  ],
})
