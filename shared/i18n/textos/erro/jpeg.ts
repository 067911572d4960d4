import { textos } from '../../familia'

/** Why a JPEG image inside a DICOM file cannot be decoded. */
export default textos({
  'erro.jpeg.amostragem_nao_suportada': [
    'As cores da imagem JPEG foram reduzidas de uma forma que não é aceita.',
    'The colours of the JPEG image were reduced in a way that is not supported.',
    'Los colores de la imagen JPEG se redujeron de una forma que no se admite.',
  ],
  'erro.jpeg.aritmetico_nao_suportado': [
    'A imagem usa JPEG com codificação aritmética, que não é aceita. Converta-a para JPEG sem perdas ou para um formato sem compressão.',
    'The image uses JPEG with arithmetic coding, which is not supported. Convert it to lossless JPEG or to a format without compression.',
    'La imagen usa JPEG con codificación aritmética, que no se admite. Conviértala a JPEG sin pérdida o a un formato sin compresión.',
  ],
  'erro.jpeg.bits_alocados_invalidos': [
    'O arquivo reserva {bits} bits para cada valor da imagem JPEG; são aceitos 8, 16 e 32.',
    'The file allocates {bits} bits to each value of the JPEG image; 8, 16 and 32 are supported.',
    'El archivo reserva {bits} bits para cada valor de la imagen JPEG; se admiten 8, 16 y 32.',
  ],
  'erro.jpeg.codigo_huffman_invalido': [
    'Os dados JPEG estão corrompidos: há um código que não existe na tabela da imagem.',
    "The JPEG data are damaged: they hold a code that is not in the image's table.",
    'Los datos JPEG están dañados: hay un código que no existe en la tabla de la imagen.',
  ],
  'erro.jpeg.componente_desconhecido': [
    'Os dados JPEG estão corrompidos: descrevem uma cor que a imagem não tem.',
    'The JPEG data are damaged: they describe a colour that the image does not have.',
    'Los datos JPEG están dañados: describen un color que la imagen no tiene.',
  ],
  'erro.jpeg.componentes_divergentes': [
    'A imagem JPEG tem {jpeg} valores por pixel, e o arquivo DICOM declara {dicom}.',
    'The JPEG image has {jpeg} values per pixel, and the DICOM file declares {dicom}.',
    'La imagen JPEG tiene {jpeg} valores por píxel y el archivo DICOM declara {dicom}.',
  ],
  'erro.jpeg.componentes_nao_suportados': [
    'A imagem JPEG tem {componentes} valores por pixel; são aceitos de 1 a 4.',
    'The JPEG image has {componentes} values per pixel; 1 to 4 are supported.',
    'La imagen JPEG tiene {componentes} valores por píxel; se admiten de 1 a 4.',
  ],
  'erro.jpeg.dados_truncados': [
    'Os dados JPEG terminam antes do fim da imagem. O arquivo pode estar incompleto.',
    'The JPEG data end before the image does. The file may be incomplete.',
    'Los datos JPEG terminan antes que la imagen. El archivo puede estar incompleto.',
  ],
  'erro.jpeg.dimensoes_divergentes': [
    'A imagem JPEG tem {jpeg} pixels, e o arquivo DICOM declara {dicom}.',
    'The JPEG image has {jpeg} pixels, and the DICOM file declares {dicom}.',
    'La imagen JPEG tiene {jpeg} píxeles y el archivo DICOM declara {dicom}.',
  ],
  'erro.jpeg.dimensoes_invalidas': [
    'A imagem JPEG não informa um tamanho válido: são aceitos até 64 milhões de pixels.',
    'The JPEG image does not give a valid size: up to 64 million pixels are supported.',
    'La imagen JPEG no indica un tamaño válido: se admiten hasta 64 millones de píxeles.',
  ],
  'erro.jpeg.marcador_invalido': [
    'Os dados JPEG estão corrompidos: há um trecho de tipo desconhecido e tamanho inválido.',
    'The JPEG data are damaged: they hold a section of unknown type and invalid length.',
    'Los datos JPEG están dañados: hay una sección de tipo desconocido y tamaño no válido.',
  ],
  'erro.jpeg.precisao_excede': [
    'Os valores da imagem JPEG têm {bits} bits, e o arquivo DICOM só reserva {alocados}.',
    'The values of the JPEG image have {bits} bits, and the DICOM file only allocates {alocados}.',
    'Los valores de la imagen JPEG tienen {bits} bits y el archivo DICOM solo reserva {alocados}.',
  ],
  'erro.jpeg.precisao_nao_suportada': [
    'Este tipo de imagem JPEG não é aceito com valores de {bits} bits.',
    'This type of JPEG image is not supported with values of {bits} bits.',
    'Este tipo de imagen JPEG no se admite con valores de {bits} bits.',
  ],
  'erro.jpeg.preditor_invalido': [
    'Os dados JPEG estão corrompidos: a forma de previsão declarada ({preditor}) não é válida.',
    'The JPEG data are damaged: the declared way of prediction ({preditor}) is not valid.',
    'Los datos JPEG están dañados: la forma de predicción declarada ({preditor}) no es válida.',
  ],
  'erro.jpeg.processo_nao_suportado': [
    'O tipo de JPEG desta imagem ({marcador}) não é aceito. Converta-a para JPEG sem perdas ou para um formato sem compressão.',
    "This image's type of JPEG ({marcador}) is not supported. Convert it to lossless JPEG or to a format without compression.",
    'El tipo de JPEG de esta imagen ({marcador}) no se admite. Conviértala a JPEG sin pérdida o a un formato sin compresión.',
  ],
  'erro.jpeg.progressivo_nao_suportado': [
    'A imagem usa JPEG progressivo, que não é aceito. Converta-a para JPEG sem perdas ou para um formato sem compressão.',
    'The image uses progressive JPEG, which is not supported. Convert it to lossless JPEG or to a format without compression.',
    'La imagen usa JPEG progresivo, que no se admite. Conviértala a JPEG sin pérdida o a un formato sin compresión.',
  ],
  'erro.jpeg.quadro_ausente': [
    'O quadro {indice} não está nos dados JPEG, que só têm {total}.',
    'Frame {indice} is not in the JPEG data, which only have {total}.',
    'El cuadro {indice} no está en los datos JPEG, que solo tienen {total}.',
  ],
  'erro.jpeg.reinicio_ausente': [
    'Os dados JPEG estão corrompidos: falta uma das marcas que separam as partes da imagem.',
    'The JPEG data are damaged: one of the marks between the parts of the image is missing.',
    'Los datos JPEG están dañados: falta una de las marcas que separan las partes de la imagen.',
  ],
  'erro.jpeg.segmento_truncado': [
    'Os dados JPEG estão corrompidos ou incompletos: um trecho do cabeçalho tem tamanho inválido.',
    'The JPEG data are damaged or incomplete: a section of the header has an invalid length.',
    'Los datos JPEG están dañados o incompletos: una sección del encabezado tiene un tamaño no válido.',
  ],
  'erro.jpeg.sem_quadro': [
    'Os dados JPEG não descrevem nenhuma imagem.',
    'The JPEG data describe no image.',
    'Los datos JPEG no describen ninguna imagen.',
  ],
  'erro.jpeg.sem_soi': [
    'O arquivo declara uma imagem JPEG, mas não contém uma.',
    'The file declares a JPEG image but does not contain one.',
    'El archivo declara una imagen JPEG, pero no contiene ninguna.',
  ],
  'erro.jpeg.sem_varredura': [
    'Os dados JPEG estão incompletos: faltam os pixels da imagem ou de uma das suas cores.',
    'The JPEG data are incomplete: the pixels of the image or of one of its colours are missing.',
    'Los datos JPEG están incompletos: faltan los píxeles de la imagen o de uno de sus colores.',
  ],
  'erro.jpeg.tabela_huffman_ausente': [
    'Os dados JPEG estão incompletos: falta a tabela de códigos da imagem.',
    "The JPEG data are incomplete: the image's table of codes is missing.",
    'Los datos JPEG están incompletos: falta la tabla de códigos de la imagen.',
  ],
  'erro.jpeg.tabela_huffman_invalida': [
    'Os dados JPEG estão corrompidos: a tabela de códigos da imagem não é válida.',
    "The JPEG data are damaged: the image's table of codes is not valid.",
    'Los datos JPEG están dañados: la tabla de códigos de la imagen no es válida.',
  ],
  'erro.jpeg.tabela_quantizacao_ausente': [
    'Os dados JPEG estão incompletos: falta a tabela de quantização da imagem.',
    "The JPEG data are incomplete: the image's quantisation table is missing.",
    'Los datos JPEG están incompletos: falta la tabla de cuantización de la imagen.',
  ],
  'erro.jpeg.tabela_quantizacao_invalida': [
    'Os dados JPEG estão corrompidos: a tabela de quantização da imagem não é válida.',
    "The JPEG data are damaged: the image's quantisation table is not valid.",
    'Los datos JPEG están dañados: la tabla de cuantización de la imagen no es válida.',
  ],
})
