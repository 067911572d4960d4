import { textos } from '../../familia'

/** Masks that cannot be saved. */
export default textos({
  'erro.mascara.caminho_caracteres': [
    'Caminho {qual} inválido: há caracteres não permitidos no nome.',
    'The path {qual} is invalid: its name holds characters that are not allowed.',
    'Ruta {qual} no válida: el nombre contiene caracteres no permitidos.',
  ],
  'erro.mascara.caminho_relativo': [
    'Caminho {qual} inválido: é necessário um caminho absoluto.',
    'The path {qual} is invalid: an absolute path is needed.',
    'Ruta {qual} no válida: se necesita una ruta absoluta.',
  ],
  'erro.mascara.caminho_vazio': [
    'Caminho {qual} vazio: informe o caminho completo do arquivo.',
    'The path {qual} is empty: give the full path of the file.',
    'Ruta {qual} vacía: indique la ruta completa del archivo.',
  ],
  'erro.mascara.destino': ['de destino', 'of the destination', 'de destino'],
  'erro.mascara.dimensao_grande': [
    'Dimensão {eixo} = {valor} não cabe no formato: o campo dim[] do NIfTI-1 é um inteiro de 16 bits e vai no máximo até {limite}.',
    'Dimension {eixo} = {valor} does not fit into the format: the field dim[] of NIfTI-1 is a 16-bit integer and goes up to {limite}.',
    'La dimensión {eixo} = {valor} no cabe en el formato: el campo dim[] de NIfTI-1 es un entero de 16 bits y llega como máximo a {limite}.',
  ],
  'erro.mascara.dimensao_invalida': [
    'Dimensão {eixo} inválida ({valor}): informe um inteiro maior que zero.',
    'Invalid dimension {eixo} ({valor}): give a whole number greater than zero.',
    'Dimensión {eixo} no válida ({valor}): indique un entero mayor que cero.',
  ],
  'erro.mascara.extensao': [
    'O nome "{nome}" não serve para uma máscara NIfTI. Use a extensão .nii, ou .nii.gz para gravar comprimido.',
    'The name "{nome}" does not suit a NIfTI mask. Use the ending .nii, or .nii.gz to save it compressed.',
    'El nombre "{nome}" no sirve para una máscara NIfTI. Use la extensión .nii, o .nii.gz para guardarla comprimida.',
  ],
  'erro.mascara.falhou': [
    'Falha ao gravar a máscara: {detalhe}',
    'The mask could not be saved: {detalhe}',
    'Error al guardar la máscara: {detalhe}',
  ],
  'erro.mascara.ja_existe': [
    'Já existe um arquivo com o nome "{nome}" nesta pasta. Ele não foi alterado: escolha outro nome.',
    'There is already a file named "{nome}" in this folder. It was not changed: choose another name.',
    'Ya existe un archivo con el nombre "{nome}" en esta carpeta. No se modificó: elija otro nombre.',
  ],
  'erro.mascara.nao_gravada': [
    'Não foi possível gravar a máscara em {caminho}: {detalhe}',
    'The mask could not be saved to {caminho}: {detalhe}',
    'No se pudo guardar la máscara en {caminho}: {detalhe}',
  ],
  'erro.mascara.numeros': [
    'Os números dos segmentos não servem: é esperado, para cada um dos 256 rótulos, um inteiro de 0 a {limite}.',
    'The numbers of the segments cannot be used: for each of the 256 labels, a whole number from 0 to {limite} is expected.',
    'Los números de los segmentos no sirven: se espera, para cada una de las 256 etiquetas, un entero de 0 a {limite}.',
  ],
  'erro.mascara.origem': ['do volume de origem', 'of the source volume', 'del volumen de origen'],
  'erro.mascara.outra_grade': [
    'A máscara tem {forma} voxels, mas o volume de origem "{nome}" tem {origem}. A máscara só pode ser gravada sobre o volume em que foi desenhada: reabra esse volume no editor, ou reamostre a segmentação para a grade dele antes de gravar.',
    'The mask has {forma} voxels, but the source volume "{nome}" has {origem}. A mask can only be saved for the volume it was drawn on: open that volume in the editor again, or resample the segmentation to its grid before you save.',
    'La máscara tiene {forma} vóxeles, pero el volumen de origen "{nome}" tiene {origem}. La máscara solo puede guardarse sobre el volumen en el que se dibujó: vuelva a abrir ese volumen en el editor, o remuestree la segmentación a su cuadrícula antes de guardar.',
  ],
  'erro.mascara.pedido_invalido': [
    'Pedido de gravação inválido: informe o volume de origem, o destino e os dados da máscara.',
    'Invalid request to save: give the source volume, the destination and the data of the mask.',
    'Solicitud de guardado no válida: indique el volumen de origen, el destino y los datos de la máscara.',
  ],
  'erro.mascara.sem_dados': [
    'Os dados da máscara não chegaram: é esperado um bloco de bytes com um rótulo por voxel.',
    'The data of the mask did not arrive: a block of bytes with one label for each voxel is expected.',
    'Los datos de la máscara no llegaron: se espera un bloque de bytes con una etiqueta por vóxel.',
  ],
  'erro.mascara.sem_dimensoes': [
    'Dimensões da máscara ausentes: informe [nx, ny, nz] em voxels.',
    'The dimensions of the mask are missing: give [nx, ny, nz] in voxels.',
    'Faltan las dimensiones de la máscara: indique [nx, ny, nz] en vóxeles.',
  ],
  'erro.mascara.sem_espaco': [
    'Não há espaço em disco para gravar a máscara em {pasta}.',
    'There is not enough disk space to save the mask in {pasta}.',
    'No hay espacio en disco para guardar la máscara en {pasta}.',
  ],
  'erro.mascara.sem_pasta': [
    'A pasta de destino não existe: {pasta}. Escolha uma pasta existente para gravar a máscara.',
    'The destination folder does not exist: {pasta}. Choose an existing folder to save the mask in.',
    'La carpeta de destino no existe: {pasta}. Elija una carpeta existente para guardar la máscara.',
  ],
  'erro.mascara.sem_permissao': [
    'Sem permissão para gravar em {caminho}. Escolha outra pasta, ou ajuste as permissões da atual.',
    'No permission to write to {caminho}. Choose another folder, or change the permissions of this one.',
    'Sin permiso para escribir en {caminho}. Elija otra carpeta, o ajuste los permisos de la actual.',
  ],
  'erro.mascara.sobre_a_origem': [
    'A máscara não pode ser gravada sobre o próprio volume de origem ("{nome}"). Escolha outro nome de arquivo, por exemplo "{sugestao}".',
    'The mask cannot replace its own source volume ("{nome}"). Choose another file name, for example "{sugestao}".',
    'La máscara no puede guardarse sobre el propio volumen de origen ("{nome}"). Elija otro nombre de archivo, por ejemplo "{sugestao}".',
  ],
  'erro.mascara.tamanho_dos_dados': [
    'Os dados da máscara têm {bytes} bytes, mas {forma} voxels exigem exatamente {esperado} bytes (1 byte por voxel). Grave a máscara do mesmo volume que está aberto no editor.',
    'The data of the mask have {bytes} bytes, but {forma} voxels need exactly {esperado} bytes (1 byte for each voxel). Save the mask of the volume that is open in the editor.',
    'Los datos de la máscara tienen {bytes} bytes, pero {forma} vóxeles exigen exactamente {esperado} bytes (1 byte por vóxel). Guarde la máscara del mismo volumen que está abierto en el editor.',
  ],
  'erro.mascara.volume_ausente': [
    'O volume de origem não foi encontrado: {caminho}. Reabra a imagem no visualizador antes de gravar a máscara. Para não perder esta, devolva antes o arquivo a esse lugar e grave de novo.',
    'The source volume was not found: {caminho}. Open the image in the viewer again before you save the mask. To keep this one, first put the file back there and save again.',
    'No se encontró el volumen de origen: {caminho}. Vuelva a abrir la imagen en el visor antes de guardar la máscara. Para no perder esta, devuelva antes el archivo a ese lugar y guarde de nuevo.',
  ],
  'erro.mascara.volume_compactado': [
    'Não foi possível descompactar o cabeçalho do volume de origem: {detalhe}. O arquivo .gz pode estar corrompido — abra o volume no visualizador para confirmar.',
    'The header of the source volume could not be decompressed: {detalhe}. The .gz file may be damaged — open the volume in the viewer to make sure.',
    'No se pudo descomprimir el encabezado del volumen de origen: {detalhe}. El archivo .gz puede estar dañado — abra el volumen en el visor para confirmarlo.',
  ],
  'erro.mascara.volume_ilegivel': [
    'Não foi possível ler o volume de origem: {caminho}',
    'The source volume could not be read: {caminho}',
    'No se pudo leer el volumen de origen: {caminho}',
  ],
  'erro.mascara.volume_inacessivel': [
    'Não foi possível acessar o volume de origem: {caminho}',
    'The source volume could not be reached: {caminho}',
    'No se pudo acceder al volumen de origen: {caminho}',
  ],
  'erro.mascara.volume_magic': [
    '"{nome}" não é um volume NIfTI: o campo "magic" traz "{magic}" em vez de {esperado}. Arquivos Analyze 7.5 antigos não servem como origem da geometria.',
    '"{nome}" is not a NIfTI volume: the field "magic" holds "{magic}" instead of {esperado}. Old Analyze 7.5 files cannot give the geometry.',
    '"{nome}" no es un volumen NIfTI: el campo "magic" contiene "{magic}" en lugar de {esperado}. Los archivos Analyze 7.5 antiguos no sirven como origen de la geometría.',
  ],
  'erro.mascara.volume_n_dimensoes': [
    '"{nome}" declara {n} dimensões, fora da faixa válida (1 a 7) do formato NIfTI.',
    '"{nome}" declares {n} dimensions, outside the valid range (1 to 7) of the NIfTI format.',
    '"{nome}" declara {n} dimensiones, fuera del intervalo válido (1 a 7) del formato NIfTI.',
  ],
  'erro.mascara.volume_nao_e_arquivo': [
    '"{nome}" não é um arquivo — selecione o volume NIfTI de origem.',
    '"{nome}" is not a file — select the source NIfTI volume.',
    '"{nome}" no es un archivo — seleccione el volumen NIfTI de origen.',
  ],
  'erro.mascara.volume_sem_assinatura': [
    '"{nome}" não é um volume NIfTI válido: o cabeçalho não traz a assinatura esperada (348 bytes para NIfTI-1 ou 540 para NIfTI-2). Abra o volume no visualizador antes de segmentar.',
    '"{nome}" is not a valid NIfTI volume: its header does not have the expected signature (348 bytes for NIfTI-1 or 540 for NIfTI-2). Open the volume in the viewer before you segment it.',
    '"{nome}" no es un volumen NIfTI válido: el encabezado no tiene la firma esperada (348 bytes para NIfTI-1 o 540 para NIfTI-2). Abra el volumen en el visor antes de segmentar.',
  ],
  'erro.mascara.volume_sem_hdr': [
    'O arquivo de cabeçalho (.hdr) de "{nome}" não foi encontrado na mesma pasta. No NIfTI de dois arquivos, o .hdr e o .img precisam estar juntos para que a geometria seja lida.',
    'The header file (.hdr) of "{nome}" was not found in the same folder. In two-file NIfTI, the .hdr and the .img have to be together for the geometry to be read.',
    'No se encontró en la misma carpeta el archivo de encabezado (.hdr) de "{nome}". En el NIfTI de dos archivos, el .hdr y el .img deben estar juntos para poder leer la geometría.',
  ],
  'erro.mascara.volume_sem_permissao': [
    'Sem permissão de leitura para o volume de origem: {caminho}',
    'No permission to read the source volume: {caminho}',
    'Sin permiso de lectura para el volumen de origen: {caminho}',
  ],
  'erro.mascara.volume_vazio': [
    'O volume de origem "{nome}" está vazio.',
    'The source volume "{nome}" is empty.',
    'El volumen de origen "{nome}" está vacío.',
  ],
  'erro.mascara.voxels_demais': [
    'A máscara pedida tem {forma} = {total} voxels e ultrapassa o limite de {limite} (512³). Reamostre o volume antes de segmentar.',
    'The mask has {forma} = {total} voxels, more than the limit of {limite} (512³). Resample the volume before you segment it.',
    'La máscara solicitada tiene {forma} = {total} vóxeles y supera el límite de {limite} (512³). Remuestree el volumen antes de segmentar.',
  ],
})
