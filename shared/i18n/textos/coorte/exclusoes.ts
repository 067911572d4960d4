/*
 * Supplies the wording for leaving a participant or a session out of a cohort's analysis table,
 * with the texts in Portuguese, English and Spanish, in that order. Form labels and hints stand
 * beside the messages for a missing participant or reason, and the category names classify an
 * exclusion. The column headings for participant and session are kept in participantes.ts.
 */
import { textos } from '../../familia'

/**
 * The explanation makes promises to the user: an exclusion holds for the analysis table alone,
 * files stay in place, and an undone entry remains listed. If that behaviour changes, all three
 * languages must change with it. The marker {papeis} has to be spelled alike in each language;
 * with T1w in it, the English reads “Lacks T1w”. “Todas” is feminine because it agrees with
 * “Sessão”.
 */
export default textos({
  'coorte.exclusao.titulo': ['Excluir da análise', 'Exclude from the analysis', 'Excluir del análisis'],
  'coorte.exclusao.explicacao': [
    'Vale na “Tabela da análise”; lotes e o Laboratório continuam com todos. Os arquivos ficam onde estão. Nada se apaga desta lista: o que você desfaz continua nela.',
    'It holds for the “Analysis table”; batches and the Lab go on with everybody. The files stay where they are. Nothing is erased from this list: what you undo remains in it.',
    'Vale en la “Tabla del análisis”; los lotes y el Laboratorio siguen con todos. Los archivos quedan donde están. Nada se borra de esta lista: lo que usted deshace sigue en ella.',
  ],
  'coorte.exclusao.participante': ['Participante', 'Participant', 'Participante'],
  'coorte.exclusao.sessao': ['Sessão', 'Session', 'Sesión'],
  'coorte.exclusao.sessao_todas': ['Todas', 'All', 'Todas'],
  'coorte.exclusao.categoria': ['Categoria', 'Category', 'Categoría'],
  'coorte.exclusao.motivo': ['Motivo', 'Reason', 'Motivo'],
  'coorte.exclusao.motivo_dica': [
    'Sai assim na tabela: escreva para quem vai ler o estudo.',
    'It appears like this in the table: write for those who will read the study.',
    'Sale así en la tabla: escriba para quien va a leer el estudio.',
  ],
  'coorte.exclusao.sem_participante': [
    'Escolha quem fica de fora.',
    'Choose who is left out.',
    'Elija quién queda fuera.',
  ],
  'coorte.exclusao.sem_motivo': [
    'Escreva o motivo: sem ele, ninguém poderá conferir a exclusão.',
    'Write the reason: without it, nobody can check the exclusion.',
    'Escriba el motivo: sin él, nadie podrá comprobar la exclusión.',
  ],
  'coorte.exclusao.vazio': [
    'Ninguém foi excluído desta coorte.',
    'Nobody has been excluded from this cohort.',
    'Nadie ha sido excluido de esta cohorte.',
  ],
  'coorte.exclusao.papel_ausente': ['Falta {papeis}', 'Lacks {papeis}', 'Falta {papeis}'],
  'coorte.acao.excluir': ['Excluir', 'Exclude', 'Excluir'],
  'coorte.col.categoria': ['Categoria', 'Category', 'Categoría'],
  'coorte.col.motivo': ['Motivo', 'Reason', 'Motivo'],
  'coorte.categoria.tecnica': ['Técnica', 'Technical', 'Técnica'],
  'coorte.categoria.cientifica': ['Científica', 'Scientific', 'Científica'],
  'coorte.categoria.ausente': ['Ausente', 'Missing', 'Ausente'],
  'coorte.categoria.outra': ['Outra', 'Other', 'Otra'],
})
