import { textos } from '../../familia'

/** Sound HDF5 files that this reader cannot read, and files that are cut short or none. */
export default textos({
  'erro.hdf5.escala': [
    'O filtro scaleoffset deste arquivo usa E-scaling, que este leitor ainda não decodifica. Reexporte o arquivo sem compressão ou com gzip.',
    'The scaleoffset filter of this file uses E-scaling, which this reader does not decode yet. Export the file again without compression or with gzip.',
    'El filtro scaleoffset de este archivo usa E-scaling, que este lector aún no decodifica. Vuelva a exportar el archivo sin compresión o con gzip.',
  ],
  'erro.hdf5.filtro': [
    'Filtro HDF5 {filtro} não é suportado. Este leitor descomprime apenas gzip/deflate, shuffle, fletcher32 e scaleoffset.',
    'The HDF5 filter {filtro} is not supported. This reader decompresses only gzip/deflate, shuffle, fletcher32 and scaleoffset.',
    'El filtro HDF5 {filtro} no es compatible. Este lector solo descomprime gzip/deflate, shuffle, fletcher32 y scaleoffset.',
  ],
  'erro.hdf5.indice': [
    'Layout fragmentado versão 4 com {indice} não é suportado. Reescreva o arquivo com a compatibilidade padrão do HDF5 (libver "earliest").',
    'Chunked layout version 4 with {indice} is not supported. Write the file again with the standard compatibility of HDF5 (libver "earliest").',
    'El diseño fragmentado versión 4 con {indice} no es compatible. Vuelva a escribir el archivo con la compatibilidad estándar de HDF5 (libver "earliest").',
  ],
  'erro.hdf5.indice_arvore': [
    'B-tree v1 dentro de um layout v4 (combinação inválida)',
    'a B-tree v1 within a layout v4 (an invalid combination)',
    'un B-tree v1 dentro de un diseño v4 (combinación no válida)',
  ],
  'erro.hdf5.indice_blocos': [
    'índice de blocos "{tipo}"',
    'a chunk index "{tipo}"',
    'un índice de bloques "{tipo}"',
  ],
  'erro.hdf5.indice_tipo': ['índice de tipo {tipo}', 'an index of type {tipo}', 'un índice de tipo {tipo}'],
  'erro.hdf5.sem_assinatura': [
    'O arquivo não é HDF5: a assinatura {assinatura} não foi encontrada.',
    'The file is not HDF5: the signature {assinatura} was not found.',
    'El archivo no es HDF5: no se encontró la firma {assinatura}.',
  ],
  'erro.hdf5.truncado': [
    'Arquivo HDF5 truncado: pedido de {pedido} byte(s) em {inicio}, mas o arquivo tem {tamanho} byte(s).',
    'The HDF5 file is cut short: {pedido} byte(s) should stand at {inicio}, but the file has {tamanho} byte(s).',
    'Archivo HDF5 truncado: se pidieron {pedido} byte(s) en {inicio}, pero el archivo tiene {tamanho} byte(s).',
  ],
})
