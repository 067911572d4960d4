import { textos } from '../../familia'

/** What can be done about a model's weights. */
export default textos({
  'modelos.acao.baixar': ['Baixar {tamanho}', 'Download {tamanho}', 'Descargar {tamanho}'],
  'modelos.acao.baixar_dica': [
    'Baixar e conferir os pesos: {tamanho}',
    'Download and verify the weights: {tamanho}',
    'Descargar y comprobar los pesos: {tamanho}',
  ],
  'modelos.acao.baixando': ['Baixando…', 'Downloading…', 'Descargando…'],
  'modelos.acao.pronto': ['Pronto', 'Ready', 'Listo'],
  'modelos.acao.pronto_dica': [
    'Os pesos estão neste computador',
    'The weights are on this computer',
    'Los pesos están en este equipo',
  ],
  'modelos.acao.instalar_local': [
    'Instalar de uma pasta',
    'Install from a folder',
    'Instalar desde una carpeta',
  ],
  'modelos.acao.instalar_local_titulo': [
    'Pasta com os pesos de {titulo}',
    'Folder with the weights of {titulo}',
    'Carpeta con los pesos de {titulo}',
  ],
  'modelos.acao.instalar_local_dica': [
    'Ninguém publica estes pesos já prontos. Origem: {fonte}. Como são feitos: {receita}.',
    'Nobody publishes these weights ready-made. Source: {fonte}. How they are made: {receita}.',
    'Nadie publica estos pesos ya hechos. Origen: {fonte}. Cómo se hacen: {receita}.',
  ],
  'modelos.acao.sem_origem': [
    'Esta versão não conhece a origem nem o SHA-256 destes pesos: não pode buscá-los nem conferi-los.',
    'This version does not know the source or the SHA-256 of these weights: it can neither fetch nor verify them.',
    'Esta versión no conoce el origen ni el SHA-256 de estos pesos: no puede buscarlos ni comprobarlos.',
  ],
  'modelos.acao.cancelando': ['Cancelando…', 'Cancelling…', 'Cancelando…'],
  'modelos.acao.cancelar_dica': ['Parar o download', 'Stop the download', 'Detener la descarga'],
  'modelos.acao.ler_licenca': ['Ler os termos', 'Read the terms', 'Leer los términos'],
  'modelos.acao.ler_licenca_dica': [
    'Ver em que condições os autores permitem o uso',
    'See on which conditions the authors allow its use',
    'Ver en qué condiciones permiten el uso los autores',
  ],
})
