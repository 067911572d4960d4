import { textos } from '../../familia'

/** How the assistant's context speaks of a table and its columns. */
export default textos({
  'assistente.coluna.ausentes.um': ['{n} ausente', '{n} missing value', '{n} valor ausente'],
  'assistente.coluna.ausentes.outros': ['{n} ausentes', '{n} missing values', '{n} valores ausentes'],
  'assistente.coluna.faixa': ['de {min} a {max}', '{min} to {max}', 'de {min} a {max}'],
  'assistente.coluna.niveis': ['níveis: {lista}', 'levels: {lista}', 'niveles: {lista}'],
  'assistente.estrutura.linhas.um': ['{n} linha', '{n} row', '{n} fila'],
  'assistente.estrutura.linhas.outros': ['{n} linhas', '{n} rows', '{n} filas'],
  'assistente.tipo.data': ['data', 'date', 'fecha'],
  'assistente.tipo.fator': ['fator', 'factor', 'factor'],
  'assistente.tipo.logico': ['lógico', 'logical', 'lógico'],
  'assistente.tipo.numero': ['número', 'number', 'número'],
  'assistente.tipo.texto': ['texto', 'text', 'texto'],
})
