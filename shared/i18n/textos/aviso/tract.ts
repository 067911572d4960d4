import { textos } from '../../familia'

/** Oddities of a tractogram that don't stop its reading. */
export default textos({
  'aviso.tract.cauda_ignorada': [
    'Os últimos {bytes} bytes do arquivo não formam uma streamline e foram ignorados.',
    'The last {bytes} bytes of the file do not form a streamline and were ignored.',
    'Los últimos {bytes} bytes del archivo no forman una streamline y se ignoraron.',
  ],
  'aviso.tract.contagem_divergente': [
    'O cabeçalho declara {declaradas} streamlines, mas o arquivo contém {lidas}.',
    'The header declares {declaradas} streamlines, but the file contains {lidas}.',
    'El encabezado declara {declaradas} streamlines, pero el archivo contiene {lidas}.',
  ],
  'aviso.tract.decimado': [
    'Amostra: 1 streamline a cada {passo}, {mostradas} ao todo.',
    'Sample: 1 streamline in every {passo}, {mostradas} in all.',
    'Muestra: 1 streamline de cada {passo}, {mostradas} en total.',
  ],
  'aviso.tract.ordem_voxel_divergente': [
    'O cabeçalho declara a ordem de voxels "{declarada}", mas a matriz implica "{implicada}". A matriz foi seguida.',
    'The header declares the voxel order "{declarada}", but its matrix implies "{implicada}". The matrix was followed.',
    'El encabezado declara el orden de vóxeles "{declarada}", pero la matriz implica "{implicada}". Se siguió la matriz.',
  ],
  'aviso.tract.sem_afim': [
    'O cabeçalho não traz uma matriz utilizável, e os pontos ficaram como estão gravados: podem não se alinhar a outros volumes.',
    'The header has no usable matrix, so the points were left as stored: they may not line up with other volumes.',
    'El encabezado no trae una matriz utilizable y los puntos quedaron como están grabados: pueden no alinearse con otros volúmenes.',
  ],
  'aviso.tract.tck_sem_fecho': [
    'O arquivo "{arquivo}" termina sem a marca de fim: pode estar incompleto.',
    'The file "{arquivo}" ends without its end mark: it may be incomplete.',
    'El archivo "{arquivo}" termina sin la marca de fin: puede estar incompleto.',
  ],
  'aviso.tract.voxel_size_invalido': [
    'O cabeçalho traz um tamanho de voxel inválido ({voxel}), e os pontos ficaram como estão gravados.',
    'The header has an invalid voxel size ({voxel}), so the points were left as stored.',
    'El encabezado trae un tamaño de vóxel no válido ({voxel}) y los puntos quedaron como están grabados.',
  ],
})
