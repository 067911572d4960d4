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
  'aviso.coorte.celulas_mescladas.um': [
    'Em "{arquivo}", uma linha sem nada na coluna "{coluna}" contou como da pessoa da linha de cima, como ficam as células mescladas.',
    'In "{arquivo}", one row with nothing in the column "{coluna}" was counted as the person\'s in the row above, as merged cells leave it.',
    'En "{arquivo}", una fila sin nada en la columna "{coluna}" contó como de la persona de la fila de arriba, como quedan las celdas combinadas.',
  ],
  'aviso.coorte.celulas_mescladas.outros': [
    'Em "{arquivo}", {n} linhas sem nada na coluna "{coluna}" contaram como da pessoa da linha de cima, como ficam as células mescladas.',
    'In "{arquivo}", {n} rows with nothing in the column "{coluna}" were counted as the person\'s in the row above, as merged cells leave it.',
    'En "{arquivo}", {n} filas sin nada en la columna "{coluna}" contaron como de la persona de la fila de arriba, como quedan las celdas combinadas.',
  ],
  'aviso.coorte.codigos_parecidos.um': [
    'Uma pessoa ficou sem os dados de "{arquivo}": {codigos} podem ser {pessoa}, e não dá para saber qual é. Escreva nela {pessoa} e monte a coorte de novo.',
    'One person is without the data of "{arquivo}": {codigos} may be {pessoa}, and nobody can know which one is. Write {pessoa} in it and build the cohort again.',
    'Una persona quedó sin los datos de "{arquivo}": {codigos} pueden ser {pessoa}, y no se puede saber cuál es. Escriba en ella {pessoa} y arme la cohorte de nuevo.',
  ],
  'aviso.coorte.codigos_parecidos.outros': [
    '{n} pessoas ficaram sem os dados de "{arquivo}": {codigos}, por exemplo, podem ser {pessoa}, e não dá para saber qual é. Escreva nela as pessoas como no projeto e monte a coorte de novo.',
    '{n} people are without the data of "{arquivo}": {codigos}, for example, may be {pessoa}, and nobody can know which one is. Write the people in it as the project does and build the cohort again.',
    '{n} personas quedaron sin los datos de "{arquivo}": {codigos}, por ejemplo, pueden ser {pessoa}, y no se puede saber cuál es. Escriba en ella a las personas como en el proyecto y arme la cohorte de nuevo.',
  ],
  'aviso.coorte.colunas_homonimas': [
    'Em "{arquivo}" há colunas com o nome de outra, da própria tabela ou da que a coorte monta, e elas ficaram de fora: {colunas}.',
    'In "{arquivo}" some columns have the name of another one, of the same table or of the one that the cohort makes, and were left out: {colunas}.',
    'En "{arquivo}" hay columnas con el nombre de otra, de la misma tabla o de la que arma la cohorte, y quedaron fuera: {colunas}.',
  ],
  'aviso.coorte.id_pode_numerar': [
    'Em "{arquivo}", "{id}" não identifica ninguém do projeto, e a coluna "{coluna}" disse de quem é cada linha. Confira se é a certa: ela pode só numerar as linhas.',
    'In "{arquivo}", "{id}" identifies nobody in the project, and the column "{coluna}" said whom each row is about. Check that it is the right one: it may only number the rows.',
    'En "{arquivo}", "{id}" no identifica a nadie del proyecto, y la columna "{coluna}" dijo de quién es cada fila. Compruebe que es la correcta: puede que solo numere las filas.',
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
  /** {colunas} is empty, or names some in brackets. */
  'aviso.coorte.linhas_repetidas.um': [
    'Uma linha de "{arquivo}" não entrou inteira: não identifica ninguém, ou diz outra coisa que a primeira linha da mesma pessoa e sessão{colunas}, e vale a primeira.',
    'One row of "{arquivo}" was not taken whole: it identifies nobody, or says something else than the first row of the same person and session{colunas}, and the first counts.',
    'Una fila de "{arquivo}" no entró entera: no identifica a nadie, o dice otra cosa que la primera fila de la misma persona y sesión{colunas}, y vale la primera.',
  ],
  'aviso.coorte.linhas_repetidas.outros': [
    '{n} linhas de "{arquivo}" não entraram inteiras: não identificam ninguém, ou dizem outra coisa que a primeira linha da mesma pessoa e sessão{colunas}, e vale a primeira.',
    '{n} rows of "{arquivo}" were not taken whole: they identify nobody, or say something else than the first row of the same person and session{colunas}, and the first counts.',
    '{n} filas de "{arquivo}" no entraron enteras: no identifican a nadie, o dicen otra cosa que la primera fila de la misma persona y sesión{colunas}, y vale la primera.',
  ],
  'aviso.coorte.participantes_demais': [
    'Entraram na coorte os primeiros {limite} dos {total} participantes do projeto.',
    "The cohort took the first {limite} of the project's {total} participants.",
    'En la cohorte entraron los primeros {limite} de los {total} participantes del proyecto.',
  ],
  /** What stands in the place of {primeira} in the last ones. */
  'aviso.coorte.primeira_linha': ['pela primeira linha', 'from the first row', 'por la primera fila'],
  'aviso.coorte.primeira_visita': [
    'pela primeira visita da coluna "{coluna}"',
    'from the first visit by the column "{coluna}"',
    'por la primera visita de la columna "{coluna}"',
  ],
  /** What stands in the place of {pares} in the next one. */
  'aviso.coorte.visita_e_sessao': [
    '"{visita}" é {sessao}',
    '"{visita}" is {sessao}',
    '"{visita}" es {sessao}',
  ],
  'aviso.coorte.visitas_sem_exame': [
    'sem exame: {visitas}',
    'without a scan: {visitas}',
    'sin examen: {visitas}',
  ],
  'aviso.coorte.sessoes_sem_linha': [
    'sem linha, e por isso sem valores: {sessoes}',
    'without a row, and so without values: {sessoes}',
    'sin fila, y por eso sin valores: {sessoes}',
  ],
  'aviso.coorte.visitas_de_cada_pessoa': [
    'em cada pessoa, a primeira visita no tempo é a primeira sessão; quem tem mais visitas que sessões, ou menos, ficou sem valores',
    "each person's first visit in time is the first session; those with more visits than sessions, or fewer, have no values",
    'en cada persona, la primera visita en el tiempo es la primera sesión; quien tiene más visitas que sesiones, o menos, quedó sin valores',
  ],
  'aviso.coorte.visitas_mais_proximas': [
    'cada sessão ficou com a visita da mesma pessoa que está mais próxima no tempo; as que não têm nenhuma por perto ficaram sem valores',
    'each session has the visit of the same person that is nearest in time; those without one close by have no values',
    'cada sesión quedó con la visita de la misma persona más cercana en el tiempo; las que no tienen ninguna cerca quedaron sin valores',
  ],
  'aviso.coorte.visitas_pareadas': [
    'Em "{arquivo}", as visitas da coluna "{coluna}" e as sessões do projeto não têm todas os mesmos nomes, e ficaram assim: {pares}. Se não é isso, inclua uma coluna session_id com as sessões do projeto, como ses-01, e monte a coorte de novo.',
    'In "{arquivo}", the visits of the column "{coluna}" and the project\'s sessions don\'t all have the same names, and were paired like this: {pares}. If that is wrong, add a session_id column with the project\'s sessions, such as ses-01, and build the cohort again.',
    'En "{arquivo}", las visitas de la columna "{coluna}" y las sesiones del proyecto no tienen todas los mismos nombres, y quedaron así: {pares}. Si no es eso, añada una columna session_id con las sesiones del proyecto, como ses-01, y arme la cohorte de nuevo.',
  ],
  'aviso.coorte.visitas_sem_coluna.um': [
    'Em "{arquivo}", uma pessoa tem várias linhas, e nenhuma coluna diz de que sessão é cada uma. O que muda entre elas só entrou na primeira sessão, {primeira}; nas outras ficou vazio. Inclua uma coluna session_id com as sessões do projeto, como ses-01, e monte a coorte de novo.',
    'In "{arquivo}", one person has several rows, and no column says which session each is of. What changes between them was taken for the first session only, {primeira}; the others have no value. Add a session_id column with the project\'s sessions, such as ses-01, and build the cohort again.',
    'En "{arquivo}", una persona tiene varias filas, y ninguna columna dice de qué sesión es cada una. Lo que cambia entre ellas solo entró en la primera sesión, {primeira}; en las otras quedó vacío. Añada una columna session_id con las sesiones del proyecto, como ses-01, y arme la cohorte de nuevo.',
  ],
  'aviso.coorte.visitas_sem_coluna.outros': [
    'Em "{arquivo}", {n} pessoas têm várias linhas, e nenhuma coluna diz de que sessão é cada uma. O que muda entre elas só entrou na primeira sessão, {primeira}; nas outras ficou vazio. Inclua uma coluna session_id com as sessões do projeto, como ses-01, e monte a coorte de novo.',
    'In "{arquivo}", {n} people have several rows, and no column says which session each is of. What changes between them was taken for the first session only, {primeira}; the others have no value. Add a session_id column with the project\'s sessions, such as ses-01, and build the cohort again.',
    'En "{arquivo}", {n} personas tienen varias filas, y ninguna columna dice de qué sesión es cada una. Lo que cambia entre ellas solo entró en la primera sesión, {primeira}; en las otras quedó vacío. Añada una columna session_id con las sesiones del proyecto, como ses-01, y arme la cohorte de nuevo.',
  ],
})
