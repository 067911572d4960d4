import { textos } from '../../familia'

/** DICOM files and folders that cannot be read or shown. */
export default textos({
  'erro.dicom.abertura_falhou': [
    'Não foi possível abrir "{arquivo}": {detalhe}',
    'Could not open "{arquivo}": {detalhe}',
    'No se pudo abrir "{arquivo}": {detalhe}',
  ],
  'erro.dicom.acesso_falhou': [
    'Não foi possível acessar "{arquivo}": {detalhe}',
    'Could not reach "{arquivo}": {detalhe}',
    'No se pudo acceder a "{arquivo}": {detalhe}',
  ],
  'erro.dicom.amostras_nao_suportadas': [
    'A imagem tem {amostras} valores por pixel; são aceitos 1 (tons de cinza) e 3 (cores).',
    'The image has {amostras} values per pixel; 1 (grey) and 3 (colour) are supported.',
    'La imagen tiene {amostras} valores por píxel; se admiten 1 (tonos de gris) y 3 (colores).',
  ],
  'erro.dicom.arquivo_grande': [
    'O arquivo tem {tamanho} MB, e o limite para abrir uma imagem DICOM é de 512 MB.',
    'The file has {tamanho} MB, and the limit for opening a DICOM image is 512 MB.',
    'El archivo tiene {tamanho} MB y el límite para abrir una imagen DICOM es de 512 MB.',
  ],
  'erro.dicom.arquivo_pequeno': [
    'O arquivo é pequeno demais para ser uma imagem DICOM: está vazio ou incompleto.',
    'The file is too small to be a DICOM image: it is empty or incomplete.',
    'El archivo es demasiado pequeño para ser una imagen DICOM: está vacío o incompleto.',
  ],
  'erro.dicom.bits_nao_suportados': [
    'A imagem guarda cada valor em {bits} bits; são aceitos 1, 8, 16 e 32.',
    'The image stores each value in {bits} bits; 1, 8, 16 and 32 are supported.',
    'La imagen guarda cada valor en {bits} bits; se admiten 1, 8, 16 y 32.',
  ],
  'erro.dicom.caminho_ausente': [
    'Nenhum arquivo ou pasta DICOM foi informado.',
    'No DICOM file or folder was given.',
    'No se indicó ningún archivo ni carpeta DICOM.',
  ],
  'erro.dicom.caminho_caracteres': [
    'O caminho do arquivo ou da pasta contém caracteres proibidos.',
    'The path of the file or folder contains forbidden characters.',
    'La ruta del archivo o de la carpeta contiene caracteres prohibidos.',
  ],
  'erro.dicom.caminho_relativo': [
    'O caminho do arquivo ou da pasta precisa ser completo, desde a raiz do disco.',
    "The path of the file or folder must be complete, from the disk's root.",
    'La ruta del archivo o de la carpeta debe ser completa, desde la raíz del disco.',
  ],
  'erro.dicom.comprimido': [
    'As imagens no formato {formato} não podem ser exibidas. Converta a série para um formato sem compressão.',
    'Images in the format {formato} cannot be shown. Convert the series to a format without compression.',
    'Las imágenes en el formato {formato} no se pueden mostrar. Convierta la serie a un formato sin compresión.',
  ],
  'erro.dicom.comprimido_deflate': [
    'O arquivo inteiro está comprimido com deflate e não pode ser exibido. Converta a série para um formato sem compressão.',
    'The whole file is compressed with deflate and cannot be shown. Convert the series to a format without compression.',
    'El archivo entero está comprimido con deflate y no se puede mostrar. Convierta la serie a un formato sin compresión.',
  ],
  'erro.dicom.comprimido_sintaxe': [
    'A imagem está em um formato desconhecido ({uid}) e não pode ser exibida. Converta a série para um formato sem compressão.',
    'The image is in an unknown format ({uid}) and cannot be shown. Convert the series to a format without compression.',
    'La imagen está en un formato desconocido ({uid}) y no se puede mostrar. Convierta la serie a un formato sin compresión.',
  ],
  'erro.dicom.comprimido_wavelet': [
    'As imagens comprimidas com wavelets, como {formato} ({uid}), não podem ser exibidas. Converta a série para um formato sem compressão.',
    'Images compressed with wavelets, such as {formato} ({uid}), cannot be shown. Convert the series to a format without compression.',
    'Las imágenes comprimidas con wavelets, como {formato} ({uid}), no se pueden mostrar. Convierta la serie a un formato sin compresión.',
  ],
  'erro.dicom.dados_danificados': [
    'Os dados DICOM estão corrompidos.',
    'The DICOM data are damaged.',
    'Los datos DICOM están dañados.',
  ],
  'erro.dicom.dados_truncados': [
    'O arquivo termina antes do fim dos dados que declara.',
    'The file ends before the data that it declares.',
    'El archivo termina antes del final de los datos que declara.',
  ],
  'erro.dicom.decodificacao_falhou': [
    'Não foi possível decodificar a imagem de "{arquivo}": {detalhe}',
    'Could not decode the image of "{arquivo}": {detalhe}',
    'No se pudo decodificar la imagen de "{arquivo}": {detalhe}',
  ],
  'erro.dicom.fora_do_formato': [
    '"{arquivo}" não é um arquivo DICOM.',
    '"{arquivo}" is not a DICOM file.',
    '"{arquivo}" no es un archivo DICOM.',
  ],
  'erro.dicom.fragmentos_ilegiveis': [
    'Os dados comprimidos da imagem não puderam ser localizados no arquivo.',
    "The image's compressed data could not be found in the file.",
    'No se pudieron encontrar en el archivo los datos comprimidos de la imagen.',
  ],
  'erro.dicom.imagem_grande': [
    'A imagem tem {colunas} × {linhas} pixels, e o limite é de 64 milhões de pixels.',
    'The image has {colunas} × {linhas} pixels, and the limit is 64 million pixels.',
    'La imagen tiene {colunas} × {linhas} píxeles y el límite es de 64 millones de píxeles.',
  ],
  'erro.dicom.interpretacao_falhou': [
    'Não foi possível ler "{arquivo}" como DICOM: {detalhe}',
    'Could not read "{arquivo}" as DICOM: {detalhe}',
    'No se pudo leer "{arquivo}" como DICOM: {detalhe}',
  ],
  'erro.dicom.listagem_falhou': [
    'Não foi possível examinar a pasta "{pasta}": {detalhe}',
    'Could not go through the folder "{pasta}": {detalhe}',
    'No se pudo examinar la carpeta "{pasta}": {detalhe}',
  ],
  'erro.dicom.nao_e_arquivo': [
    'O caminho indicado não é um arquivo.',
    'The given path is not a file.',
    'La ruta indicada no es un archivo.',
  ],
  'erro.dicom.nenhum_arquivo': [
    'Nenhum arquivo DICOM foi encontrado nesta pasta.',
    'No DICOM file was found in this folder.',
    'No se encontró ningún archivo DICOM en esta carpeta.',
  ],
  'erro.dicom.nenhuma_imagem_valida': [
    'Nenhum dos arquivos desta pasta contém uma imagem DICOM legível.',
    'None of the files in this folder contains a readable DICOM image.',
    'Ninguno de los archivos de esta carpeta contiene una imagen DICOM legible.',
  ],
  'erro.dicom.pixels_truncados': [
    'O arquivo está truncado: faltam pixels deste quadro.',
    'The file is truncated: pixels of this frame are missing.',
    'El archivo está truncado: faltan píxeles de este cuadro.',
  ],
  'erro.dicom.pixels_vazios': [
    'O arquivo declara uma imagem, mas não contém os seus pixels.',
    'The file declares an image but does not contain its pixels.',
    'El archivo declara una imagen, pero no contiene sus píxeles.',
  ],
  'erro.dicom.quadro_fora_da_faixa': [
    'O quadro {indice} não existe: o arquivo tem {total}.',
    'Frame {indice} does not exist: the file has {total}.',
    'El cuadro {indice} no existe: el archivo tiene {total}.',
  ],
  'erro.dicom.quadro_invalido': [
    'O número do quadro não é válido.',
    'The frame number is not valid.',
    'El número del cuadro no es válido.',
  ],
  'erro.dicom.quadro_sem_fragmento': [
    'O quadro {indice} não está no índice do arquivo, que só tem {total}.',
    "Frame {indice} is not in the file's index, which only has {total}.",
    'El cuadro {indice} no está en el índice del archivo, que solo tiene {total}.',
  ],
  'erro.dicom.rle_cabecalho_incompleto': [
    'O cabeçalho da compressão RLE está incompleto.',
    'The header of the RLE compression is incomplete.',
    'El encabezado de la compresión RLE está incompleto.',
  ],
  'erro.dicom.rle_deslocamentos_fora': [
    'Os dados RLE apontam para fora da imagem comprimida.',
    'The RLE data point outside the compressed image.',
    'Los datos RLE apuntan fuera de la imagen comprimida.',
  ],
  'erro.dicom.rle_quadros_inseparaveis': [
    'O arquivo não diz onde começa o quadro {indice} de {total}; só o primeiro pode ser exibido.',
    'The file does not say where frame {indice} of {total} begins; only the first one can be shown.',
    'El archivo no dice dónde empieza el cuadro {indice} de {total}; solo se puede mostrar el primero.',
  ],
  'erro.dicom.rle_segmento_curto': [
    'A imagem em RLE termina antes do último pixel. Copie o arquivo de novo da origem.',
    'The RLE image ends before its last pixel. Copy the file again from its source.',
    'La imagen en RLE termina antes del último píxel. Copie el archivo de nuevo desde su origen.',
  ],
  'erro.dicom.rle_segmentos_insuficientes': [
    'A compressão RLE tem {segmentos} segmentos, e a imagem precisa de {exigidos}.',
    'The RLE compression has {segmentos} segments, and the image needs {exigidos}.',
    'La compresión RLE tiene {segmentos} segmentos y la imagen necesita {exigidos}.',
  ],
  'erro.dicom.rle_segmentos_invalidos': [
    'A compressão RLE declara um número inválido de segmentos.',
    'The RLE compression declares an invalid number of segments.',
    'La compresión RLE declara un número no válido de segmentos.',
  ],
  'erro.dicom.sem_dimensoes': [
    'O arquivo não contém uma imagem: faltam o número de linhas e o de colunas.',
    'The file contains no image: the numbers of rows and columns are missing.',
    'El archivo no contiene una imagen: faltan el número de filas y el de columnas.',
  ],
  'erro.dicom.sem_pixels': [
    'O arquivo descreve uma imagem, mas não contém os pixels.',
    'The file describes an image but does not contain the pixels.',
    'El archivo describe una imagen, pero no contiene los píxeles.',
  ],
  'erro.dicom.tipo_invalido': [
    'O caminho indicado não é um arquivo nem uma pasta.',
    'The given path is neither a file nor a folder.',
    'La ruta indicada no es un archivo ni una carpeta.',
  ],
})
