/*
 * Supplies the wording for what can stop a run of R code, from a refused request, bad input files
 * or a missing R, through failures to prepare or start, to cancellation, time limits, error exits
 * and results that were not saved. Most entries are whole sentences for the user, in Portuguese,
 * English and Spanish order. A few are fragments with no full stop, namely the time limits with
 * their units and the note for a missing file, which only make sense inside another sentence.
 * Nothing is computed here: the table is handed to textos() and the result is exported.
 */
import { textos } from '../../familia'

/**
 * In the tempo_limite sentences {limite} has no unit beside it, so its value must bring one, as
 * the limite_minutos and limite_segundos pairs do: {n} = 1 with .um reads "1 minute", {n} = 120
 * with .outros reads "120 minutes", and the sentence then says "its time limit of 120 minutes". In
 * modelo_indisponivel {detalhe} follows a full stop and so needs a sentence of its own, while
 * elsewhere it ends a clause after a colon. The maximum of 720 minutes, the header key
 * tempoLimiteMin and R 4.0 are plain text, not slots, so a change to any of them means editing all
 * three languages.
 */
export default textos({
  'erro.execucao_r.cancelada': ['Execução cancelada.', 'Run cancelled.', 'Ejecución cancelada.'],
  'erro.execucao_r.cancelada_na_fila': [
    'Execução cancelada antes de começar.',
    'Run cancelled before it started.',
    'Ejecución cancelada antes de comenzar.',
  ],
  'erro.execucao_r.cancelada_pelo_pesquisador': [
    'Execução cancelada a seu pedido.',
    'Run cancelled at your request.',
    'Ejecución cancelada a petición suya.',
  ],
  'erro.execucao_r.codigo_grande': [
    'O código R é longo demais para ser executado.',
    'The R code is too long to be run.',
    'El código R es demasiado largo para ejecutarlo.',
  ],
  'erro.execucao_r.codigo_vazio': [
    'Escreva algum código R antes de executar.',
    'Write some R code before running.',
    'Escriba algo de código R antes de ejecutar.',
  ],
  'erro.execucao_r.encerrado_por_sinal': [
    'O R foi encerrado pelo sistema ({sinal}). Isso costuma acontecer quando falta memória.',
    'R was ended by the system ({sinal}). This usually happens when memory runs out.',
    'El sistema cerró R ({sinal}). Suele ocurrir cuando falta memoria.',
  ],
  'erro.execucao_r.encerrou_com_codigo': [
    'O R terminou com erro (código {codigo}). As últimas linhas do console dizem o que aconteceu.',
    'R ended with an error (code {codigo}). The last lines of the console say what happened.',
    'R terminó con un error (código {codigo}). Las últimas líneas de la consola dicen qué ocurrió.',
  ],
  'erro.execucao_r.encerrou_sem_codigo': [
    'O R terminou sem dizer como.',
    'R ended without saying how.',
    'R terminó sin indicar cómo.',
  ],
  'erro.execucao_r.segredo_digitado': [
    'O segredo do estudo foi digitado na primeira vez e não ficou guardado em lugar nenhum. Digite-o de novo no Laboratório e execute.',
    'The study’s secret was typed the first time and is kept nowhere. Type it once more in the Lab, then run.',
    'El secreto del estudio se escribió la primera vez y no quedó guardado en ningún lugar. Escríbalo de nuevo en el Laboratorio y ejecute.',
  ],
  'erro.execucao_r.segredo_perdido': [
    'O segredo do estudo desta execução não está neste computador, e outro daria outros identificadores. Restaure o arquivo dos pseudônimos ou digite o segredo.',
    'The secret of this run’s study is not on this computer, and another one would give other identifiers. Restore the file of pseudonyms or type the secret.',
    'El secreto del estudio de esta ejecución no está en este equipo, y otro daría otros identificadores. Restaure el archivo de los seudónimos o escriba el secreto.',
  ],
  'erro.execucao_r.entrada_caminho_invalido': [
    'O caminho "{caminho}" não é válido.',
    'The path "{caminho}" is not valid.',
    'La ruta "{caminho}" no es válida.',
  ],
  'erro.execucao_r.entrada_ilegivel': [
    'O arquivo de entrada "{caminho}" não existe ou não pode ser lido.',
    'The input file "{caminho}" does not exist or cannot be read.',
    'El archivo de entrada "{caminho}" no existe o no se puede leer.',
  ],
  'erro.execucao_r.entrada_item_invalido': [
    'Um dos arquivos de entrada não foi informado como caminho.',
    'One of the input files was not given as a path.',
    'Uno de los archivos de entrada no se indicó como ruta.',
  ],
  'erro.execucao_r.entrada_nao_e_arquivo': [
    '"{caminho}" não é um arquivo nem uma pasta.',
    '"{caminho}" is neither a file nor a folder.',
    '"{caminho}" no es un archivo ni una carpeta.',
  ],
  'erro.execucao_r.entradas_demais': [
    'São arquivos de entrada demais: uma execução aceita até {maximo}.',
    'There are too many input files: a run takes up to {maximo}.',
    'Hay demasiados archivos de entrada: una ejecución acepta hasta {maximo}.',
  ],
  'erro.execucao_r.entradas_invalidas': [
    'Os arquivos de entrada não foram informados como uma lista.',
    'The input files were not given as a list.',
    'Los archivos de entrada no se indicaron como una lista.',
  ],
  'erro.execucao_r.escrita_codigo_falhou': [
    'Não foi possível gravar o código na pasta da execução: {detalhe}',
    "The code could not be written to the run's folder: {detalhe}",
    'No se pudo guardar el código en la carpeta de la ejecución: {detalhe}',
  ],
  'erro.execucao_r.escrita_falhou': [
    'Não foi possível gravar o script e as entradas na pasta da execução: {detalhe}',
    "The script and its inputs could not be written to the run's folder: {detalhe}",
    'No se pudieron guardar el script y sus entradas en la carpeta de la ejecución: {detalhe}',
  ],
  'erro.execucao_r.execucao_inesperada': [
    'O código R não pôde ser executado: {detalhe}',
    'The R code could not be run: {detalhe}',
    'No se pudo ejecutar el código R: {detalhe}',
  ],
  'erro.execucao_r.inicio_falhou': [
    'Não foi possível iniciar o R: {detalhe}',
    'R could not be started: {detalhe}',
    'No se pudo iniciar R: {detalhe}',
  ],
  'erro.execucao_r.limite_minutos.outros': ['{n} minutos', '{n} minutes', '{n} minutos'],
  'erro.execucao_r.limite_minutos.um': ['{n} minuto', '{n} minute', '{n} minuto'],
  'erro.execucao_r.limite_segundos.outros': ['{n} segundos', '{n} seconds', '{n} segundos'],
  'erro.execucao_r.limite_segundos.um': ['{n} segundo', '{n} second', '{n} segundo'],
  'erro.execucao_r.modelo_indisponivel': [
    'Esta análise usa modelos que não estão prontos neste computador: {modelos}. {detalhe}',
    'This analysis uses models that are not ready on this computer: {modelos}. {detalhe}',
    'Este análisis usa modelos que no están listos en este equipo: {modelos}. {detalhe}',
  ],
  'erro.execucao_r.pasta_falhou': [
    'Não foi possível criar a pasta da execução: {detalhe}',
    "The run's folder could not be created: {detalhe}",
    'No se pudo crear la carpeta de la ejecución: {detalhe}',
  ],
  'erro.execucao_r.peso_ausente': ['arquivo ausente', 'missing file', 'archivo ausente'],
  'erro.execucao_r.peso_divergente': [
    'O peso do modelo {modelo} mudou desde que o projeto “{projeto}” o congelou ({arquivo}: esperado {esperado}, encontrado {encontrado}). Ponha o arquivo de volta, ou descongele o modelo em Configurações → Rigor.',
    'The weight of the model {modelo} has changed since the project “{projeto}” froze it ({arquivo}: expected {esperado}, found {encontrado}). Put the file back, or unfreeze the model in Settings → Rigour.',
    'El peso del modelo {modelo} ha cambiado desde que el proyecto “{projeto}” lo congeló ({arquivo}: esperado {esperado}, encontrado {encontrado}). Reponga el archivo o descongele el modelo en Configuración → Rigor.',
  ],
  'erro.execucao_r.preparo_inesperado': [
    'A execução não pôde ser preparada: {detalhe}',
    'The run could not be prepared: {detalhe}',
    'No se pudo preparar la ejecución: {detalhe}',
  ],
  'erro.execucao_r.processo_falhou': [
    'O R não pôde ser executado: {detalhe}',
    'R could not be run: {detalhe}',
    'No se pudo ejecutar R: {detalhe}',
  ],
  'erro.execucao_r.r_nao_encontrado': [
    'O R não foi encontrado neste computador. Instale o R 4.0 ou superior a partir de {url} ou indique o caminho do Rscript em Configurações.',
    'R was not found on this computer. Install R 4.0 or later from {url}, or give the path of Rscript in Settings.',
    'No se encontró R en este equipo. Instale R 4.0 o superior desde {url} o indique la ruta de Rscript en Configuración.',
  ],
  'erro.execucao_r.requisicao_invalida': [
    'O pedido de execução não é válido.',
    'The request to run is not valid.',
    'La solicitud de ejecución no es válida.',
  ],
  'erro.execucao_r.resultados_perdidos': [
    'A análise chegou ao fim, mas seus resultados não foram gravados por inteiro. Confira se há espaço no disco e execute de novo.',
    'The analysis came to its end, but its results were not saved completely. Check that the disk has space and run it again.',
    'El análisis llegó al final, pero sus resultados no se guardaron por completo. Compruebe que haya espacio en el disco y ejecútelo de nuevo.',
  ],
  'erro.execucao_r.script_com_erro': [
    'O script terminou com erro. As últimas linhas do console dizem o que aconteceu.',
    'The script ended with an error. The last lines of the console say what happened.',
    'El script terminó con un error. Las últimas líneas de la consola dicen qué ocurrió.',
  ],
  'erro.execucao_r.script_ilegivel': [
    'O cartão "{script}" não pôde ser lido: {detalhe}',
    'The card "{script}" could not be read: {detalhe}',
    'No se pudo leer la tarjeta "{script}": {detalhe}',
  ],
  'erro.execucao_r.script_nao_encontrado': [
    'O cartão "{script}" não tem código para executar.',
    'The card "{script}" has no code to run.',
    'La tarjeta "{script}" no tiene código para ejecutar.',
  ],
  'erro.execucao_r.script_nao_informado': [
    'Escolha o cartão a executar.',
    'Choose the card to run.',
    'Elija la tarjeta que desea ejecutar.',
  ],
  'erro.execucao_r.tempo_limite_atingido': [
    'O tempo limite de {limite} acabou. Interrompendo o R…',
    'The time limit of {limite} is over. Interrupting R…',
    'El tiempo límite de {limite} se agotó. Interrumpiendo R…',
  ],
  'erro.execucao_r.tempo_limite_encerrada': [
    'A execução passou do tempo limite de {limite} e foi interrompida.',
    'The run went past its time limit of {limite} and was stopped.',
    'La ejecución superó el tiempo límite de {limite} y se interrumpió.',
  ],
  'erro.execucao_r.tempo_limite_mais': [
    "Para dar mais tempo à análise, escreva no cabeçalho do código uma linha como “#' tempoLimiteMin: 120”, em minutos, até 720.",
    "To give the analysis more time, write a line like “#' tempoLimiteMin: 120” into the header of its code, in minutes, up to 720.",
    "Para dar más tiempo al análisis, escriba en el encabezado del código una línea como “#' tempoLimiteMin: 120”, en minutos, hasta 720.",
  ],
})
