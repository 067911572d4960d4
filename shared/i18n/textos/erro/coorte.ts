import { textos } from '../../familia'

/** Why a cohort could not be built, found or changed. */
export default textos({
  'erro.coorte.arquivos_demais': [
    'A pasta do projeto tem mais de {limite} arquivos, e a coorte ficaria sem parte deles. Faça um projeto de uma pasta menor.',
    "The project's folder has more than {limite} files, and the cohort would lack some of them. Make a project of a smaller folder.",
    'La carpeta del proyecto tiene más de {limite} archivos y a la cohorte le faltaría una parte. Haga un proyecto de una carpeta más pequeña.',
  ],
  'erro.coorte.bids_falhou': [
    'Não foi possível ler o conjunto de dados do projeto: {detalhe}',
    "The project's dataset could not be read: {detalhe}",
    'No se pudo leer el conjunto de datos del proyecto: {detalhe}',
  ],
  'erro.coorte.coluna_existente': [
    'A tabela desta coorte já tem uma coluna "{coluna}". Dê outro nome à coluna recodificada.',
    'The table of this cohort already has a column "{coluna}". Give the recoded column another name.',
    'La tabla de esta cohorte ya tiene una columna "{coluna}". Dé otro nombre a la columna recodificada.',
  ],
  /** What stands after the colon of the next one. */
  'erro.coorte.dados_demais': [
    'há dados demais em uma só parte dela. Deixe na tabela clínica só as colunas de que precisa.',
    'one part of it holds too many data. Leave in the clinical table only the columns that you need.',
    'hay demasiados datos en una sola parte. Deje en la tabla clínica solo las columnas que necesita.',
  ],
  'erro.coorte.gravacao_falhou': [
    'Nada foi alterado, porque a coorte não pôde ser gravada: {detalhe}',
    'Nothing was changed, because the cohort could not be saved: {detalhe}',
    'No se cambió nada, porque no se pudo guardar la cohorte: {detalhe}',
  ],
  'erro.coorte.identificadores_discordam': [
    'Na tabela "{arquivo}", as colunas "{a}" e "{b}" levam a pessoas diferentes ({linhas}). Dê o nome participant_id à que diz de quem é cada linha.',
    'In the table "{arquivo}", the columns "{a}" and "{b}" lead to different people ({linhas}). Name the one that says whom each row is about participant_id.',
    'En la tabla "{arquivo}", las columnas "{a}" y "{b}" llevan a personas diferentes ({linhas}). Dé el nombre participant_id a la que dice de quién es cada fila.',
  ],
  /** In the brackets of the one before, for each of some rows. */
  'erro.coorte.linha_discordante': [
    'linha {n}: "{a}" e "{b}"',
    'row {n}: "{a}" and "{b}"',
    'fila {n}: "{a}" y "{b}"',
  ],
  'erro.coorte.motivo_obrigatorio': [
    'Escreva o motivo da exclusão: sem ele, ninguém saberá depois por que os dados ficaram de fora.',
    'Write the reason for the exclusion: without it, nobody will know later why the data were left out.',
    'Escriba el motivo de la exclusión: sin él, nadie sabrá después por qué los datos quedaron fuera.',
  ],
  'erro.coorte.nao_encontrada': [
    'Esta coorte não existe mais.',
    'This cohort no longer exists.',
    'Esta cohorte ya no existe.',
  ],
  'erro.coorte.numeros_de_varios': [
    'Na tabela "{arquivo}", a coluna "{a}" dá o mesmo número a pessoas diferentes, como mostra a coluna "{b}" ({linhas}). Inclua uma coluna participant_id com os participantes como no projeto e monte a coorte de novo.',
    'In the table "{arquivo}", the column "{a}" gives different people the same number, as the column "{b}" shows ({linhas}). Add a participant_id column with the participants as the project writes them and build the cohort again.',
    'En la tabla "{arquivo}", la columna "{a}" da el mismo número a personas diferentes, como muestra la columna "{b}" ({linhas}). Añada una columna participant_id con los participantes como en el proyecto y arme la cohorte de nuevo.',
  ],
  'erro.coorte.participante_desconhecido': [
    'Este participante não faz parte da coorte.',
    'This participant is not in the cohort.',
    'Este participante no forma parte de la cohorte.',
  ],
  'erro.coorte.projeto_ausente': [
    'Escolha o projeto de onde vêm os participantes.',
    'Choose the project that the participants come from.',
    'Elija el proyecto del que provienen los participantes.',
  ],
  'erro.coorte.projeto_desconhecido': [
    'Este projeto não está mais cadastrado.',
    'This project is no longer registered.',
    'Este proyecto ya no está registrado.',
  ],
  'erro.coorte.sem_participantes': [
    'A pasta do projeto não tem participantes (pastas sub-…).',
    "The project's folder has no participants (sub-… folders).",
    'La carpeta del proyecto no tiene participantes (carpetas sub-…).',
  ],
  'erro.coorte.tabela_de_outros': [
    'A tabela clínica não fala de ninguém deste projeto: ela identifica as pessoas como "{tabela}", e o projeto, como "{conjunto}". Inclua nela uma coluna participant_id com os participantes como no projeto.',
    'The clinical table speaks of nobody in this project: it identifies people as "{tabela}", and the project as "{conjunto}". Add a participant_id column to it with the participants as the project writes them.',
    'La tabla clínica no habla de nadie de este proyecto: identifica a las personas como "{tabela}", y el proyecto, como "{conjunto}". Añada en ella una columna participant_id con los participantes como en el proyecto.',
  ],
  'erro.coorte.tabela_falhou': [
    'Não foi possível ler a tabela clínica: {detalhe}',
    'The clinical table could not be read: {detalhe}',
    'No se pudo leer la tabla clínica: {detalhe}',
  ],
  'erro.coorte.tabela_grande_demais': [
    'A tabela "{arquivo}" é grande demais para ser lida inteira: cabem {limite} linhas e 50 MB. Deixe nela só o que a coorte precisa.',
    'The table "{arquivo}" is too large to be read whole: {limite} rows and 50 MB fit. Leave in it only what the cohort needs.',
    'La tabla "{arquivo}" es demasiado grande para leerla entera: caben {limite} filas y 50 MB. Deje en ella solo lo que la cohorte necesita.',
  ],
  'erro.coorte.tabela_sem_identificador': [
    'A tabela clínica não diz de quem é cada linha. Inclua nela uma coluna participant_id com os participantes, como sub-01.',
    'The clinical table does not say whom each row is about. Add a participant_id column with the participants, such as sub-01.',
    'La tabla clínica no dice de quién es cada fila. Añada una columna participant_id con los participantes, como sub-01.',
  ],
  'erro.coorte.visitas_discordam': [
    'Na tabela "{arquivo}", as colunas "{a}" e "{b}" levam a sessões diferentes ({linhas}). Dê o nome session_id à que diz de que sessão é cada linha.',
    'In the table "{arquivo}", the columns "{a}" and "{b}" lead to different sessions ({linhas}). Name the one that says which session each row is of session_id.',
    'En la tabla "{arquivo}", las columnas "{a}" y "{b}" llevan a sesiones diferentes ({linhas}). Dé el nombre session_id a la que dice de qué sesión es cada fila.',
  ],
  'erro.coorte.vinculo_incompleto': [
    'Falta a coorte ou a execução.',
    'The cohort or the run is missing.',
    'Falta la cohorte o la ejecución.',
  ],
})
