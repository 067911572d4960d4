/*
 * Supplies the wording for what can happen to a signal recording as a file: it fails to open, is
 * converted by an R reader, has its traces exported as CSV, or is handed to the Lab. Each key
 * holds one message as Portuguese, English and Spanish, in that order, so a swapped pair would
 * show the wrong language. Names in braces are slots for values and are spelled the same in all
 * three strings, even in the English and Spanish ones. A sentence that wraps around another
 * element is cut into keys ending in “antes”, “meio” or “depois”, which make sense only when
 * joined in that order.
 */
import { textos } from '../../familia'

/**
 * Values must suit the words around their slots. With {n} 4, {inicio} 10 s and {fim} 20 s,
 * “resumo_antes” reads “Traces: 4, from 10 s to 20 s. Montage:”, and the montage and “resumo_meio”
 * follow. Putting the count after a colon lets 1 read as well as 4, with no plural key. {duracao}
 * takes a bare number, since “s” is in the text, and {erro} in “copiado_mensagem” has to end its
 * own sentence, as a new one starts after it. The samples 1.5 and 1,5 stay alike in all languages
 * because they show the file's format: a decimal comma rules out commas between columns.
 */
export default textos({
  'sinal.erro.abrir_titulo': [
    'O registro não foi aberto',
    'The recording was not opened',
    'El registro no se abrió',
  ],
  'sinal.ajuda.titulo': ['O que você pode fazer', 'What you can do', 'Qué puede hacer'],
  'sinal.ajuda.texto': [
    'Alguns formatos têm vários arquivos, como .vhdr, .vmrk e .eeg, que precisam estar na mesma pasta e manter seus nomes. Se estão todos lá, talvez um script em R leia o registro: o Laboratório o recebe como está.',
    'Some formats have several files, such as .vhdr, .vmrk and .eeg, which must lie in one folder and keep their names. If all of them are there, an R script may be able to read the recording: the Lab takes it as it is.',
    'Algunos formatos tienen varios archivos, como .vhdr, .vmrk y .eeg, que deben estar en la misma carpeta y conservar sus nombres. Si están todos, quizá un script en R lea el registro: el Laboratorio lo recibe tal como está.',
  ],

  'sinal.conversao.titulo': [
    'Convertendo o registro',
    'Converting the recording',
    'Convirtiendo el registro',
  ],
  'sinal.conversao.explicacao_antes': [
    'Um leitor em R abre os arquivos',
    'An R reader opens files of the type',
    'Un lector en R abre los archivos',
  ],
  'sinal.conversao.explicacao_depois': [
    'e guarda uma cópia que se percorre depressa. O original fica como está.',
    'and stores a copy that can be paged through quickly. The original stays as it is.',
    'y guarda una copia que se recorre deprisa. El original queda como está.',
  ],
  'sinal.conversao.progresso': ['Há {tempo}', 'For {tempo}', 'Desde hace {tempo}'],
  'sinal.conversao.nota': [
    'Só é preciso uma vez: da próxima, o registro abre da cópia.',
    'This is needed only once: next time the recording opens from the copy.',
    'Solo hace falta una vez: la próxima, el registro se abre desde la copia.',
  ],
  'sinal.conversao.toast_titulo': ['Lido pelo {leitor}', 'Converted: {leitor}', 'Convertido: {leitor}'],
  'sinal.conversao.tipo_inesperado': [
    'O arquivo, em {formato}, não contém um registro de sinais, mas outro tipo de dados ({tipo}).',
    'The file, in {formato}, doesn’t contain a recording of signals, but another kind of data ({tipo}).',
    'El archivo, en {formato}, no contiene un registro de señales, sino otro tipo de datos ({tipo}).',
  ],
  'sinal.conversao.canonico_ilegivel': [
    'O arquivo foi convertido pelo {leitor}, mas a cópia não pôde ser lida: {erro}',
    'The file was converted ({leitor}), but its copy could not be read: {erro}',
    'El archivo se convirtió ({leitor}), pero la copia no se pudo leer: {erro}',
  ],

  'sinal.csv.modal_titulo': ['Exportar os traços', 'Export the traces', 'Exportar los trazos'],
  'sinal.csv.resumo_antes': [
    'Traços: {n}, de {inicio} a {fim}. Montagem:',
    'Traces: {n}, from {inicio} to {fim}. Montage:',
    'Trazos: {n}, de {inicio} a {fim}. Montaje:',
  ],
  'sinal.csv.resumo_meio': ['· Filtros:', '· Filters:', '· Filtros:'],
  'sinal.csv.separador': ['Números', 'Numbers', 'Números'],
  'sinal.csv.ponto': [
    '1.5, colunas separadas por vírgula',
    '1.5, columns separated by commas',
    '1.5, columnas separadas por comas',
  ],
  'sinal.csv.virgula': [
    '1,5, colunas separadas por ponto e vírgula',
    '1,5, columns separated by semicolons',
    '1,5, columnas separadas por punto y coma',
  ],
  'sinal.csv.incluir_tempo': [
    'Incluir uma coluna de tempo',
    'Include a column of times',
    'Incluir una columna de tiempo',
  ],
  'sinal.csv.valores': ['Valores na tabela: {n}', 'Values in the table: {n}', 'Valores en la tabla: {n}'],
  'sinal.csv.salvar': ['Salvar CSV', 'Save CSV', 'Guardar CSV'],
  'sinal.csv.salvo_titulo': ['Traços exportados', 'Traces exported', 'Trazos exportados'],
  'sinal.csv.salvo_mensagem': ['Estão em {nome}.', 'They are in {nome}.', 'Están en {nome}.'],
  'sinal.csv.copiado_titulo': [
    'O arquivo não foi salvo',
    'The file was not saved',
    'El archivo no se guardó',
  ],
  'sinal.csv.copiado_mensagem': [
    '{erro} A tabela foi copiada: cole-a onde quiser.',
    '{erro} The table was copied: paste it wherever you like.',
    '{erro} La tabla se copió: péguela donde quiera.',
  ],
  'sinal.csv.erro_titulo': [
    'Os traços não foram exportados',
    'The traces were not exported',
    'Los trazos no se exportaron',
  ],
  'sinal.csv.erro_mensagem': ['{erro}', '{erro}', '{erro}'],

  'sinal.csv.cabecalho': [
    'Traços exportados do Trevalion Lumacrest',
    'Traces exported from Trevalion Lumacrest',
    'Trazos exportados de Trevalion Lumacrest',
  ],
  'sinal.csv.arquivo': ['Arquivo: {arquivo}', 'File: {arquivo}', 'Archivo: {arquivo}'],
  'sinal.csv.trecho': [
    'Trecho: de {inicio} a {fim} ({duracao} s)',
    'Window: from {inicio} to {fim} ({duracao} s)',
    'Tramo: de {inicio} a {fim} ({duracao} s)',
  ],
  'sinal.csv.montagem': ['Montagem: {montagem}', 'Montage: {montagem}', 'Montaje: {montagem}'],
  'sinal.csv.filtros': ['Filtros: {filtros}', 'Filters: {filtros}', 'Filtros: {filtros}'],
  'sinal.csv.aviso': [
    'São os valores da tela: para analisar, leia o arquivo original',
    'These are the values on the screen: for analyses, read the original file',
    'Son los valores de la pantalla: para analizar, lea el archivo original',
  ],
  'sinal.csv.sem_decimacao': [
    'Todas as amostras do trecho',
    'Every sample of the window',
    'Todas las muestras del tramo',
  ],

  'sinal.r.titulo': ['Analisar em R', 'Analyse in R', 'Analizar en R'],
  'sinal.r.explicacao_antes': ['O Laboratório abre com', 'The Lab opens with', 'El Laboratorio se abre con'],
  'sinal.r.explicacao_depois': [
    'entre as entradas. Para um script seu, isto descreve o que está na tela:',
    'among its inputs. For a script of your own, this describes what is on the screen:',
    'entre las entradas. Para un script propio, esto describe lo que está en pantalla:',
  ],
  'sinal.r.codigo_rotulo': ['Trecho na tela, em R', 'Window on the screen, in R', 'Tramo en pantalla, en R'],
  'sinal.r.convertido': [
    'O arquivo entregue é a cópia convertida de {origem} pelo {leitor}.',
    'The file handed over is the copy converted from {origem} ({leitor}).',
    'El archivo entregado es la copia convertida de {origem} ({leitor}).',
  ],
  'sinal.r.abrir': ['Abrir no Laboratório', 'Open in the Lab', 'Abrir en el Laboratorio'],
})
