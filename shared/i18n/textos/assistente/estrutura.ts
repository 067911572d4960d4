import { textos } from '../../familia'

/** What the assistant reads of a file, and the person sees before it goes. */
export default textos({
  'assistente.estrutura.afim': ['afim {matriz}', 'affine {matriz}', 'afín {matriz}'],
  'assistente.estrutura.canais.um': ['{n} canal', '{n} channel', '{n} canal'],
  'assistente.estrutura.canais.outros': ['{n} canais', '{n} channels', '{n} canales'],
  'assistente.estrutura.chaves.um': [
    '{n} chave no nível raiz',
    '{n} key at the top level',
    '{n} clave en el nivel raíz',
  ],
  'assistente.estrutura.chaves.outros': [
    '{n} chaves no nível raiz',
    '{n} keys at the top level',
    '{n} claves en el nivel raíz',
  ],
  'assistente.estrutura.coluna_retida': [
    'coluna {n} (título não enviado)',
    'column {n} (heading not sent)',
    'columna {n} (título no enviado)',
  ],
  'assistente.estrutura.colunas.um': ['{n} coluna', '{n} column', '{n} columna'],
  'assistente.estrutura.colunas.outros': ['{n} colunas', '{n} columns', '{n} columnas'],
  'assistente.estrutura.colunas_cortadas': [
    'nomes das {limite} primeiras colunas',
    'names of the first {limite} columns',
    'nombres de las primeras {limite} columnas',
  ],
  'assistente.estrutura.colunas_retidas.um': [
    '{n} nome de coluna não foi enviado, porque pode dizer quem é alguém',
    '{n} column name was not sent, since it may tell who somebody is',
    '{n} nombre de columna no se envió, porque puede decir quién es alguien',
  ],
  'assistente.estrutura.colunas_retidas.outros': [
    '{n} nomes de coluna não foram enviados, porque podem dizer quem é alguém',
    '{n} column names were not sent, since they may tell who somebody is',
    '{n} nombres de columna no se enviaron, porque pueden decir quién es alguien',
  ],
  'assistente.estrutura.duracao': ['{segundos} s', '{segundos} s', '{segundos} s'],
  'assistente.estrutura.formas': [
    'qform {qform} · sform {sform}',
    'qform {qform} · sform {sform}',
    'qform {qform} · sform {sform}',
  ],
  'assistente.estrutura.itens.um': ['lista com {n} item', 'list of {n} item', 'lista con {n} elemento'],
  'assistente.estrutura.itens.outros': [
    'lista com {n} itens',
    'list of {n} items',
    'lista con {n} elementos',
  ],
  'assistente.estrutura.json_ilegivel': ['JSON ilegível', 'unreadable JSON', 'JSON ilegible'],
  'assistente.estrutura.orientacao': ['orientação {letras}', 'orientation {letras}', 'orientación {letras}'],
  'assistente.estrutura.primeira_linha_retida': [
    'a primeira linha não foi enviada, porque pode dizer quem é alguém: sem nomes de coluna',
    'the first line was not sent, since it may tell who somebody is: no column names',
    'la primera línea no se envió, porque puede decir quién es alguien: sin nombres de columna',
  ],
  'assistente.estrutura.sem_cabecalho': [
    'sem linha de cabeçalho: os nomes de coluna não foram enviados',
    'no header row: column names were not sent',
    'sin fila de encabezado: no se enviaron los nombres de las columnas',
  ],
  'assistente.estrutura.taxas_distintas': ['taxas: {lista}', 'rates: {lista}', 'frecuencias: {lista}'],
  'assistente.estrutura.tipos_de_canal': ['tipos: {lista}', 'types: {lista}', 'tipos: {lista}'],
  'assistente.estrutura.tr': ['TR {tr} {unidade}', 'TR {tr} {unidade}', 'TR {tr} {unidade}'],
  'assistente.estrutura.volumes.um': ['{n} volume', '{n} volume', '{n} volumen'],
  'assistente.estrutura.volumes.outros': ['{n} volumes', '{n} volumes', '{n} volúmenes'],
  'assistente.estrutura.voxels': ['{dimensoes} voxels', '{dimensoes} voxels', '{dimensoes} vóxeles'],
})
