import { textos } from '../../familia'

/** Recordings that cannot be read. */
export default textos({
  'erro.sinal.abrir_convertido_falhou': [
    'Não foi possível abrir o registro convertido. Converta o arquivo original de novo. Detalhe: {detalhe}',
    'Could not open the converted recording. Convert the original file again. Detail: {detalhe}',
    'No se pudo abrir el registro convertido. Convierta de nuevo el archivo original. Detalle: {detalhe}',
  ],
  'erro.sinal.abrir_falhou': [
    'Não foi possível abrir o registro: {detalhe}',
    'Could not open the recording: {detalhe}',
    'No se pudo abrir el registro: {detalhe}',
  ],
  'erro.sinal.arquivo_inacessivel': [
    'O arquivo "{arquivo}" não foi encontrado ou não pode ser lido.',
    'The file "{arquivo}" was not found or cannot be read.',
    'El archivo "{arquivo}" no se encontró o no se puede leer.',
  ],
  'erro.sinal.arquivo_vazio': ['O arquivo está vazio.', 'The file is empty.', 'El archivo está vacío.'],
  'erro.sinal.brainvision_dados_curtos': [
    'O arquivo de dados do registro BrainVision não contém nenhuma amostra completa. Copie-o de novo da origem.',
    'The data file of the BrainVision recording holds no complete sample. Copy it again from its source.',
    'El archivo de datos del registro BrainVision no contiene ninguna muestra completa. Cópielo de nuevo desde su origen.',
  ],
  'erro.sinal.brainvision_dataformat': [
    'Este registro BrainVision guarda os dados no formato {formato}; só o formato BINARY pode ser lido. Exporte-o de novo em formato binário.',
    'This BrainVision recording keeps its data in the format {formato}; only BINARY can be read. Export it again in binary format.',
    'Este registro BrainVision guarda los datos en el formato {formato}; solo se puede leer BINARY. Expórtelo de nuevo en formato binario.',
  ],
  'erro.sinal.brainvision_datatype': [
    'Este registro BrainVision contém dados do tipo {tipo}; só séries no tempo (TIMEDOMAIN) podem ser lidas.',
    'This BrainVision recording holds data of the type {tipo}; only time series (TIMEDOMAIN) can be read.',
    'Este registro BrainVision contiene datos del tipo {tipo}; solo se pueden leer series en el tiempo (TIMEDOMAIN).',
  ],
  'erro.sinal.brainvision_formato_binario': [
    'O formato binário {formato} deste registro BrainVision não pode ser lido. Exporte-o como INT_16 ou IEEE_FLOAT_32.',
    'The binary format {formato} of this BrainVision recording cannot be read. Export it as INT_16 or IEEE_FLOAT_32.',
    'El formato binario {formato} de este registro BrainVision no se puede leer. Expórtelo como INT_16 o IEEE_FLOAT_32.',
  ],
  'erro.sinal.brainvision_sem_cabecalho': [
    'Falta o cabeçalho (.vhdr) do registro BrainVision ao qual "{arquivo}" pertence. Coloque os dois na mesma pasta, com o mesmo nome.',
    'The header (.vhdr) of the BrainVision recording to which "{arquivo}" belongs is missing. Put both into the same folder, with the same name.',
    'Falta el encabezado (.vhdr) del registro BrainVision al que pertenece "{arquivo}". Ponga ambos en la misma carpeta, con el mismo nombre.',
  ],
  'erro.sinal.brainvision_sem_dados': [
    'Falta o arquivo de dados (.eeg) de "{arquivo}". Coloque-o na mesma pasta.',
    'The data file (.eeg) of "{arquivo}" is missing. Put it into the same folder.',
    'Falta el archivo de datos (.eeg) de "{arquivo}". Póngalo en la misma carpeta.',
  ],
  'erro.sinal.brainvision_sem_intervalo': [
    'O cabeçalho BrainVision não informa um intervalo de amostragem válido (SamplingInterval).',
    'The BrainVision header gives no valid sampling interval (SamplingInterval).',
    'El encabezado BrainVision no indica un intervalo de muestreo válido (SamplingInterval).',
  ],
  'erro.sinal.brainvision_sem_numero_canais': [
    'O cabeçalho BrainVision não informa um número de canais válido (NumberOfChannels).',
    'The BrainVision header gives no valid number of channels (NumberOfChannels).',
    'El encabezado BrainVision no indica un número de canales válido (NumberOfChannels).',
  ],
  'erro.sinal.cabecalho_fixo_incompleto': [
    'O arquivo está truncado: falta até o cabeçalho do registro. Copie-o de novo da origem.',
    "The file is truncated: even the recording's header is missing. Copy it again from its source.",
    'El archivo está truncado: falta incluso el encabezado del registro. Cópielo de nuevo desde su origen.',
  ],
  'erro.sinal.cabecalho_ilegivel': [
    'O cabeçalho do registro convertido não pôde ser lido. Converta o arquivo original de novo. Detalhe: {detalhe}',
    'The header of the converted recording could not be read. Convert the original file again. Detail: {detalhe}',
    'No se pudo leer el encabezado del registro convertido. Convierta de nuevo el archivo original. Detalle: {detalhe}',
  ],
  'erro.sinal.cabecalho_nao_json': [
    '"{origem}" não descreve um registro convertido. Converta o arquivo original de novo.',
    '"{origem}" does not describe a converted recording. Convert the original file again.',
    '"{origem}" no describe un registro convertido. Convierta de nuevo el archivo original.',
  ],
  'erro.sinal.cabecalho_sinais_incompleto': [
    'O arquivo está truncado: falta parte da descrição dos {sinais} canais. Copie-o de novo da origem.',
    'The file is truncated: part of the description of its {sinais} channels is missing. Copy it again from its source.',
    'El archivo está truncado: falta parte de la descripción de los {sinais} canales. Cópielo de nuevo desde su origen.',
  ],
  'erro.sinal.brainvision_virgula_decimal': [
    'A linha de canal “{linha}” deste registro BrainVision tem uma vírgula decimal, e a vírgula separa os campos. Troque-a por um ponto no arquivo .vhdr, ou exporte o registro de novo.',
    'The channel line “{linha}” of this BrainVision recording has a decimal comma, but commas separate the fields. Replace it with a point in the .vhdr file, or export the recording again.',
    'La línea de canal “{linha}” de este registro BrainVision tiene una coma decimal, y la coma separa los campos. Cámbiela por un punto en el archivo .vhdr o exporte el registro de nuevo.',
  ],
  'erro.sinal.caminho_invalido': [
    'O caminho do registro não é válido.',
    "The recording's path is not valid.",
    'La ruta del registro no es válida.',
  ],
  'erro.sinal.canais_divergentes': [
    '"{origem}" declara {declarados} canais e descreve {encontrados}. Converta o arquivo original de novo.',
    '"{origem}" declares {declarados} channels and describes {encontrados}. Convert the original file again.',
    '"{origem}" declara {declarados} canales y describe {encontrados}. Convierta de nuevo el archivo original.',
  ],
  'erro.sinal.dados_ausentes': [
    'Falta "{arquivo}", com as amostras do registro convertido. Converta o arquivo original de novo.',
    '"{arquivo}", with the samples of the converted recording, is missing. Convert the original file again.',
    'Falta "{arquivo}", con las muestras del registro convertido. Convierta de nuevo el archivo original.',
  ],
  'erro.sinal.dados_fora_da_pasta': [
    'As amostras do registro convertido estão fora da pasta dele, e por isso não são lidas. Converta o arquivo original de novo.',
    'The samples of the converted recording lie outside its folder, so they are not read. Convert the original file again.',
    'Las muestras del registro convertido están fuera de su carpeta, y por eso no se leen. Convierta de nuevo el archivo original.',
  ],
  'erro.sinal.dados_truncados': [
    'O registro convertido está incompleto: tem {tamanho} bytes, e {canais} canais de {amostras} amostras ocupam {esperado}. Converta o arquivo original de novo.',
    'The converted recording is incomplete: it has {tamanho} bytes, and {canais} channels of {amostras} samples take {esperado}. Convert the original file again.',
    'El registro convertido está incompleto: tiene {tamanho} bytes, y {canais} canales de {amostras} muestras ocupan {esperado}. Convierta de nuevo el archivo original.',
  ],
  'erro.sinal.duracao_registro_invalida': [
    'O cabeçalho não informa uma duração válida para os blocos de dados: o arquivo não é um registro EDF ou BDF, ou está danificado.',
    'The header gives no valid duration for the data records: the file is not an EDF or BDF recording, or it is damaged.',
    'El encabezado no indica una duración válida para los bloques de datos: el archivo no es un registro EDF o BDF, o está dañado.',
  ],
  'erro.sinal.formato_nao_reconhecido': [
    'Arquivos ".{extensao}" não são reconhecidos como registros de sinais.',
    '".{extensao}" files are not recognised as signal recordings.',
    'Los archivos ".{extensao}" no se reconocen como registros de señales.',
  ],
  'erro.sinal.inicio_fora_do_registro': [
    'O registro tem {total} s, e o trecho pedido começaria em {inicio} s.',
    'The recording has {total} s, and the requested part would begin at {inicio} s.',
    'El registro tiene {total} s, y el tramo solicitado empezaría en {inicio} s.',
  ],
  'erro.sinal.janela_convertida_falhou': [
    'Não foi possível ler este trecho do registro convertido: {detalhe}',
    'Could not read this part of the converted recording: {detalhe}',
    'No se pudo leer este tramo del registro convertido: {detalhe}',
  ],
  'erro.sinal.janela_falhou': [
    'Não foi possível ler este trecho do registro: {detalhe}',
    'Could not read this part of the recording: {detalhe}',
    'No se pudo leer este tramo del registro: {detalhe}',
  ],
  'erro.sinal.janela_grande_demais': [
    'O trecho pedido tem {amostras} amostras, mais do que se pode ler de uma vez. Escolha menos canais ou um trecho mais curto.',
    'The requested part has {amostras} samples, more than can be read at once. Choose fewer channels or a shorter part.',
    'El tramo solicitado tiene {amostras} muestras, más de las que se pueden leer de una vez. Elija menos canales o un tramo más corto.',
  ],
  'erro.sinal.n_amostras_invalido': [
    '"{origem}" não informa um número de amostras válido (nSamples). Converta o arquivo original de novo.',
    '"{origem}" gives no valid number of samples (nSamples). Convert the original file again.',
    '"{origem}" no indica un número de muestras válido (nSamples). Convierta de nuevo el archivo original.',
  ],
  'erro.sinal.n_canais_invalido': [
    '"{origem}" não informa um número de canais válido (nChannels). Converta o arquivo original de novo.',
    '"{origem}" gives no valid number of channels (nChannels). Convert the original file again.',
    '"{origem}" no indica un número de canales válido (nChannels). Convierta de nuevo el archivo original.',
  ],
  'erro.sinal.nao_e_arquivo': [
    'O caminho leva a uma pasta, não a um arquivo de registro.',
    'The path leads to a folder, not to a recording file.',
    'La ruta lleva a una carpeta, no a un archivo de registro.',
  ],
  'erro.sinal.nenhum_canal_selecionado': [
    'Escolha ao menos um canal que exista no registro.',
    'Choose at least one channel that the recording has.',
    'Elija al menos un canal que exista en el registro.',
  ],
  'erro.sinal.numero_sinais_invalido': [
    'O cabeçalho informa um número de canais inválido ("{valor}"): o arquivo não é um registro EDF ou BDF, ou está danificado.',
    'The header gives an invalid number of channels ("{valor}"): the file is not an EDF or BDF recording, or it is damaged.',
    'El encabezado indica un número de canales no válido ("{valor}"): el archivo no es un registro EDF o BDF, o está dañado.',
  ],
  'erro.sinal.numero_sinais_vazio': [
    'O cabeçalho não informa o número de canais: o arquivo não é um registro EDF ou BDF, ou está danificado.',
    'The header does not give the number of channels: the file is not an EDF or BDF recording, or it is damaged.',
    'El encabezado no indica el número de canales: el archivo no es un registro EDF o BDF, o está dañado.',
  ],
  'erro.sinal.precisa_conversao': [
    'Registros {formato} precisam ser convertidos antes de abrir.',
    '{formato} recordings need to be converted before they open.',
    'Los registros {formato} deben convertirse antes de abrirse.',
  ],
  'erro.sinal.registro_grande_demais': [
    'Cada bloco de dados deste registro ocupa {tamanho}, e o limite é de 64 MB. Exporte-o de novo com blocos mais curtos.',
    'Each data record of this recording takes {tamanho}, and the limit is 64 MB. Export it again with shorter data records.',
    'Cada bloque de datos de este registro ocupa {tamanho}, y el límite es de 64 MB. Expórtelo de nuevo con bloques más cortos.',
  ],
  'erro.sinal.registro_sem_amostras': [
    'O registro não contém amostras.',
    'The recording holds no samples.',
    'El registro no contiene muestras.',
  ],
  'erro.sinal.sem_amostras_por_registro': [
    'Nenhum canal deste registro tem amostras: o cabeçalho está danificado. Copie o arquivo de novo da origem.',
    'No channel of this recording has samples: its header is damaged. Copy the file again from its source.',
    'Ningún canal de este registro tiene muestras: el encabezado está dañado. Copie el archivo de nuevo desde su origen.',
  ],
  'erro.sinal.sem_extensao': [
    'O nome do arquivo não tem extensão, e é por ela que se reconhece o formato de um registro.',
    "The file's name has no extension, and that is what tells the format of a recording.",
    'El nombre del archivo no tiene extensión, y es la que permite reconocer el formato de un registro.',
  ],
  'erro.sinal.sem_registros_de_dados': [
    'O arquivo traz só o cabeçalho, sem nenhum bloco de dados completo. Copie-o de novo da origem.',
    'The file holds only the header, without one complete data record. Copy it again from its source.',
    'El archivo solo contiene el encabezado, sin ningún bloque de datos completo. Cópielo de nuevo desde su origen.',
  ],
  'erro.sinal.so_anotacoes': [
    'O arquivo só traz anotações, nenhum sinal. Abra o registro a que elas pertencem.',
    'The file only holds annotations, no signal. Open the recording to which they belong.',
    'El archivo solo contiene anotaciones, ninguna señal. Abra el registro al que pertenecen.',
  ],
  'erro.sinal.taxa_invalida': [
    '"{origem}" não informa uma taxa de amostragem válida (samplingRate). Converta o arquivo original de novo.',
    '"{origem}" gives no valid sampling rate (samplingRate). Convert the original file again.',
    '"{origem}" no indica una frecuencia de muestreo válida (samplingRate). Convierta de nuevo el archivo original.',
  ],
  'erro.sinal.vhdr_grande_demais': [
    'O cabeçalho BrainVision tem mais de 8 MB: não é um arquivo .vhdr, ou está danificado.',
    'The BrainVision header has more than 8 MB: it is not a .vhdr file, or it is damaged.',
    'El encabezado BrainVision tiene más de 8 MB: no es un archivo .vhdr, o está dañado.',
  ],
  'erro.sinal.snirf_canais_demais': [
    'O registro descreve {canais} canais, e o limite é {limite}. Exporte menos canais de cada vez.',
    'The recording describes {canais} channels, and the limit is {limite}. Export fewer channels at a time.',
    'El registro describe {canais} canales, y el límite es {limite}. Exporte menos canales a la vez.',
  ],
  'erro.sinal.snirf_dimensoes_incompativeis': [
    'As amostras são uma tabela de {linhas} × {colunas}, e o arquivo descreve {canais} canais. Exporte o registro de novo, com a lista de medidas completa.',
    'The samples are a table of {linhas} × {colunas}, and the file describes {canais} channels. Export the recording again, with its whole measurement list.',
    'Las muestras son una tabla de {linhas} × {colunas}, y el archivo describe {canais} canales. Exporte el registro de nuevo, con la lista de medidas completa.',
  ],
  'erro.sinal.snirf_ilegivel': [
    '“{arquivo}” não é um registro SNIRF inteiro. Copie-o ou exporte-o de novo. ({detalhe})',
    '“{arquivo}” is no whole SNIRF recording. Copy or export it again. ({detalhe})',
    '“{arquivo}” no es un registro SNIRF completo. Cópielo o expórtelo de nuevo. ({detalhe})',
  ],
  'erro.sinal.snirf_passo_invalido': [
    'Os tempos em {conjunto} não avançam (passo {passo}). Exporte o registro de novo, com a taxa de amostragem.',
    'The times in {conjunto} do not advance (step {passo}). Export the recording again, with its sampling rate.',
    'Los tiempos en {conjunto} no avanzan (paso {passo}). Exporte el registro de nuevo, con la frecuencia de muestreo.',
  ],
  'erro.sinal.snirf_sem_amostras': [
    'O registro não tem nenhuma amostra.',
    'The recording holds no samples.',
    'El registro no tiene ninguna muestra.',
  ],
  'erro.sinal.snirf_sem_bloco_dados': [
    'Falta o grupo “data” em {grupo}, que guarda as amostras. Exporte o registro de novo, com os dados e não só com a montagem dos optodos.',
    'The group “data” is missing in {grupo}; it holds the samples. Export the recording again with its data, not the optode layout alone.',
    'Falta el grupo “data” en {grupo}, que guarda las muestras. Exporte el registro de nuevo con los datos y no solo con el montaje de los optodos.',
  ],
  'erro.sinal.snirf_sem_canais': [
    'Falta a lista de medidas (“measurementList”) em {bloco}, que diz de que fonte e de que detector é cada coluna. Exporte o registro de novo, com ela.',
    'The measurement list (“measurementList”) is missing in {bloco}; it says which source and detector each column belongs to. Export the recording again with it.',
    'Falta la lista de medidas (“measurementList”) en {bloco}, que indica de qué fuente y de qué detector es cada columna. Exporte el registro de nuevo con ella.',
  ],
  'erro.sinal.snirf_sem_grupo_nirs': [
    '“{arquivo}” é um arquivo HDF5, mas não um registro de fNIRS: falta o grupo “nirs”. Exporte o registro no formato SNIRF.',
    '“{arquivo}” is an HDF5 file but no fNIRS recording: the group “nirs” is missing. Export the recording in the SNIRF format.',
    '“{arquivo}” es un archivo HDF5, pero no un registro de fNIRS: falta el grupo “nirs”. Exporte el registro en el formato SNIRF.',
  ],
  'erro.sinal.snirf_sem_series': [
    'Faltam as amostras (“dataTimeSeries”) em {bloco}. Exporte o registro de novo, com os dados.',
    'The samples (“dataTimeSeries”) are missing in {bloco}. Export the recording again with its data.',
    'Faltan las muestras (“dataTimeSeries”) en {bloco}. Exporte el registro de nuevo con los datos.',
  ],
  'erro.sinal.snirf_sem_tempo': [
    'Faltam os tempos em {conjunto}. Exporte o registro de novo, com o eixo do tempo ou a taxa de amostragem.',
    'The times are missing in {conjunto}. Export the recording again with its time axis or sampling rate.',
    'Faltan los tiempos en {conjunto}. Exporte el registro de nuevo con el eje del tiempo o la frecuencia de muestreo.',
  ],
  'erro.sinal.snirf_series_dimensoes': [
    'As amostras têm {dimensoes} dimensões em vez de duas, tempo e canal. Exporte o registro de novo.',
    'The samples have {dimensoes} dimensions instead of two, time and channel. Export the recording again.',
    'Las muestras tienen {dimensoes} dimensiones en lugar de dos, tiempo y canal. Exporte el registro de nuevo.',
  ],
  'erro.sinal.snirf_tempo_unico': [
    'Há um só tempo em {conjunto}, que não diz a taxa de amostragem. Exporte o registro de novo, com o eixo do tempo.',
    'There is a single time in {conjunto}, which does not tell the sampling rate. Export the recording again with its time axis.',
    'Hay un solo tiempo en {conjunto}, que no indica la frecuencia de muestreo. Exporte el registro de nuevo con el eje del tiempo.',
  ],
})
