import { textos } from '../../familia'

/** Volumes that cannot be read. */
export default textos({
  'erro.nifti.ausente': [
    'Arquivo não encontrado: {caminho}',
    'File not found: {caminho}',
    'Archivo no encontrado: {caminho}',
  ],
  'erro.nifti.binario': [
    'Volumes binários de 1 bit por voxel ainda não são suportados.',
    'Binary volumes with 1 bit for each voxel are not supported yet.',
    'Los volúmenes binarios de 1 bit por vóxel aún no son compatibles.',
  ],
  'erro.nifti.cabecalho_compactado': [
    'Não foi possível descompactar o cabeçalho: {detalhe}',
    'The header could not be decompressed: {detalhe}',
    'No se pudo descomprimir el encabezado: {detalhe}',
  ],
  'erro.nifti.cabecalho_truncado': [
    '"{nome}" está truncado: o cabeçalho NIfTI-{versao} está incompleto.',
    '"{nome}" is cut short: its NIfTI-{versao} header is incomplete.',
    '"{nome}" está truncado: el encabezado NIfTI-{versao} está incompleto.',
  ],
  'erro.nifti.caminho_caracteres': [
    'Caminho de arquivo inválido: caracteres não permitidos.',
    'Invalid file path: it holds characters that are not allowed.',
    'Ruta de archivo no válida: contiene caracteres no permitidos.',
  ],
  'erro.nifti.caminho_relativo': [
    'Caminho de arquivo inválido: é necessário um caminho absoluto.',
    'Invalid file path: an absolute path is needed.',
    'Ruta de archivo no válida: se necesita una ruta absoluta.',
  ],
  'erro.nifti.caminho_vazio': [
    'Caminho de arquivo inválido: informe o caminho completo do volume NIfTI.',
    'Invalid file path: give the full path of the NIfTI volume.',
    'Ruta de archivo no válida: indique la ruta completa del volumen NIfTI.',
  ],
  'erro.nifti.cifti': [
    '"{nome}" é um arquivo CIFTI: traz valores por vértice do córtex e por região, não um volume. Separe-o em volume (NIfTI) e superfícies (GIFTI) e abra um deles.',
    '"{nome}" is a CIFTI file: it holds values by cortical vertex and by region, not a volume. Separate it into a volume (NIfTI) and surfaces (GIFTI), and open one of them.',
    '"{nome}" es un archivo CIFTI: contiene valores por vértice de la corteza y por región, no un volumen. Sepárelo en volumen (NIfTI) y superficies (GIFTI) y abra uno de ellos.',
  ],
  'erro.nifti.colorido': [
    'Este volume é colorido ({tipo}), com um trio/quarteto de bytes por voxel. Volumes coloridos ainda não são exibidos pelo visualizador, que trabalha com valores escalares (intensidade por voxel). Converta o arquivo para um tipo escalar, como float32, antes de abrir.',
    'This volume is in colour ({tipo}), with three or four bytes for each voxel. The viewer does not show colour volumes yet: it works with scalar values (one intensity for each voxel). Convert the file to a scalar type, such as float32, before you open it.',
    'Este volumen es en color ({tipo}), con tres o cuatro bytes por vóxel. El visor aún no muestra volúmenes en color: trabaja con valores escalares (una intensidad por vóxel). Convierta el archivo a un tipo escalar, como float32, antes de abrirlo.',
  ],
  'erro.nifti.complexo': [
    'Este volume guarda números complexos ({tipo}), que ainda não são exibidos. Extraia a magnitude ou a fase antes de abrir.',
    'This volume holds complex numbers ({tipo}), which are not shown yet. Extract the magnitude or the phase before you open it.',
    'Este volumen contiene números complejos ({tipo}), que aún no se muestran. Extraiga la magnitud o la fase antes de abrirlo.',
  ],
  'erro.nifti.coordenada_fora': [
    'Coordenada {eixo} = {valor} está fora do volume: os valores válidos vão de 0 a {ultimo}.',
    'Coordinate {eixo} = {valor} is outside the volume: valid values go from 0 to {ultimo}.',
    'La coordenada {eixo} = {valor} está fuera del volumen: los valores válidos van de 0 a {ultimo}.',
  ],
  'erro.nifti.coordenada_invalida': [
    'Coordenada {eixo} inválida: informe um número inteiro de voxel.',
    'Invalid coordinate {eixo}: give the whole number of a voxel.',
    'Coordenada {eixo} no válida: indique un número entero de vóxel.',
  ],
  'erro.nifti.descompactado_grande': [
    'O volume descompactado ultrapassa o limite de {limite} aceito pelo visualizador.',
    'Decompressed, the volume takes more than the {limite} that the viewer accepts.',
    'El volumen descomprimido supera el límite de {limite} que acepta el visor.',
  ],
  'erro.nifti.eixo_negativo': [
    'O cabeçalho de "{nome}" está danificado: declara {tamanho} voxels no eixo {eixo}. Copie o arquivo de novo da origem.',
    'The header of "{nome}" is damaged: it declares {tamanho} voxels along axis {eixo}. Copy the file again from its source.',
    'El encabezado de "{nome}" está dañado: declara {tamanho} vóxeles en el eje {eixo}. Copie el archivo de nuevo desde su origen.',
  ],
  'erro.nifti.falhou': [
    'Falha ao ler o arquivo NIfTI: {detalhe}',
    'The NIfTI file could not be read: {detalhe}',
    'Error al leer el archivo NIfTI: {detalhe}',
  ],
  'erro.nifti.grande_demais': [
    'O arquivo tem {tamanho} e ultrapassa o limite de {limite} aceito pelo visualizador. Recorte o volume ou reduza a resolução antes de abrir.',
    'The file has {tamanho}, more than the {limite} that the viewer accepts. Crop the volume or lower its resolution before you open it.',
    'El archivo tiene {tamanho} y supera el límite de {limite} que acepta el visor. Recorte el volumen o reduzca la resolución antes de abrirlo.',
  ],
  'erro.nifti.gz_danificado': [
    'Não foi possível descompactar "{nome}". O arquivo .gz pode estar corrompido ou incompleto.',
    '"{nome}" could not be decompressed. The .gz file may be damaged or incomplete.',
    'No se pudo descomprimir "{nome}". El archivo .gz puede estar dañado o incompleto.',
  ],
  'erro.nifti.ilegivel': [
    'Não foi possível ler o arquivo: {caminho}',
    'The file could not be read: {caminho}',
    'No se pudo leer el archivo: {caminho}',
  ],
  'erro.nifti.img_nao_localizado': [
    '"{nome}" usa o formato NIfTI de dois arquivos (magic "{magic}"), mas o arquivo .img correspondente não foi localizado.',
    '"{nome}" uses the two-file NIfTI format (magic "{magic}"), but the .img file that belongs to it was not found.',
    '"{nome}" usa el formato NIfTI de dos archivos (magic "{magic}"), pero no se encontró el archivo .img correspondiente.',
  ],
  'erro.nifti.inacessivel': [
    'Não foi possível acessar o arquivo: {caminho}',
    'The file could not be reached: {caminho}',
    'No se pudo acceder al archivo: {caminho}',
  ],
  'erro.nifti.indice_fora.outros': [
    'Índice temporal {indice} fora da faixa: este volume tem {n} pontos temporais (0 a {ultimo}).',
    'Time index {indice} is out of range: this volume has {n} time points (0 to {ultimo}).',
    'Índice temporal {indice} fuera de rango: este volumen tiene {n} puntos temporales (0 a {ultimo}).',
  ],
  'erro.nifti.indice_fora.um': [
    'Índice temporal {indice} fora da faixa: este volume tem {n} ponto temporal (0 a {ultimo}).',
    'Time index {indice} is out of range: this volume has {n} time point (0 to {ultimo}).',
    'Índice temporal {indice} fuera de rango: este volumen tiene {n} punto temporal (0 a {ultimo}).',
  ],
  'erro.nifti.indice_invalido': [
    'Índice temporal inválido: informe um número inteiro maior ou igual a zero.',
    'Invalid time index: give a whole number, zero or more.',
    'Índice temporal no válido: indique un número entero mayor o igual que cero.',
  ],
  'erro.nifti.magic': [
    '"{nome}" não é um arquivo NIfTI: o campo "magic" traz "{magic}" em vez de {esperado}. Arquivos Analyze 7.5 antigos ainda não são suportados.',
    '"{nome}" is not a NIfTI file: the field "magic" holds "{magic}" instead of {esperado}. Old Analyze 7.5 files are not supported yet.',
    '"{nome}" no es un archivo NIfTI: el campo "magic" contiene "{magic}" en lugar de {esperado}. Los archivos Analyze 7.5 antiguos aún no son compatibles.',
  ],
  'erro.nifti.magic_esperado': [
    '"n+{versao}" ou "ni{versao}"',
    '"n+{versao}" or "ni{versao}"',
    '"n+{versao}" o "ni{versao}"',
  ],
  'erro.nifti.magic_vazio': ['(vazio)', '(empty)', '(vacío)'],
  'erro.nifti.n_dimensoes': [
    '"{nome}" declara {n} dimensões, valor fora da faixa válida (1 a 7) do formato NIfTI.',
    '"{nome}" declares {n} dimensions, outside the valid range (1 to 7) of the NIfTI format.',
    '"{nome}" declara {n} dimensiones, fuera del intervalo válido (1 a 7) del formato NIfTI.',
  ],
  'erro.nifti.nao_e_arquivo': [
    '"{nome}" não é um arquivo — selecione um volume NIfTI.',
    '"{nome}" is not a file — select a NIfTI volume.',
    '"{nome}" no es un archivo — seleccione un volumen NIfTI.',
  ],
  'erro.nifti.nao_e_serie': [
    '"{nome}" é um volume 3D ({forma}) e não possui série temporal. A curva de sinal por voxel só existe em volumes 4D, como fMRI ou PET dinâmico.',
    '"{nome}" is a 3-D volume ({forma}) and has no time series. The signal curve of a voxel exists only in 4-D volumes, such as fMRI or dynamic PET.',
    '"{nome}" es un volumen 3D ({forma}) y no tiene serie temporal. La curva de señal por vóxel solo existe en volúmenes 4D, como fMRI o PET dinámico.',
  ],
  'erro.nifti.sem_assinatura': [
    '"{nome}" não é um arquivo NIfTI válido: o cabeçalho não tem a assinatura esperada (348 bytes para NIfTI-1 ou 540 para NIfTI-2).',
    '"{nome}" is not a valid NIfTI file: its header does not have the expected signature (348 bytes for NIfTI-1 or 540 for NIfTI-2).',
    '"{nome}" no es un archivo NIfTI válido: el encabezado no tiene la firma esperada (348 bytes para NIfTI-1 o 540 para NIfTI-2).',
  ],
  'erro.nifti.sem_coordenadas': [
    'Parâmetros inválidos: informe o arquivo e as coordenadas do voxel.',
    'Invalid parameters: give the file and the coordinates of the voxel.',
    'Parámetros no válidos: indique el archivo y las coordenadas del vóxel.',
  ],
  'erro.nifti.sem_hdr': [
    'O arquivo de cabeçalho (.hdr) correspondente a "{nome}" não foi encontrado na mesma pasta. No formato NIfTI de dois arquivos, o .hdr e o .img precisam estar juntos.',
    'The header file (.hdr) that belongs to "{nome}" was not found in the same folder. In the two-file NIfTI format, the .hdr and the .img have to be together.',
    'No se encontró en la misma carpeta el archivo de encabezado (.hdr) correspondiente a "{nome}". En el formato NIfTI de dos archivos, el .hdr y el .img deben estar juntos.',
  ],
  'erro.nifti.sem_img': [
    'O arquivo de dados (.img) correspondente a "{nome}" não foi encontrado na mesma pasta. No formato NIfTI de dois arquivos, o .hdr e o .img precisam estar juntos.',
    'The data file (.img) that belongs to "{nome}" was not found in the same folder. In the two-file NIfTI format, the .hdr and the .img have to be together.',
    'No se encontró en la misma carpeta el archivo de datos (.img) correspondiente a "{nome}". En el formato NIfTI de dos archivos, el .hdr y el .img deben estar juntos.',
  ],
  'erro.nifti.sem_inicio': [
    'o campo "vox_offset", que diz onde começam os dados, não é um número.',
    'the field "vox_offset", which says where the data begin, is not a number.',
    'el campo "vox_offset", que indica dónde comienzan los datos, no es un número.',
  ],
  'erro.nifti.sem_permissao': [
    'Sem permissão de leitura para: {caminho}',
    'No permission to read: {caminho}',
    'Sin permiso de lectura para: {caminho}',
  ],
  'erro.nifti.serie_longa': [
    '"{nome}" tem {n} pontos temporais, mais do que a curva de sinal por voxel aceita ({limite}).',
    '"{nome}" has {n} time points, more than the signal curve of a voxel accepts ({limite}).',
    '"{nome}" tiene {n} puntos temporales, más de los que acepta la curva de señal por vóxel ({limite}).',
  ],
  'erro.nifti.tipo': [
    'Tipo de dado não suportado no cabeçalho NIfTI: {tipo}. São aceitos uint8, int8, int16, uint16, int32, uint32, int64, uint64, float32 e float64.',
    'Data type in the NIfTI header that is not supported: {tipo}. Accepted are uint8, int8, int16, uint16, int32, uint32, int64, uint64, float32 and float64.',
    'Tipo de dato no compatible en el encabezado NIfTI: {tipo}. Se aceptan uint8, int8, int16, uint16, int32, uint32, int64, uint64, float32 y float64.',
  ],
  'erro.nifti.tipo_binario': ['binário (1 bit)', 'binary (1 bit)', 'binario (1 bit)'],
  'erro.nifti.tipo_codigo': ['código {codigo}', 'code {codigo}', 'código {codigo}'],
  'erro.nifti.tipo_desconhecido': ['desconhecido', 'unknown', 'desconocido'],
  'erro.nifti.truncado': [
    'O arquivo está truncado: são esperados {esperado} de dados de imagem ({forma} voxels de {tipo}), mas há apenas {disponivel} disponíveis.',
    'The file is cut short: {esperado} of image data are expected ({forma} voxels of {tipo}), but there are only {disponivel}.',
    'El archivo está truncado: se esperan {esperado} de datos de imagen ({forma} vóxeles de {tipo}), pero solo hay {disponivel} disponibles.',
  ],
  'erro.nifti.vazio': [
    'O arquivo "{nome}" está vazio.',
    'The file "{nome}" is empty.',
    'El archivo "{nome}" está vacío.',
  ],
})
