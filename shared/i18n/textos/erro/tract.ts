import { textos } from '../../familia'

/** Tractograms that cannot be read. */
export default textos({
  'erro.tract.arquivo_ausente': [
    'O arquivo "{arquivo}" não foi encontrado.',
    'The file "{arquivo}" was not found.',
    'No se encontró el archivo "{arquivo}".',
  ],
  'erro.tract.arquivo_grande': [
    'O arquivo "{arquivo}" tem {bytes} bytes, e o limite é de {limite}. Divida o feixe em arquivos menores.',
    'The file "{arquivo}" has {bytes} bytes, and the limit is {limite}. Split the bundle into smaller files.',
    'El archivo "{arquivo}" tiene {bytes} bytes y el límite es de {limite}. Divida el haz en archivos más pequeños.',
  ],
  'erro.tract.arquivo_vazio': [
    'O arquivo "{arquivo}" está vazio.',
    'The file "{arquivo}" is empty.',
    'El archivo "{arquivo}" está vacío.',
  ],
  'erro.tract.caminho_invalido': [
    'O caminho do feixe não é válido.',
    "The bundle's path is not valid.",
    'La ruta del haz no es válida.',
  ],
  'erro.tract.formato_desconhecido': [
    'O conteúdo de "{arquivo}" não é TRK nem TCK.',
    'The content of "{arquivo}" is neither TRK nor TCK.',
    'El contenido de "{arquivo}" no es TRK ni TCK.',
  ],
  'erro.tract.leitura_falhou': [
    'Não foi possível ler o feixe: {detalhe}',
    'Could not read the bundle: {detalhe}',
    'No se pudo leer el haz: {detalhe}',
  ],
  'erro.tract.passo_invalido': [
    'O passo da amostra precisa ser um número inteiro de 1 a {limite}.',
    "The sample's step must be a whole number from 1 to {limite}.",
    'El paso de la muestra debe ser un número entero de 1 a {limite}.',
  ],
  'erro.tract.pontos_demais': [
    'O feixe tem mais de {limite} pontos, e não cabe na memória. Carregue uma amostra, com um passo maior.',
    'The bundle has more than {limite} points and does not fit in memory. Load a sample, with a larger step.',
    'El haz tiene más de {limite} puntos y no cabe en la memoria. Cargue una muestra, con un paso mayor.',
  ],
  'erro.tract.streamlines_demais': [
    'O feixe tem mais de {limite} streamlines. Carregue uma amostra, com um passo maior.',
    'The bundle has more than {limite} streamlines. Load a sample, with a larger step.',
    'El haz tiene más de {limite} streamlines. Cargue una muestra, con un paso mayor.',
  ],
  'erro.tract.tck_arquivo_externo': [
    'Os pontos deste TCK estão em outro arquivo ("{arquivo}"), o que não é aceito. Salve-o de novo em um arquivo só.',
    'The points of this TCK are in another file ("{arquivo}"), which is not supported. Save it again as a single file.',
    'Los puntos de este TCK están en otro archivo ("{arquivo}"), lo que no se admite. Guárdelo de nuevo en un solo archivo.',
  ],
  'erro.tract.tck_cabecalho': [
    'O cabeçalho TCK de "{arquivo}" não termina: falta a linha END.',
    'The TCK header of "{arquivo}" does not end: the line END is missing.',
    'El encabezado TCK de "{arquivo}" no termina: falta la línea END.',
  ],
  'erro.tract.tck_datatype': [
    'O tipo de dado do TCK é "{datatype}"; são aceitos Float32LE e Float32BE.',
    'The data type of the TCK is "{datatype}"; Float32LE and Float32BE are supported.',
    'El tipo de dato del TCK es "{datatype}"; se admiten Float32LE y Float32BE.',
  ],
  'erro.tract.tck_offset_invalido': [
    'O cabeçalho TCK diz que os pontos começam no byte {offset}, mas o arquivo tem {bytes} bytes.',
    'The TCK header says that the points begin at byte {offset}, but the file has {bytes} bytes.',
    'El encabezado TCK dice que los puntos empiezan en el byte {offset}, pero el archivo tiene {bytes} bytes.',
  ],
  'erro.tract.tck_sem_offset': [
    'O cabeçalho TCK de "{arquivo}" não diz onde os pontos começam: falta o campo "file".',
    'The TCK header of "{arquivo}" does not say where the points begin: the field "file" is missing.',
    'El encabezado TCK de "{arquivo}" no dice dónde empiezan los puntos: falta el campo "file".',
  ],
  'erro.tract.tck_streamline_longa': [
    'A streamline {indice} tem mais de {limite} pontos. O arquivo deve estar corrompido.',
    'Streamline {indice} has more than {limite} points. The file must be damaged.',
    'La streamline {indice} tiene más de {limite} puntos. El archivo debe de estar dañado.',
  ],
  'erro.tract.trk_cabecalho_curto': [
    'O arquivo "{arquivo}" está truncado: o cabeçalho TRK está incompleto.',
    'The file "{arquivo}" is truncated: its TRK header is incomplete.',
    'El archivo "{arquivo}" está truncado: el encabezado TRK está incompleto.',
  ],
  'erro.tract.trk_escalares_invalidos': [
    'O cabeçalho TRK declara {escalares} escalares e {propriedades} propriedades; cada número vai de 0 a {limite}.',
    'The TRK header declares {escalares} scalars and {propriedades} properties; each number goes from 0 to {limite}.',
    'El encabezado TRK declara {escalares} escalares y {propriedades} propiedades; cada número va de 0 a {limite}.',
  ],
  'erro.tract.trk_pontos_invalidos': [
    'A streamline {indice} declara {pontos} pontos, fora da faixa de 0 a {limite}. O arquivo deve estar corrompido.',
    'Streamline {indice} declares {pontos} points, outside the range from 0 to {limite}. The file must be damaged.',
    'La streamline {indice} declara {pontos} puntos, fuera del rango de 0 a {limite}. El archivo debe de estar dañado.',
  ],
  'erro.tract.trk_streamline_invalida': [
    'O arquivo está truncado: a streamline {indice} declara {pontos} pontos, mas restam só {bytes} bytes.',
    'The file is truncated: streamline {indice} declares {pontos} points, but only {bytes} bytes are left.',
    'El archivo está truncado: la streamline {indice} declara {pontos} puntos, pero solo quedan {bytes} bytes.',
  ],
  'erro.tract.trk_tamanho_cabecalho': [
    'O cabeçalho TRK de "{arquivo}" declara o tamanho {valor}, quando o formato usa 1000.',
    'The TRK header of "{arquivo}" declares the size {valor}, while the format uses 1000.',
    'El encabezado TRK de "{arquivo}" declara el tamaño {valor}, cuando el formato usa 1000.',
  ],
  'erro.tract.truncado': [
    'O arquivo "{arquivo}" terminou antes do esperado.',
    'The file "{arquivo}" ended earlier than expected.',
    'El archivo "{arquivo}" terminó antes de lo esperado.',
  ],
  'erro.tract.vazio': [
    'O arquivo "{arquivo}" não contém nenhuma streamline.',
    'The file "{arquivo}" contains no streamline.',
    'El archivo "{arquivo}" no contiene ninguna streamline.',
  ],
})
