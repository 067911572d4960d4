import { textos } from '../../familia'

/** Asking the assistant for a new analysis. */
export default textos({
  'laboratorio.assistente.aba': ['Assistente', 'Assistant', 'Asistente'],
  'laboratorio.assistente.titulo': ['Assistente', 'Assistant', 'Asistente'],
  'laboratorio.assistente.subtitulo': [
    'Descreva o que quer saber dos seus dados e receba uma análise em R para revisar, salvar e executar.',
    'Describe what you want to know from your data and get an analysis in R to review, save and run.',
    'Describa qué quiere saber de sus datos y reciba un análisis en R para revisar, guardar y ejecutar.',
  ],
  'laboratorio.assistente.bloqueio.em_andamento': [
    'Um pedido está em andamento',
    'A request is in progress',
    'Hay un pedido en curso',
  ],
  'laboratorio.assistente.bloqueio.examinando': [
    'A pasta está sendo examinada',
    'The folder is being examined',
    'Se está examinando la carpeta',
  ],
  'laboratorio.assistente.bloqueio.indisponivel': [
    'O assistente não está disponível',
    'The assistant is not available',
    'El asistente no está disponible',
  ],
  'laboratorio.assistente.bloqueio.sem_pedido': [
    'Escreva o pedido',
    'Write the request',
    'Escriba el pedido',
  ],
  'laboratorio.assistente.bloqueio.verificando': [
    'Verificando se o assistente está disponível…',
    'Checking whether the assistant is available…',
    'Verificando si el asistente está disponible…',
  ],

  'laboratorio.assistente.status.erro': [
    'Não foi possível consultar o assistente',
    'The assistant could not be asked',
    'No se pudo consultar al asistente',
  ],
  'laboratorio.assistente.status.indisponivel.titulo': ['Indisponível', 'Not available', 'No disponible'],
  'laboratorio.assistente.status.indisponivel.texto': [
    'O portal não oferece o assistente agora. Tudo o mais no Laboratório funciona sem ele.',
    'The portal does not offer the assistant now. Everything else in the Lab works without it.',
    'El portal no ofrece el asistente ahora. Todo lo demás en el Laboratorio funciona sin él.',
  ],
  'laboratorio.assistente.status.modelo': [
    'Modelo que responde',
    'Model that answers',
    'Modelo que responde',
  ],
  'laboratorio.assistente.status.pronto': ['Disponível', 'Available', 'Disponible'],
  'laboratorio.assistente.status.reverificar': ['Verificar', 'Check', 'Verificar'],
  'laboratorio.assistente.status.verificando': ['Verificando…', 'Checking…', 'Verificando…'],

  'laboratorio.assistente.pasta.dialogo': [
    'Escolha a pasta com os dados',
    'Choose the folder with the data',
    'Elija la carpeta con los datos',
  ],
  'laboratorio.assistente.pasta.erro': [
    'A pasta não pôde ser examinada',
    'The folder could not be examined',
    'No se pudo examinar la carpeta',
  ],
  'laboratorio.assistente.pasta.escolher': ['Escolher pasta', 'Choose folder', 'Elegir carpeta'],
  'laboratorio.assistente.pasta.examinando': [
    'Examinando a pasta…',
    'Examining the folder…',
    'Examinando la carpeta…',
  ],
  'laboratorio.assistente.pasta.leitura': [
    'Opcional. O aplicativo resume a pasta aqui, e você vê o resumo antes de enviar.',
    'Optional. The application summarises the folder here, and you see the summary before sending.',
    'Opcional. La aplicación resume la carpeta aquí, y usted ve el resumen antes de enviar.',
  ],
  'laboratorio.assistente.pasta.reexaminar': ['Reexaminar', 'Re-examine', 'Reexaminar'],
  'laboratorio.assistente.pasta.seletor_erro': [
    'A pasta não pôde ser escolhida',
    'The folder could not be chosen',
    'No se pudo elegir la carpeta',
  ],
  'laboratorio.assistente.pasta.titulo': ['Seus dados', 'Your data', 'Sus datos'],
  'laboratorio.assistente.pasta.trocar': ['Trocar', 'Change', 'Cambiar'],
  'laboratorio.assistente.pasta.vazio': [
    'Nenhuma pasta escolhida: o pedido vai sozinho.',
    'No folder chosen: the request goes alone.',
    'Ninguna carpeta elegida: el pedido va solo.',
  ],

  'laboratorio.assistente.envio.amostrado.titulo': ['Resumo parcial', 'Partial summary', 'Resumen parcial'],
  'laboratorio.assistente.envio.amostrado.texto': [
    'A pasta é grande: alguns arquivos, colunas ou detalhes ficaram de fora.',
    'The folder is large: some files, columns or details were left out.',
    'La carpeta es grande: algunos archivos, columnas o detalles quedaron fuera.',
  ],
  'laboratorio.assistente.envio.arquivos.um': ['{n} arquivo', '{n} file', '{n} archivo'],
  'laboratorio.assistente.envio.arquivos.outros': ['{n} arquivos', '{n} files', '{n} archivos'],
  'laboratorio.assistente.envio.bids.titulo': [
    'Conjunto de dados BIDS',
    'BIDS dataset',
    'Conjunto de datos BIDS',
  ],
  'laboratorio.assistente.envio.bids.sessoes.um': ['{n} sessão', '{n} session', '{n} sesión'],
  'laboratorio.assistente.envio.bids.sessoes.outros': ['{n} sessões', '{n} sessions', '{n} sesiones'],
  'laboratorio.assistente.envio.bids.sujeitos.um': [
    '{n} participante',
    '{n} participant',
    '{n} participante',
  ],
  'laboratorio.assistente.envio.bids.sujeitos.outros': [
    '{n} participantes',
    '{n} participants',
    '{n} participantes',
  ],
  'laboratorio.assistente.envio.lista.mais': ['Mostrar os {n}', 'Show all {n}', 'Mostrar los {n}'],
  'laboratorio.assistente.envio.lista.menos': ['Mostrar menos', 'Show fewer', 'Mostrar menos'],
  'laboratorio.assistente.envio.lista.parcial': [
    '{mostrados} de {total} arquivos',
    '{mostrados} of {total} files',
    '{mostrados} de {total} archivos',
  ],
  'laboratorio.assistente.envio.lista.titulo': ['Arquivos', 'Files', 'Archivos'],
  'laboratorio.assistente.envio.nivel.completo.titulo': [
    'Vão a estrutura e amostras das tabelas',
    'Structure and samples of the tables are sent',
    'Se envían la estructura y muestras de las tablas',
  ],
  'laboratorio.assistente.envio.nivel.completo.texto': [
    'Nomes de arquivos e colunas, tipos, faixas de valores e as linhas de amostra abaixo.',
    'Names of files and columns, types, ranges of values and the sample rows below.',
    'Nombres de archivos y columnas, tipos, rangos de valores y las filas de muestra de abajo.',
  ],
  'laboratorio.assistente.envio.nivel.estrutura.titulo': [
    'Vai só a estrutura',
    'Only the structure is sent',
    'Solo se envía la estructura',
  ],
  'laboratorio.assistente.envio.nivel.estrutura.texto': [
    'Nomes de arquivos e colunas, tipos e tamanhos. Nenhum valor das tabelas.',
    'Names of files and columns, types and sizes. No value of the tables.',
    'Nombres de archivos y columnas, tipos y tamaños. Ningún valor de las tablas.',
  ],
  'laboratorio.assistente.envio.nivel.nunca': [
    'Imagens, sinais e os próprios arquivos nunca saem desta máquina. De seus nomes, palavras pouco comuns vão como “‹1›”.',
    'Images, signals and the files themselves never leave this machine. Of their names, uncommon words go as “‹1›”.',
    'Las imágenes, las señales y los propios archivos nunca salen de este equipo. De sus nombres, las palabras poco comunes van como “‹1›”.',
  ],
  'laboratorio.assistente.envio.nivel.trocar': ['Mudar', 'Change', 'Cambiar'],
  'laboratorio.assistente.envio.tabelas.amostra.titulo': [
    'Linhas de amostra',
    'Sample rows',
    'Filas de muestra',
  ],
  'laboratorio.assistente.envio.tabelas.amostra.nota': [
    'Estas linhas vão como estão. Confira se não identificam ninguém.',
    'These rows are sent as they are. Check that they identify nobody.',
    'Estas filas se envían tal como están. Compruebe que no identifiquen a nadie.',
  ],
  'laboratorio.assistente.envio.tabelas.nota.completo': [
    'Faixas, níveis e valores ausentes também vão no pedido.',
    'Ranges, levels and missing values also go with the request.',
    'Los rangos, los niveles y los valores ausentes también van en el pedido.',
  ],
  'laboratorio.assistente.envio.tabelas.nota.estrutura': [
    'Das tabelas vão só os nomes das colunas.',
    'Of the tables, only the column names are sent.',
    'De las tablas solo se envían los nombres de las columnas.',
  ],
  'laboratorio.assistente.envio.tabelas.titulo': ['Tabelas', 'Tables', 'Tablas'],
  'laboratorio.assistente.envio.tipos': ['Tipos de arquivo', 'Kinds of file', 'Tipos de archivo'],
  'laboratorio.assistente.envio.titulo': [
    'O que vai no pedido',
    'What the request carries',
    'Qué lleva el pedido',
  ],

  'laboratorio.assistente.pedido.ajuda': [
    'Diga o que comparar, em quais dados e o que espera ver no fim.',
    'Say what to compare, in which data, and what you expect to see at the end.',
    'Diga qué comparar, en qué datos y qué espera ver al final.',
  ],
  'laboratorio.assistente.pedido.demora': [
    'Costuma levar menos de um minuto.',
    'It usually takes less than a minute.',
    'Suele tardar menos de un minuto.',
  ],
  'laboratorio.assistente.pedido.erro': [
    'Pedido não atendido',
    'Request not fulfilled',
    'Pedido no atendido',
  ],
  'laboratorio.assistente.pedido.exemplo1': [
    'Compare o volume do hipocampo entre pacientes e controles, ajustando por idade e sexo.',
    'Compare hippocampal volume between patients and controls, adjusting for age and sex.',
    'Compare el volumen del hipocampo entre pacientes y controles, ajustando por edad y sexo.',
  ],
  'laboratorio.assistente.pedido.exemplo2': [
    'Mostre como a potência alfa do EEG muda entre olhos abertos e fechados, por canal.',
    'Show how EEG alpha power changes between eyes open and eyes closed, by channel.',
    'Muestre cómo cambia la potencia alfa del EEG entre ojos abiertos y cerrados, por canal.',
  ],
  'laboratorio.assistente.pedido.exemplo3': [
    'Faça uma tabela descritiva da amostra, com média e desvio por grupo e o que falta em cada coluna.',
    'Make a descriptive table of the sample, with mean and deviation by group and what each column lacks.',
    'Haga una tabla descriptiva de la muestra, con media y desviación por grupo y lo que falta en cada columna.',
  ],
  'laboratorio.assistente.pedido.exemplos': ['Exemplos', 'Examples', 'Ejemplos'],
  'laboratorio.assistente.pedido.gerando': [
    'Escrevendo a análise… {segundos} s',
    'Writing the analysis… {segundos} s',
    'Escribiendo el análisis… {segundos} s',
  ],
  'laboratorio.assistente.pedido.gerar': ['Pedir análise', 'Ask for the analysis', 'Pedir análisis'],
  'laboratorio.assistente.pedido.gerar.dica': [
    'Enviar o pedido (Ctrl+Enter)',
    'Send the request (Ctrl+Enter)',
    'Enviar el pedido (Ctrl+Enter)',
  ],
  'laboratorio.assistente.pedido.limpar': ['Limpar', 'Clear', 'Limpiar'],
  'laboratorio.assistente.pedido.placeholder': [
    'O que você quer analisar?',
    'What do you want to analyse?',
    '¿Qué quiere analizar?',
  ],
  'laboratorio.assistente.pedido.rotulo': ['Descrição', 'Description', 'Descripción'],
  'laboratorio.assistente.pedido.titulo': ['Pedido', 'Request', 'Pedido'],

  'laboratorio.assistente.resposta.avisos': [
    'Confira antes de usar',
    'Check before using',
    'Compruebe antes de usar',
  ],
  'laboratorio.assistente.resposta.codigo': ['Código', 'Code', 'Código'],
  'laboratorio.assistente.resposta.copiado': ['Copiado', 'Copied', 'Copiado'],
  'laboratorio.assistente.resposta.copiar': ['Copiar código', 'Copy code', 'Copiar código'],
  'laboratorio.assistente.resposta.copiar_erro': [
    'O código não pôde ser copiado',
    'The code could not be copied',
    'No se pudo copiar el código',
  ],
  'laboratorio.assistente.resposta.descartar': ['Descartar', 'Discard', 'Descartar'],
  'laboratorio.assistente.resposta.explicacao': ['Como funciona', 'How it works', 'Cómo funciona'],
  'laboratorio.assistente.resposta.gerado_por': ['Quem escreveu', 'Who wrote it', 'Quién lo escribió'],
  'laboratorio.assistente.resposta.nota': [
    'Nada foi executado. Leia o código: a análise é sua, e a responsabilidade também.',
    'Nothing was run. Read the code: the analysis is yours, and so is the responsibility.',
    'No se ejecutó nada. Lea el código: el análisis es suyo, y la responsabilidad también.',
  ],
  'laboratorio.assistente.resposta.pacotes': ['Pacotes R', 'R packages', 'Paquetes R'],
  'laboratorio.assistente.resposta.salvar': [
    'Salvar como análise',
    'Save as an analysis',
    'Guardar como análisis',
  ],
  'laboratorio.assistente.resposta.salvar.dica': [
    'Guardar entre as suas análises e abrir',
    'Keep it among your analyses and open it',
    'Guardarlo entre sus análisis y abrirlo',
  ],
  'laboratorio.assistente.resposta.salvar_erro': [
    'A análise não foi salva',
    'The analysis was not saved',
    'El análisis no se guardó',
  ],
  'laboratorio.assistente.resposta.salvo.titulo': ['Análise salva', 'Analysis saved', 'Análisis guardado'],
  'laboratorio.assistente.resposta.salvo.texto': [
    '“{titulo}” está entre as suas análises.',
    '“{titulo}” is among your analyses.',
    '“{titulo}” está entre sus análisis.',
  ],
  'laboratorio.assistente.resposta.titulo': ['Proposta', 'Proposal', 'Propuesta'],
})
