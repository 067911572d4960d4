import { textos } from '../../familia'

/** Files that cannot be converted. */
export default textos({
  'erro.conversao.ausente': [
    'O arquivo "{caminho}" não foi encontrado.',
    'The file "{caminho}" was not found.',
    'No se encontró el archivo "{caminho}".',
  ],
  'erro.conversao.caminho': [
    'Caminho de arquivo inválido.',
    'Invalid file path.',
    'Ruta de archivo no válida.',
  ],
  'erro.conversao.codigo': ['código {codigo}', 'code {codigo}', 'código {codigo}'],
  'erro.conversao.e_pasta': [
    '"{nome}" é uma pasta. Só conjuntos CTF (.ds) são convertidos como pasta; para os demais formatos, escolha o arquivo diretamente.',
    '"{nome}" is a folder. Only CTF datasets (.ds) are converted as folders; for other formats, choose the file itself.',
    '"{nome}" es una carpeta. Solo los conjuntos CTF (.ds) se convierten como carpeta; para los demás formatos, elija el archivo directamente.',
  ],
  'erro.conversao.entrada': [
    'Não foi possível gravar a entrada da conversão: {detalhe}',
    'The input of the conversion could not be written: {detalhe}',
    'No se pudo guardar la entrada de la conversión: {detalhe}',
  ],
  'erro.conversao.falhou': [
    'Não foi possível converter o arquivo: {detalhe}',
    'The file could not be converted: {detalhe}',
    'No se pudo convertir el archivo: {detalhe}',
  ],
  'erro.conversao.formato': [
    'Não há leitor em R para {formato}. Os formatos convertidos são: EEGLAB, FIFF, CTF, KIT/4D, SNIRF, GIFTI/FreeSurfer, MGH/MGZ, NRRD, MINC, TIFF e DICOM comprimido.',
    'There is no R reader for {formato}. The formats that are converted are: EEGLAB, FIFF, CTF, KIT/4D, SNIRF, GIFTI/FreeSurfer, MGH/MGZ, NRRD, MINC, TIFF and compressed DICOM.',
    'No hay lector en R para {formato}. Los formatos que se convierten son: EEGLAB, FIFF, CTF, KIT/4D, SNIRF, GIFTI/FreeSurfer, MGH/MGZ, NRRD, MINC, TIFF y DICOM comprimido.',
  ],
  'erro.conversao.formato_sem_leitor': [
    'O formato {formato} ainda não tem leitor em R nesta versão do Trevalion Lumacrest. Converta o arquivo para EDF+, BrainVision ou NIfTI e abra o resultado aqui.',
    'This version of Trevalion Lumacrest has no R reader for the format {formato} yet. Convert the file to EDF+, BrainVision or NIfTI and open the result here.',
    'El formato {formato} aún no tiene lector en R en esta versión de Trevalion Lumacrest. Convierta el archivo a EDF+, BrainVision o NIfTI y abra aquí el resultado.',
  ],
  'erro.conversao.incompleta': [
    'O arquivo principal da conversão ("{nome}") não foi gerado.',
    'The main file of the conversion ("{nome}") was not made.',
    'No se generó el archivo principal de la conversión ("{nome}").',
  ],
  'erro.conversao.leitor_falhou': [
    'O leitor em R falhou ({como}): {detalhe}',
    'The R reader failed ({como}): {detalhe}',
    'El lector en R falló ({como}): {detalhe}',
  ],
  'erro.conversao.leitor_mudo': [
    'O leitor em R falhou ({como}) sem mensagem de erro. Verifique o registro do aplicativo.',
    "The R reader failed ({como}) without an error message. See the application's log.",
    'El lector en R falló ({como}) sin mensaje de error. Consulte el registro de la aplicación.',
  ],
  'erro.conversao.manifesto_fora': [
    'O manifesto da conversão aponta para fora da pasta de saída.',
    'The manifest of the conversion points outside the output folder.',
    'El manifiesto de la conversión apunta fuera de la carpeta de salida.',
  ],
  'erro.conversao.manifesto_grande': [
    'O manifesto da conversão é grande demais.',
    'The manifest of the conversion is too large.',
    'El manifiesto de la conversión es demasiado grande.',
  ],
  'erro.conversao.manifesto_ilegivel': [
    'O manifesto da conversão está ilegível: {detalhe}',
    'The manifest of the conversion cannot be read: {detalhe}',
    'El manifiesto de la conversión es ilegible: {detalhe}',
  ],
  'erro.conversao.manifesto_nao_e_arquivo': [
    'O manifesto da conversão não é um arquivo.',
    'The manifest of the conversion is not a file.',
    'El manifiesto de la conversión no es un archivo.',
  ],
  'erro.conversao.manifesto_nao_e_objeto': [
    'O manifesto da conversão não é um objeto JSON.',
    'The manifest of the conversion is not a JSON object.',
    'El manifiesto de la conversión no es un objeto JSON.',
  ],
  'erro.conversao.manifesto_sem_principal': [
    'O manifesto da conversão não indica o arquivo principal (files.principal).',
    'The manifest of the conversion does not name the main file (files.principal).',
    'El manifiesto de la conversión no indica el archivo principal (files.principal).',
  ],
  'erro.conversao.manifesto_tipo': [
    'O manifesto da conversão declara um tipo inválido ("{tipo}"). Tipos aceitos: nifti, signal, surface, raster e table.',
    'The manifest of the conversion declares an invalid kind ("{tipo}"). Accepted are nifti, signal, surface, raster and table.',
    'El manifiesto de la conversión declara un tipo no válido ("{tipo}"). Tipos aceptados: nifti, signal, surface, raster y table.',
  ],
  'erro.conversao.nao_e_arquivo': [
    '"{nome}" não é um arquivo comum e não pode ser convertido.',
    '"{nome}" is not an ordinary file and cannot be converted.',
    '"{nome}" no es un archivo común y no puede convertirse.',
  ],
  'erro.conversao.nao_gerada': [
    'A conversão ainda não foi gerada para este arquivo.',
    'This file has not been converted yet.',
    'Este archivo aún no se ha convertido.',
  ],
  'erro.conversao.nativo': [
    '"{nome}" é lido diretamente pelo leitor nativo de fNIRS do aplicativo, que preserva mais informações do que a conversão em R.',
    '"{nome}" is read by the application\'s own fNIRS reader, which keeps more information than a conversion in R.',
    '"{nome}" lo lee directamente el lector nativo de fNIRS de la aplicación, que conserva más información que la conversión en R.',
  ],
  'erro.conversao.pasta': [
    'Não foi possível preparar a pasta de conversão: {detalhe}',
    'The folder for the conversion could not be prepared: {detalhe}',
    'No se pudo preparar la carpeta de conversión: {detalhe}',
  ],
  'erro.conversao.r_falhou': [
    'Falha ao executar o R: {detalhe}',
    'R could not be run: {detalhe}',
    'Error al ejecutar R: {detalhe}',
  ],
  'erro.conversao.r_nao_iniciou': [
    'Não foi possível iniciar o R: {detalhe}',
    'R could not be started: {detalhe}',
    'No se pudo iniciar R: {detalhe}',
  ],
  'erro.conversao.sem_leitor': [
    'O leitor "{leitor}.R" não foi encontrado na biblioteca R do aplicativo ({caminho}). Reinstale o Trevalion Lumacrest para restaurar os leitores.',
    'The reader "{leitor}.R" was not found in the application\'s R library ({caminho}). Install Trevalion Lumacrest again to restore the readers.',
    'No se encontró el lector "{leitor}.R" en la biblioteca de R de la aplicación ({caminho}). Reinstale Trevalion Lumacrest para restaurar los lectores.',
  ],
  'erro.conversao.sem_r': [
    'Este formato precisa do R para ser convertido, e o R não foi encontrado neste computador. Instale o R 4.0 ou superior a partir de {endereco} e, se já estiver instalado, indique o caminho do Rscript em Configurações › R.',
    'This format needs R to be converted, and R was not found on this computer. Install R 4.0 or newer from {endereco} or, if it is installed already, say where Rscript is in Settings › R.',
    'Este formato necesita R para convertirse, y no se encontró R en este equipo. Instale R 4.0 o superior desde {endereco} y, si ya está instalado, indique la ruta de Rscript en Configuración › R.',
  ],
  'erro.conversao.sinal': ['sinal {sinal}', 'signal {sinal}', 'señal {sinal}'],
  'erro.conversao.tempo_limite': [
    'A conversão ultrapassou o tempo limite de 15 minutos e foi interrompida. Arquivos muito grandes podem exigir recorte prévio no R.',
    'The conversion took longer than 15 minutes and was stopped. Very large files may have to be cropped in R first.',
    'La conversión superó el tiempo límite de 15 minutos y se interrumpió. Los archivos muy grandes pueden requerir un recorte previo en R.',
  ],
  'erro.conversao.vazio': [
    'O arquivo "{nome}" está vazio.',
    'The file "{nome}" is empty.',
    'El archivo "{nome}" está vacío.',
  ],
})
