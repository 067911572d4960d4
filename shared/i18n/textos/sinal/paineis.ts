/*
 * Covers the side panel that lists channels and markers, and the notices about markers loaded from
 * a table of events. Both lists share a pattern: a search, messages for an empty result, and a
 * “parcial” line for when only some of the matches are listed. The type filter differs, as
 * channels have theirs in the panel while the marker texts send the reader to the one above the
 * traces. Keys under “sinal.marcadores” speak of the list, whatever the source of its markers, and
 * those under “sinal.marcacoes” speak of reading, removing or rejecting the table's own.
 */
import { textos } from '../../familia'

export default textos({
  'sinal.aba.grupo_aria': ['Canais e marcadores', 'Channels and markers', 'Canales y marcadores'],
  'sinal.aba.canais': ['Canais', 'Channels', 'Canales'],
  'sinal.aba.marcadores': ['Marcadores', 'Markers', 'Marcadores'],

  'sinal.canais.busca_placeholder': ['Nome ou tipo', 'Name or kind', 'Nombre o tipo'],
  'sinal.canais.busca_aria': ['Buscar canais', 'Search channels', 'Buscar canales'],
  'sinal.canais.filtro_aria': ['Tipo de canal', 'Kind of channel', 'Tipo de canal'],
  'sinal.canais.todos_tipos': ['Todos ({n})', 'All ({n})', 'Todos ({n})'],
  'sinal.canais.contador_titulo': [
    'Canais escolhidos e canais do arquivo',
    'Channels chosen and channels in the file',
    'Canales elegidos y canales del archivo',
  ],
  'sinal.canais.todos': ['Todos', 'All', 'Todos'],
  'sinal.canais.todos_titulo': [
    'Escolhe todos os canais encontrados',
    'Chooses all channels found',
    'Elige todos los canales encontrados',
  ],
  'sinal.canais.nenhum': ['Nenhum', 'None', 'Ninguno'],
  'sinal.canais.nenhum_titulo': [
    'Tira da tela todos os canais encontrados',
    'Takes all channels found off the screen',
    'Quita de la pantalla todos los canales encontrados',
  ],
  'sinal.canais.marcar_tipo': ['Escolher {tipo}', 'Choose {tipo}', 'Elegir {tipo}'],
  'sinal.canais.desmarcar_tipo': ['Tirar {tipo}', 'Remove {tipo}', 'Quitar {tipo}'],
  'sinal.canais.exibir_aria': ['Mostrar {canal}', 'Show {canal}', 'Mostrar {canal}'],
  'sinal.canais.item_titulo': [
    '{canal} · {tipo} · {unidade} · {taxa} Hz',
    '{canal} · {tipo} · {unidade} · {taxa} Hz',
    '{canal} · {tipo} · {unidade} · {taxa} Hz',
  ],
  'sinal.canais.tipo_arquivo': ['no arquivo: {tipo}', 'in the file: {tipo}', 'en el archivo: {tipo}'],
  'sinal.canais.vazio_titulo': ['Nenhum canal encontrado', 'No channel found', 'Ningún canal encontrado'],
  'sinal.canais.vazio_busca': [
    'Nenhum nome ou tipo contém “{termo}”.',
    'No name or kind contains “{termo}”.',
    'Ningún nombre o tipo contiene “{termo}”.',
  ],
  'sinal.canais.vazio_tipo': [
    'O registro não tem canais deste tipo.',
    'The recording has no channels of this kind.',
    'El registro no tiene canales de este tipo.',
  ],
  'sinal.canais.parcial': [
    'Estes são {n} de {total} canais. Busque para achar os outros.',
    'These are {n} of {total} channels. Search to find the others.',
    'Estos son {n} de {total} canales. Busque para encontrar los demás.',
  ],

  'sinal.marcadores.busca_placeholder': ['Nome do marcador', 'Name of the marker', 'Nombre del marcador'],
  'sinal.marcadores.busca_aria': ['Buscar marcadores', 'Search markers', 'Buscar marcadores'],
  'sinal.marcadores.todos_tipos': ['Todos os tipos', 'All types', 'Todos los tipos'],
  'sinal.marcadores.tipo': ['Tipo: {tipo}', 'Type: {tipo}', 'Tipo: {tipo}'],
  'sinal.marcadores.filtro_titulo': [
    'O tipo é escolhido acima do traçado',
    'The type is chosen above the traces',
    'El tipo se elige encima del trazado',
  ],
  'sinal.marcadores.vazio_titulo': ['Nenhum marcador', 'No markers', 'Ningún marcador'],
  'sinal.marcadores.vazio_mensagem': [
    'O registro não traz marcadores, e nenhuma tabela de eventos foi carregada.',
    'The recording has no markers, and no table of events was loaded.',
    'El registro no trae marcadores, y no se cargó ninguna tabla de eventos.',
  ],
  'sinal.marcadores.nenhum_titulo': [
    'Nenhum marcador encontrado',
    'No marker found',
    'Ningún marcador encontrado',
  ],
  'sinal.marcadores.nenhum_mensagem': [
    'Mude a busca ou o tipo escolhido acima do traçado.',
    'Change the search or the type chosen above the traces.',
    'Cambie la búsqueda o el tipo elegido encima del trazado.',
  ],
  'sinal.marcadores.sem_rotulo': ['Sem nome', 'Unnamed', 'Sin nombre'],
  'sinal.marcadores.centralizar': ['Ir a {tempo}', 'Go to {tempo}', 'Ir a {tempo}'],
  'sinal.marcadores.duracao': ['dura {valor} s', 'lasts {valor} s', 'dura {valor} s'],
  'sinal.marcadores.parcial': [
    'Estes são {n} de {total} marcadores. Busque para achar os outros.',
    'These are {n} of {total} markers. Search to find the others.',
    'Estos son {n} de {total} marcadores. Busque para encontrar los demás.',
  ],

  'sinal.marcacoes.lendo': ['Lendo os marcadores…', 'Reading the markers…', 'Leyendo los marcadores…'],
  'sinal.marcacoes.carregadas_titulo': [
    'Marcadores de {arquivo}: {n}',
    'Markers from {arquivo}: {n}',
    'Marcadores de {arquivo}: {n}',
  ],
  'sinal.marcacoes.remover': [
    'Tirar os marcadores da tabela',
    'Remove the table’s markers',
    'Quitar los marcadores de la tabla',
  ],
  'sinal.marcacoes.erro_titulo': [
    'Os marcadores da tabela não foram carregados',
    'The table’s markers were not loaded',
    'Los marcadores de la tabla no se cargaron',
  ],
  'sinal.marcacoes.sem_coluna_tempo': [
    'A tabela não tem uma coluna que diga quando cada evento começa, como “onset”.',
    'The table has no column that says when each event begins, such as “onset”.',
    'La tabla no tiene una columna que diga cuándo empieza cada evento, como “onset”.',
  ],
  'sinal.marcacoes.descartadas_titulo': [
    'Há eventos sem hora',
    'Some events have no time',
    'Hay eventos sin hora',
  ],
  'sinal.marcacoes.descartadas.um': [
    '{n} linha de {arquivo} não diz quando o evento começa e ficou de fora.',
    '{n} row of {arquivo} does not say when its event begins and was left out.',
    '{n} fila de {arquivo} no dice cuándo empieza el evento y quedó fuera.',
  ],
  'sinal.marcacoes.descartadas.outros': [
    '{n} linhas de {arquivo} não dizem quando o evento começa e ficaram de fora.',
    '{n} rows of {arquivo} do not say when their event begins and were left out.',
    '{n} filas de {arquivo} no dicen cuándo empieza el evento y quedaron fuera.',
  ],
})
