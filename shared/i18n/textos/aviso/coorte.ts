import { textos } from '../../familia'

/** What a new cohort was built without. */
export default textos({
  'aviso.coorte.arquivos_nao_lidos': [
    'Parte da pasta do projeto não pôde ser lida: há pastas sem permissão, aninhadas demais, ou atalhos que não levam a um arquivo. O que está nelas não entrou na coorte.',
    "Part of the project's folder could not be read: some folders deny access or are nested too deeply, or links lead to no file. What they hold is not in the cohort.",
    'Una parte de la carpeta del proyecto no se pudo leer: hay carpetas sin permiso o demasiado anidadas, o enlaces que no llevan a un archivo. Lo que contienen no entró en la cohorte.',
  ],
  'aviso.coorte.colunas_homonimas': [
    'A tabela clínica tem mais de uma coluna com o mesmo nome, e só a primeira de cada entrou na coorte: {colunas}.',
    'The clinical table has more than one column with the same name, and only the first of each is in the cohort: {colunas}.',
    'La tabla clínica tiene más de una columna con el mismo nombre, y solo la primera de cada una entró en la cohorte: {colunas}.',
  ],
  'aviso.coorte.linhas_de_outros.um': [
    'Uma linha da tabela clínica ficou de fora: fala de "{exemplo}", que não está no projeto.',
    'One row of the clinical table was left out: it is about "{exemplo}", who is not in the project.',
    'Una fila de la tabla clínica quedó fuera: habla de "{exemplo}", que no está en el proyecto.',
  ],
  'aviso.coorte.linhas_de_outros.outros': [
    '{n} linhas da tabela clínica ficaram de fora: falam de pessoas que não estão no projeto, como "{exemplo}".',
    '{n} rows of the clinical table were left out: they are about people who are not in the project, such as "{exemplo}".',
    '{n} filas de la tabla clínica quedaron fuera: hablan de personas que no están en el proyecto, como "{exemplo}".',
  ],
  'aviso.coorte.linhas_repetidas.um': [
    'Uma linha da tabela clínica ficou de fora: não identifica ninguém ou repete uma pessoa, de quem vale a primeira linha.',
    'One row of the clinical table was left out: it identifies nobody, or repeats a person, whose first row counts.',
    'Una fila de la tabla clínica quedó fuera: no identifica a nadie o repite a una persona, de la que vale la primera fila.',
  ],
  'aviso.coorte.linhas_repetidas.outros': [
    '{n} linhas da tabela clínica ficaram de fora: não identificam ninguém ou repetem uma pessoa, de quem vale a primeira linha.',
    '{n} rows of the clinical table were left out: they identify nobody, or repeat a person, whose first row counts.',
    '{n} filas de la tabla clínica quedaron fuera: no identifican a nadie o repiten a una persona, de la que vale la primera fila.',
  ],
  'aviso.coorte.participantes_demais': [
    'Entraram na coorte os primeiros {limite} dos {total} participantes do projeto.',
    "The cohort took the first {limite} of the project's {total} participants.",
    'En la cohorte entraron los primeros {limite} de los {total} participantes del proyecto.',
  ],
})
