import { textos } from '../familia'

/** What every screen says of the downloads of public datasets. */
export default textos({
  'downloads.parar.um': ['Parar {n} download', 'Stop {n} download', 'Detener {n} descarga'],
  'downloads.parar.outros': ['Parar {n} downloads', 'Stop {n} downloads', 'Detener {n} descargas'],
  'downloads.parar_todos': ['Parar todos', 'Stop all', 'Detener todas'],
  'downloads.parar_pergunta.um': ['Parar {n} download?', 'Stop {n} download?', '¿Detener {n} descarga?'],
  'downloads.parar_pergunta.outros': [
    'Parar {n} downloads?',
    'Stop {n} downloads?',
    '¿Detener {n} descargas?',
  ],
  'downloads.parar_texto': [
    'Os arquivos que já chegaram inteiros ficam no disco. Os que estão pela metade são descartados.',
    'Files that have arrived whole stay on the disk. Those that are halfway are discarded.',
    'Los archivos que ya llegaron enteros quedan en el disco. Los que están a medias se descartan.',
  ],
  'downloads.parados.um': ['{n} download parado', '{n} download stopped', '{n} descarga detenida'],
  'downloads.parados.outros': ['{n} downloads parados', '{n} downloads stopped', '{n} descargas detenidas'],
  'downloads.parar_erro': [
    'Os downloads não foram parados',
    'The downloads were not stopped',
    'Las descargas no se detuvieron',
  ],
  'downloads.seu_titulo': [
    'Suas alterações foram guardadas',
    'Your changes were kept',
    'Sus cambios se conservaron',
  ],
  'downloads.seus.um': [
    '{arquivo} é agora o arquivo publicado. O que você tinha está ao lado, em “{guardado}”.',
    '{arquivo} is now the published file. What you had is beside it, in “{guardado}”.',
    '{arquivo} es ahora el archivo publicado. Lo que usted tenía está al lado, en “{guardado}”.',
  ],
  'downloads.seus.outros': [
    'Chegaram os arquivos publicados. {n} que você tinha alterado estão ao lado deles, como “{guardado}”.',
    'The published files have arrived. {n} that you had changed are beside them, such as “{guardado}”.',
    'Llegaron los archivos publicados. {n} que usted había modificado están al lado, como “{guardado}”.',
  ],
  'downloads.guardado': [
    'O que você tinha neste arquivo está em “{arquivo}”',
    'What you had in this file is in “{arquivo}”',
    'Lo que usted tenía en este archivo está en “{arquivo}”',
  ],
  'downloads.substituido': [
    'No lugar deste arquivo está agora o da versão {versao}.',
    'In its place is now the file of version {versao}.',
    'En su lugar está ahora el archivo de la versión {versao}.',
  ],
  'downloads.substituido_por_outro': [
    'No lugar deste arquivo está agora o de um download mais novo.',
    'In its place is now the file of a newer download.',
    'En su lugar está ahora el archivo de una descarga más reciente.',
  ],
})
