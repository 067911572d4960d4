import { textos } from '../../familia'

/** The form of an analysis' parameters. */
export default textos({
  'laboratorio.faixa.exata.um': ['{n} arquivo', '{n} file', '{n} archivo'],
  'laboratorio.faixa.exata.outros': ['{n} arquivos', '{n} files', '{n} archivos'],
  'laboratorio.faixa.intervalo': [
    'de {min} a {max} arquivos',
    '{min} to {max} files',
    'de {min} a {max} archivos',
  ],
  'laboratorio.faixa.ou_mais': ['{n} ou mais arquivos', '{n} or more files', '{n} o más archivos'],
  'laboratorio.faixa.qualquer': [
    'qualquer número de arquivos',
    'any number of files',
    'cualquier número de archivos',
  ],
  'laboratorio.param.coluna_ausente': [
    '{coluna} (não está nesta tabela)',
    '{coluna} (not in this table)',
    '{coluna} (no está en esta tabla)',
  ],
  'laboratorio.param.colunas_escolhidas.um': [
    '{n} coluna escolhida',
    '{n} column chosen',
    '{n} columna elegida',
  ],
  'laboratorio.param.colunas_escolhidas.outros': [
    '{n} colunas escolhidas',
    '{n} columns chosen',
    '{n} columnas elegidas',
  ],
  'laboratorio.param.colunas_ilegiveis': [
    'As colunas da tabela não puderam ser lidas: escreva o nome.',
    'The columns of the table could not be read: type the name.',
    'No se pudieron leer las columnas de la tabla: escriba el nombre.',
  ],
  'laboratorio.param.filtrar': ['Filtrar', 'Filter', 'Filtrar'],
  'laboratorio.param.filtrar_vazio': [
    'Nenhum nome com este texto.',
    'No name with this text.',
    'Ningún nombre con este texto.',
  ],
  'laboratorio.param.erro_colunas': [
    'As colunas da tabela não puderam ser lidas: {erro} Escreva o nome.',
    'The columns of the table could not be read: {erro} Type the name.',
    'No se pudieron leer las columnas de la tabla: {erro} Escriba el nombre.',
  ],
  'laboratorio.param.lendo_colunas': [
    'Lendo as colunas da tabela…',
    'Reading the columns of the table…',
    'Leyendo las columnas de la tabla…',
  ],
  'laboratorio.param.nao': ['Não', 'No', 'No'],
  'laboratorio.param.padrao': ['Padrão da análise', 'Default of the analysis', 'Valor del análisis'],
  'laboratorio.param.placeholder_coluna': ['Nome da coluna', 'Column name', 'Nombre de la columna'],
  'laboratorio.param.placeholder_colunas': [
    'Nomes separados por vírgula',
    'Names separated by commas',
    'Nombres separados por comas',
  ],
  'laboratorio.param.selecione': ['Escolha…', 'Choose…', 'Elija…'],
  'laboratorio.param.selecione_coluna': ['Escolha uma coluna…', 'Choose a column…', 'Elija una columna…'],
  'laboratorio.param.sem_opcoes': [
    'Esta análise não oferece opções aqui.',
    'This analysis offers no options here.',
    'Este análisis no ofrece opciones aquí.',
  ],
  'laboratorio.param.sem_tabela': [
    'Escolha uma tabela nas entradas para ver as colunas, ou escreva o nome.',
    'Choose a table among the inputs to see its columns, or type the name.',
    'Elija una tabla en las entradas para ver las columnas, o escriba el nombre.',
  ],
  'laboratorio.param.sim': ['Sim', 'Yes', 'Sí'],
  'laboratorio.parametros.nenhum': [
    'Esta análise não tem parâmetros.',
    'This analysis has no parameters.',
    'Este análisis no tiene parámetros.',
  ],
  'laboratorio.parametros.restaurar': ['Restaurar padrões', 'Restore defaults', 'Restaurar valores'],
  'laboratorio.parametros.restaurar.dica': [
    'Voltar todos os parâmetros aos valores da análise',
    'Set all parameters back to the values of the analysis',
    'Devolver todos los parámetros a los valores del análisis',
  ],
  'laboratorio.parametros.titulo': ['Parâmetros', 'Parameters', 'Parámetros'],
  'laboratorio.validacao.inteiro': [
    'Escreva um número inteiro.',
    'Write a whole number.',
    'Escriba un número entero.',
  ],
  'laboratorio.validacao.maximo': [
    'O maior valor aceito é {valor}.',
    'The largest accepted value is {valor}.',
    'El mayor valor aceptado es {valor}.',
  ],
  'laboratorio.validacao.milhares': [
    'Escreva o número sem separar os milhares.',
    'Write the number without separating the thousands.',
    'Escriba el número sin separar los millares.',
  ],
  'laboratorio.validacao.minimo': [
    'O menor valor aceito é {valor}.',
    'The smallest accepted value is {valor}.',
    'El menor valor aceptado es {valor}.',
  ],
  'laboratorio.validacao.numero': [
    'Isto não é um número. Exemplo: 0,5',
    'This is not a number. Example: 0.5',
    'Esto no es un número. Ejemplo: 0,5',
  ],
  'laboratorio.validacao.obrigatorio': [
    'Preencha este campo.',
    'Fill in this field.',
    'Complete este campo.',
  ],
})
