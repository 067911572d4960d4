import { textos } from '../../familia'

/** What goes wrong with the live R session of the playground. */
export default textos({
  'erro.sessao_r.arquivo_nao_encontrado': [
    'O arquivo "{caminho}" não foi encontrado.',
    'The file "{caminho}" was not found.',
    'No se encontró el archivo "{caminho}".',
  ],
  'erro.sessao_r.caminho_invalido': [
    'O caminho do arquivo não é válido.',
    'The path of the file is not valid.',
    'La ruta del archivo no es válida.',
  ],
  'erro.sessao_r.comando_em_execucao': [
    'O R ainda executa o comando anterior. Espere que termine ou interrompa-o.',
    'R is still running the previous command. Wait for it to end, or interrupt it.',
    'R aún ejecuta el comando anterior. Espere a que termine o interrúmpalo.',
  ],
  'erro.sessao_r.comando_grande_demais': [
    'O comando tem {caracteres} caracteres; a sessão R aceita até {limite}.',
    'The command has {caracteres} characters; the R session takes up to {limite}.',
    'El comando tiene {caracteres} caracteres; la sesión de R acepta hasta {limite}.',
  ],
  'erro.sessao_r.comando_nao_texto': [
    'O comando enviado ao R não é um texto.',
    'The command sent to R is not a text.',
    'El comando enviado a R no es un texto.',
  ],
  'erro.sessao_r.dicom_no_visualizador': [
    'Abra a série no Visualizador e escolha “Converter com R”. O volume que resulta aparece aqui entre os arquivos a carregar.',
    'Open the series in the Viewer and choose “Convert with R”. The volume that comes of it appears here among the files to load.',
    'Abra la serie en el Visor y elija “Convertir con R”. El volumen que resulta aparece aquí entre los archivos que cargar.',
  ],
  'erro.sessao_r.eeg_precisa_conversao': [
    'O R não lê gravações neste formato. Salve-a como EDF+ ou BrainVision e carregue o novo arquivo.',
    'R does not read recordings in this format. Save it as EDF+ or BrainVision and load the new file.',
    'R no lee registros en este formato. Guárdelo como EDF+ o BrainVision y cargue el archivo nuevo.',
  ],
  'erro.sessao_r.encerrada': [
    'A sessão R foi encerrada.',
    'The R session was ended.',
    'La sesión de R se cerró.',
  ],
  'erro.sessao_r.encerrada_antes_do_fim': [
    'A sessão R foi encerrada antes que o comando terminasse.',
    'The R session was ended before the command had finished.',
    'La sesión de R se cerró antes de que terminara el comando.',
  ],
  'erro.sessao_r.encerrada_pelo_aplicativo': [
    'O aplicativo encerrou o R, que não respondia. Os objetos da sessão se perderam.',
    'The application ended R, which did not respond. The objects of the session are lost.',
    'La aplicación cerró R, que no respondía. Los objetos de la sesión se perdieron.',
  ],
  'erro.sessao_r.encerrada_para_interromper': [
    'Para interromper o comando, o R precisou ser encerrado. Os objetos se perderam.',
    'To interrupt the command, R had to be ended. The objects are lost.',
    'Para interrumpir el comando hubo que cerrar R. Los objetos se perdieron.',
  ],
  'erro.sessao_r.envio_falhou': [
    'O comando não chegou ao R. Reinicie a sessão e tente de novo.',
    'The command did not reach R. Restart the session and try again.',
    'El comando no llegó a R. Reinicie la sesión e inténtelo de nuevo.',
  ],
  'erro.sessao_r.execucao_falhou': [
    'O R não pôde ser executado: {detalhe}',
    'R could not be run: {detalhe}',
    'No se pudo ejecutar R: {detalhe}',
  ],
  'erro.sessao_r.fim_inesperado': [
    'O R terminou sozinho (código {codigo}). Os objetos da sessão se perderam.',
    'R ended by itself (code {codigo}). The objects of the session are lost.',
    'R terminó por sí solo (código {codigo}). Los objetos de la sesión se perdieron.',
  ],
  'erro.sessao_r.fim_inesperado_sinal': [
    'O R foi encerrado pelo sistema ({sinal}). Isso costuma acontecer quando falta memória. Os objetos da sessão se perderam.',
    'R was ended by the system ({sinal}). This usually happens when memory runs out. The objects of the session are lost.',
    'El sistema cerró R ({sinal}). Suele ocurrir cuando falta memoria. Los objetos de la sesión se perdieron.',
  ],
  'erro.sessao_r.formato_nao_carregado': [
    'Arquivos .{extensao} não podem ser carregados em um objeto. A sessão R lê volumes, gravações, superfícies e tabelas.',
    'Files of the type .{extensao} cannot be loaded into an object. The R session reads volumes, recordings, surfaces and tables.',
    'Los archivos .{extensao} no se pueden cargar en un objeto. La sesión de R lee volúmenes, registros, superficies y tablas.',
  ],
  'erro.sessao_r.handshake_sem_resposta': [
    'O R foi aberto, mas não respondeu em 90 segundos.',
    'R was opened but did not answer within 90 seconds.',
    'R se abrió, pero no respondió en 90 segundos.',
  ],
  'erro.sessao_r.indisponivel': [
    'A sessão R não está aberta. Inicie-a e execute o comando de novo.',
    'The R session is not open. Start it and run the command again.',
    'La sesión de R no está abierta. Iníciela y ejecute el comando de nuevo.',
  ],
  'erro.sessao_r.inicio_falhou': [
    'Não foi possível iniciar o R: {detalhe}',
    'R could not be started: {detalhe}',
    'No se pudo iniciar R: {detalhe}',
  ],
  'erro.sessao_r.interrompido': ['Comando interrompido.', 'Command interrupted.', 'Comando interrumpido.'],
  'erro.sessao_r.nome_objeto_invalido': [
    'O nome do objeto começa com uma letra, usa só letras sem acento, números, ponto e sublinhado, e tem até 64 caracteres.',
    'The name of an object begins with a letter, uses only unaccented letters, digits, points and underscores, and has up to 64 characters.',
    'El nombre del objeto empieza por una letra, usa solo letras sin acento, números, puntos y guiones bajos, y tiene hasta 64 caracteres.',
  ],
  'erro.sessao_r.pasta_graficos_falhou': [
    'Não foi possível criar a pasta dos gráficos: {detalhe}',
    'The folder for the plots could not be created: {detalhe}',
    'No se pudo crear la carpeta de los gráficos: {detalhe}',
  ],
  'erro.sessao_r.pasta_sem_conversao': [
    'Esta pasta não contém um arquivo convertido. Escolha o arquivo que quer carregar.',
    'This folder holds no converted file. Choose the file that you want to load.',
    'Esta carpeta no contiene un archivo convertido. Elija el archivo que quiere cargar.',
  ],
  'erro.sessao_r.preparo_falhou': [
    'O R foi aberto, mas as funções do Playground não puderam ser carregadas.',
    'R was opened, but the functions of the Playground could not be loaded.',
    'R se abrió, pero no se pudieron cargar las funciones del Playground.',
  ],
  'erro.sessao_r.quedas_repetidas': [
    'O R terminou sozinho várias vezes seguidas e não será reiniciado. Inicie a sessão quando quiser tentar de novo.',
    'R ended by itself several times in a row and will not be restarted. Start the session when you want to try again.',
    'R terminó por sí solo varias veces seguidas y no se reiniciará. Inicie la sesión cuando quiera intentarlo de nuevo.',
  ],
  'erro.sessao_r.r_nao_encontrado': [
    'O R não foi encontrado neste computador.',
    'R was not found on this computer.',
    'No se encontró R en este equipo.',
  ],
  'erro.sessao_r.saida_na_partida': [
    'O R terminou antes de estar pronto (código {codigo}).',
    'R ended before it was ready (code {codigo}).',
    'R terminó antes de estar listo (código {codigo}).',
  ],
  'erro.sessao_r.saida_na_partida_sinal': [
    'O R foi encerrado pelo sistema antes de estar pronto ({sinal}).',
    'R was ended by the system before it was ready ({sinal}).',
    'El sistema cerró R antes de que estuviera listo ({sinal}).',
  ],
  'erro.sessao_r.sem_extensao': [
    'O arquivo não tem extensão, e por isso não se sabe como lê-lo. Devolva a extensão que tinha, como .nii.gz ou .csv.',
    'The file has no extension, so there is no telling how to read it. Give it back its own, such as .nii.gz or .csv.',
    'El archivo no tiene extensión, así que no se sabe cómo leerlo. Devuélvale la suya, como .nii.gz o .csv.',
  ],
  'erro.sessao_r.supervisor_ausente': [
    'Falta um arquivo do Trevalion Lumacrest: "{caminho}". Instale o aplicativo de novo.',
    'A file of Trevalion Lumacrest is missing: "{caminho}". Install the application again.',
    'Falta un archivo de Trevalion Lumacrest: "{caminho}". Instale la aplicación de nuevo.',
  ],
})
