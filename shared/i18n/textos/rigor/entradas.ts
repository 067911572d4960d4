/*
 * Sentences that tell how the input files of an analysis compare with what was recorded about
 * them, each in Portuguese, English and Spanish, in that order. They separate a file that is gone,
 * one whose content differs, and one that belonged to only one of two runs. Others say why no
 * comparison can be made or how far it can be relied on.
 */
import { textos } from '../../familia'

/**
 * Three entries look alike but differ in reach: `sem_registro` speaks of all the inputs and takes
 * no placeholder, `sem_resumo` of one {arquivo} that could not be read, and `tardio` of a record
 * that exists but was made after the analysis. In `divergente` the ellipsis after {antes} and
 * {depois} is part of the sentence, so the values are meant to be the beginnings of the two
 * digests.
 */
export default textos({
  'rigor.entradas.ausente': [
    'O arquivo {arquivo} não está mais onde a análise o leu.',
    'The file {arquivo} is no longer where the analysis read it.',
    'El archivo {arquivo} ya no está donde el análisis lo leyó.',
  ],
  'rigor.entradas.divergente': [
    'O conteúdo de {arquivo} não é mais o mesmo (SHA-256 antes {antes}…, agora {depois}…).',
    'The content of {arquivo} is no longer the same (SHA-256 {antes}… before, {depois}… now).',
    'El contenido de {arquivo} ya no es el mismo (SHA-256 antes {antes}…, ahora {depois}…).',
  ],
  'rigor.entradas.mudou_durante': [
    'O arquivo {arquivo} mudou enquanto a análise rodava, e não há como saber o que ela leu.',
    'The file {arquivo} changed while the analysis ran, and nobody can tell what it read.',
    'El archivo {arquivo} cambió mientras se ejecutaba el análisis, y no hay forma de saber qué leyó.',
  ],
  'rigor.entradas.nova': [
    'O arquivo {arquivo} não fazia parte das entradas da primeira vez.',
    'The file {arquivo} was not among the inputs the first time.',
    'El archivo {arquivo} no estaba entre las entradas la primera vez.',
  ],
  'rigor.entradas.sem_registro': [
    'Ninguém registrou o conteúdo das entradas desta análise, então não há com que comparar.',
    'Nobody recorded what the inputs of this analysis held, so there is nothing to compare with.',
    'Nadie registró el contenido de las entradas de este análisis, así que no hay con qué comparar.',
  ],
  'rigor.entradas.sem_resumo': [
    'Não há registro do conteúdo de {arquivo}: não era um arquivo que se pudesse ler.',
    'There is no record of what {arquivo} holds: it was no file that could be read.',
    'No hay registro del contenido de {arquivo}: no era un archivo que se pudiera leer.',
  ],
  'rigor.entradas.tardio': [
    'O conteúdo das entradas só foi registrado depois da análise. Se alguma mudou antes disso, o registro não o mostra.',
    'What the inputs hold was recorded only after the analysis. If any of them had changed before that, the record does not show it.',
    'El contenido de las entradas se registró solo después del análisis. Si alguna cambió antes, el registro no lo muestra.',
  ],
  'rigor.entradas.unread': [
    'Da segunda vez, a análise não leu o arquivo {arquivo}.',
    'The second time, the analysis did not read the file {arquivo}.',
    'La segunda vez, el análisis no leyó el archivo {arquivo}.',
  ],
})
