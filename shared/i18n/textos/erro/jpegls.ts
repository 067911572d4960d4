import { textos } from '../../familia'

/** JPEG-LS images inside DICOM files: why one cannot be decoded, and what to know of one that lost precision. */
export default textos({
  'dicom.jpegls.perda_controlada': [
    'Esta imagem foi comprimida com perda controlada: cada valor pode diferir do original em até {near}.',
    'This image was compressed with limited loss: each value may differ from the original by up to {near}.',
    'Esta imagen se comprimió con pérdida controlada: cada valor puede diferir del original hasta en {near}.',
  ],
  'erro.jpegls.amostragem_nao_suportada': [
    'As cores da imagem JPEG-LS foram reduzidas, o que não é aceito.',
    'The colours of the JPEG-LS image were reduced, which is not supported.',
    'Los colores de la imagen JPEG-LS se redujeron, lo que no se admite.',
  ],
  'erro.jpegls.bits_alocados_invalidos': [
    'O arquivo reserva {bits} bits para cada valor da imagem JPEG-LS; são aceitos 8, 16 e 32.',
    'The file allocates {bits} bits to each value of the JPEG-LS image; 8, 16 and 32 are supported.',
    'El archivo reserva {bits} bits para cada valor de la imagen JPEG-LS; se admiten 8, 16 y 32.',
  ],
  'erro.jpegls.codigo_invalido': [
    'Os dados JPEG-LS estão corrompidos: há um código que não pode existir neste ponto da imagem.',
    'The JPEG-LS data are damaged: they hold a code that cannot occur at this point of the image.',
    'Los datos JPEG-LS están dañados: hay un código que no puede existir en este punto de la imagen.',
  ],
  'erro.jpegls.componente_desconhecido': [
    'Os dados JPEG-LS estão corrompidos: descrevem uma cor que a imagem não tem.',
    'The JPEG-LS data are damaged: they describe a colour that the image does not have.',
    'Los datos JPEG-LS están dañados: describen un color que la imagen no tiene.',
  ],
  'erro.jpegls.componentes_divergentes': [
    'A imagem JPEG-LS tem {jpegls} valores por pixel, e o arquivo DICOM declara {dicom}.',
    'The JPEG-LS image has {jpegls} values per pixel, and the DICOM file declares {dicom}.',
    'La imagen JPEG-LS tiene {jpegls} valores por píxel y el archivo DICOM declara {dicom}.',
  ],
  'erro.jpegls.componentes_nao_suportados': [
    'A imagem JPEG-LS tem {componentes} valores por pixel; são aceitos de 1 a 4.',
    'The JPEG-LS image has {componentes} values per pixel; 1 to 4 are supported.',
    'La imagen JPEG-LS tiene {componentes} valores por píxel; se admiten de 1 a 4.',
  ],
  'erro.jpegls.corrida_invalida': [
    'Os dados JPEG-LS estão corrompidos: uma sequência de valores iguais passa do fim da linha.',
    'The JPEG-LS data are damaged: a sequence of equal values goes beyond the end of its row.',
    'Los datos JPEG-LS están dañados: una secuencia de valores iguales pasa del final de la fila.',
  ],
  'erro.jpegls.dados_truncados': [
    'Os dados JPEG-LS terminam antes do fim da imagem. O arquivo pode estar incompleto.',
    'The JPEG-LS data end before the image does. The file may be incomplete.',
    'Los datos JPEG-LS terminan antes que la imagen. El archivo puede estar incompleto.',
  ],
  'erro.jpegls.dimensoes_divergentes': [
    'A imagem JPEG-LS tem {jpegls} pixels, e o arquivo DICOM declara {dicom}.',
    'The JPEG-LS image has {jpegls} pixels, and the DICOM file declares {dicom}.',
    'La imagen JPEG-LS tiene {jpegls} píxeles y el archivo DICOM declara {dicom}.',
  ],
  'erro.jpegls.dimensoes_invalidas': [
    'A imagem JPEG-LS não informa um tamanho válido: são aceitos até 64 milhões de pixels.',
    'The JPEG-LS image does not give a valid size: up to 64 million pixels are supported.',
    'La imagen JPEG-LS no indica un tamaño válido: se admiten hasta 64 millones de píxeles.',
  ],
  'erro.jpegls.entrelacamento_nao_suportado': [
    'A ordem em que a imagem JPEG-LS guarda as cores (modo {modo}) não é aceita.',
    'The order in which the JPEG-LS image stores its colours (mode {modo}) is not supported.',
    'El orden en que la imagen JPEG-LS guarda los colores (modo {modo}) no se admite.',
  ],
  'erro.jpegls.extensao_dimensoes_nao_suportada': [
    'A imagem JPEG-LS usa a extensão para imagens muito grandes, que não é aceita.',
    'The JPEG-LS image uses the extension for very large images, which is not supported.',
    'La imagen JPEG-LS usa la extensión para imágenes muy grandes, que no se admite.',
  ],
  'erro.jpegls.marcador_invalido': [
    'Os dados JPEG-LS estão corrompidos: há um trecho de tipo desconhecido e tamanho inválido.',
    'The JPEG-LS data are damaged: they hold a section of unknown type and invalid length.',
    'Los datos JPEG-LS están dañados: hay una sección de tipo desconocido y tamaño no válido.',
  ],
  'erro.jpegls.near_invalido': [
    'Os dados JPEG-LS estão corrompidos: a perda declarada ({near}) é grande demais para os valores da imagem.',
    "The JPEG-LS data are damaged: the declared loss ({near}) is too large for the image's values.",
    'Los datos JPEG-LS están dañados: la pérdida declarada ({near}) es demasiado grande para los valores de la imagen.',
  ],
  'erro.jpegls.parametros_invalidos': [
    'Os dados JPEG-LS estão corrompidos: os parâmetros da compressão não são válidos.',
    'The JPEG-LS data are damaged: the parameters of the compression are not valid.',
    'Los datos JPEG-LS están dañados: los parámetros de la compresión no son válidos.',
  ],
  'erro.jpegls.precisao_excede': [
    'Os valores da imagem JPEG-LS têm {bits} bits, e o arquivo DICOM só reserva {alocados}.',
    'The values of the JPEG-LS image have {bits} bits, and the DICOM file only allocates {alocados}.',
    'Los valores de la imagen JPEG-LS tienen {bits} bits y el archivo DICOM solo reserva {alocados}.',
  ],
  'erro.jpegls.precisao_nao_suportada': [
    'A imagem JPEG-LS tem valores de {bits} bits; são aceitos de 2 a 16.',
    'The JPEG-LS image has values of {bits} bits; 2 to 16 are supported.',
    'La imagen JPEG-LS tiene valores de {bits} bits; se admiten de 2 a 16.',
  ],
  'erro.jpegls.processo_nao_suportado': [
    'O arquivo declara JPEG-LS, mas a imagem é de outro tipo de JPEG ({marcador}).',
    'The file declares JPEG-LS, but the image is of another type of JPEG ({marcador}).',
    'El archivo declara JPEG-LS, pero la imagen es de otro tipo de JPEG ({marcador}).',
  ],
  'erro.jpegls.quadro_ausente': [
    'O quadro {indice} não está nos dados JPEG-LS, que só têm {total}.',
    'Frame {indice} is not in the JPEG-LS data, which only have {total}.',
    'El cuadro {indice} no está en los datos JPEG-LS, que solo tienen {total}.',
  ],
  'erro.jpegls.reinicio_ausente': [
    'Os dados JPEG-LS estão corrompidos: falta uma das marcas que separam as partes da imagem.',
    'The JPEG-LS data are damaged: one of the marks between the parts of the image is missing.',
    'Los datos JPEG-LS están dañados: falta una de las marcas que separan las partes de la imagen.',
  ],
  'erro.jpegls.segmento_truncado': [
    'Os dados JPEG-LS estão corrompidos ou incompletos: um trecho do cabeçalho tem tamanho inválido.',
    'The JPEG-LS data are damaged or incomplete: a section of the header has an invalid length.',
    'Los datos JPEG-LS están dañados o incompletos: una sección del encabezado tiene un tamaño no válido.',
  ],
  'erro.jpegls.sem_quadro': [
    'Os dados JPEG-LS não descrevem nenhuma imagem.',
    'The JPEG-LS data describe no image.',
    'Los datos JPEG-LS no describen ninguna imagen.',
  ],
  'erro.jpegls.sem_soi': [
    'O arquivo declara uma imagem JPEG-LS, mas não contém uma.',
    'The file declares a JPEG-LS image but does not contain one.',
    'El archivo declara una imagen JPEG-LS, pero no contiene ninguna.',
  ],
  'erro.jpegls.sem_varredura': [
    'Os dados JPEG-LS estão incompletos: faltam os pixels da imagem ou de uma das suas cores.',
    'The JPEG-LS data are incomplete: the pixels of the image or of one of its colours are missing.',
    'Los datos JPEG-LS están incompletos: faltan los píxeles de la imagen o de uno de sus colores.',
  ],
  'erro.jpegls.tabela_mapeamento_nao_suportada': [
    'A imagem JPEG-LS usa uma paleta de valores própria, o que não é aceito.',
    'The JPEG-LS image uses a palette of values of its own, which is not supported.',
    'La imagen JPEG-LS usa una paleta de valores propia, lo que no se admite.',
  ],
})
