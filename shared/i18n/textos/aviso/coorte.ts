import { textos } from '../../familia'

/** What a new cohort was built without. */
export default textos({
  'aviso.coorte.arquivos_nao_lidos': [
    'Parte da pasta do projeto não pôde ser lida: há pastas sem permissão, aninhadas demais, ou atalhos que não levam a um arquivo. O que está nelas não entrou na coorte.',
    "Part of the project's folder could not be read: some folders deny access or are nested too deeply, or links lead to no file. What they hold is not in the cohort.",
    'Una parte de la carpeta del proyecto no se pudo leer: hay carpetas sin permiso o demasiado anidadas, o enlaces que no llevan a un archivo. Lo que contienen no entró en la cohorte.',
  ],
  'aviso.coorte.arquivos_iguais.um': [
    'Um arquivo ficou de fora, "{exemplo}": na mesma sessão há outro do mesmo tipo, tarefa, aquisição e repetição (run), e só o primeiro entra na coorte.',
    'One file was left out, "{exemplo}": its session has another of the same kind, task, acquisition and run, and only the first is in the cohort.',
    'Un archivo quedó fuera, "{exemplo}": en la misma sesión hay otro del mismo tipo, tarea, adquisición y repetición (run), y solo el primero entra en la cohorte.',
  ],
  'aviso.coorte.arquivos_iguais.outros': [
    '{n} arquivos ficaram de fora, como "{exemplo}": na mesma sessão há outro do mesmo tipo, tarefa, aquisição e repetição (run), e só o primeiro entra na coorte.',
    '{n} files were left out, such as "{exemplo}": their session has another of the same kind, task, acquisition and run, and only the first is in the cohort.',
    '{n} archivos quedaron fuera, como "{exemplo}": en la misma sesión hay otro del mismo tipo, tarea, adquisición y repetición (run), y solo el primero entra en la cohorte.',
  ],
  'aviso.coorte.colunas_homonimas': [
    'Em "{arquivo}" há colunas com o nome de outra, da própria tabela ou da que a coorte monta, e elas ficaram de fora: {colunas}.',
    'In "{arquivo}" some columns have the name of another one, of the same table or of the one that the cohort makes, and were left out: {colunas}.',
    'En "{arquivo}" hay columnas con el nombre de otra, de la misma tabla o de la que arma la cohorte, y quedaron fuera: {colunas}.',
  ],
  'aviso.coorte.id_preterido': [
    'Em "{arquivo}", a coluna "{coluna}" diz de quem é cada linha, e não "{id}", que só numera as linhas ou não identifica ninguém do projeto.',
    'In "{arquivo}", the column "{coluna}" says whom each row is about, not "{id}", which only numbers the rows or identifies nobody in the project.',
    'En "{arquivo}", la columna "{coluna}" dice de quién es cada fila, y no "{id}", que solo numera las filas o no identifica a nadie del proyecto.',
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
    'Uma linha de "{arquivo}" ficou de fora: não identifica ninguém ou repete uma pessoa, de quem vale a primeira linha.',
    'One row of "{arquivo}" was left out: it identifies nobody, or repeats a person, whose first row counts.',
    'Una fila de "{arquivo}" quedó fuera: no identifica a nadie o repite a una persona, de la que vale la primera fila.',
  ],
  'aviso.coorte.linhas_repetidas.outros': [
    '{n} linhas de "{arquivo}" ficaram de fora: não identificam ninguém ou repetem uma pessoa, de quem vale a primeira linha.',
    '{n} rows of "{arquivo}" were left out: they identify nobody, or repeat a person, whose first row counts.',
    '{n} filas de "{arquivo}" quedaron fuera: no identifican a nadie o repiten a una persona, de la que vale la primera fila.',
  ],
  'aviso.coorte.participantes_demais': [
    'Entraram na coorte os primeiros {limite} dos {total} participantes do projeto.',
    "The cohort took the first {limite} of the project's {total} participants.",
    'En la cohorte entraron los primeros {limite} de los {total} participantes del proyecto.',
  ],
  'aviso.coorte.zeros_perdidos.um': [
    'Uma linha de "{arquivo}" ficou de fora: "{exemplo}" provavelmente é {conjunto}, sem os zeros que uma planilha apagou. Formate a coluna como texto, escreva {conjunto} nela e monte a coorte de novo.',
    'One row of "{arquivo}" was left out: "{exemplo}" is probably {conjunto}, without the zeros that a spreadsheet dropped. Format the column as text, write {conjunto} in it and build the cohort again.',
    'Una fila de "{arquivo}" quedó fuera: "{exemplo}" probablemente es {conjunto}, sin los ceros que borró una hoja de cálculo. Dé formato de texto a la columna, escriba {conjunto} en ella y arme la cohorte de nuevo.',
  ],
  'aviso.coorte.zeros_perdidos.outros': [
    '{n} linhas de "{arquivo}" ficaram de fora: "{exemplo}", por exemplo, provavelmente é {conjunto}, sem os zeros que uma planilha apagou. Formate a coluna como texto, escreva nela as pessoas como no projeto e monte a coorte de novo.',
    '{n} rows of "{arquivo}" were left out: "{exemplo}", for example, is probably {conjunto}, without the zeros that a spreadsheet dropped. Format the column as text, write the people in it as the project does and build the cohort again.',
    '{n} filas de "{arquivo}" quedaron fuera: "{exemplo}", por ejemplo, probablemente es {conjunto}, sin los ceros que borró una hoja de cálculo. Dé formato de texto a la columna, escriba en ella a las personas como en el proyecto y arme la cohorte de nuevo.',
  ],
})
