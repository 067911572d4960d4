/*
 * Supplies the wording for the analysis table: what goes into it, how it is laid out, what it
 * ended up holding and how it is exported. The choices of unit, required files, format and
 * excluded people come first; the declaration then sums up the outcome, and further texts cover
 * truncation, those left out, and the companion file that records the query behind an export.
 */
import { textos } from '../../familia'

/**
 * Keys are in Portuguese, which sets a trap in the Spanish column: “largo” means wide in
 * Portuguese but long in Spanish, so the “largo” format reads “Ancho” and the “longo” one reads
 * “Largo”. In the declaration, {linhas}, {participantes} and {sessoes} have no noun after them, so
 * the values must bring it: “12 rows”, “6 participants” and “12 sessions” give “12 rows, from 6
 * participants and 12 sessions”. Required files add up: lacking a single one is enough to be left
 * out.
 */
export default textos({
  'coorte.tabela.titulo': ['O que entra', 'What goes in', 'Qué entra'],
  'coorte.tabela.unidade': ['Uma linha para cada', 'One row for each', 'Una fila para cada'],
  'coorte.tabela.unidade_dica': [
    'Por participante, as sessões se juntam em uma linha, com os valores da primeira visita.',
    'By participant, the sessions are joined in one row, with the values of the first visit.',
    'Por participante, las sesiones se juntan en una fila, con los valores de la primera visita.',
  ],
  'coorte.tabela.unidade_participante': ['Participante', 'Participant', 'Participante'],
  'coorte.tabela.unidade_sessao': ['Sessão', 'Session', 'Sesión'],
  'coorte.tabela.papeis_exigidos': ['Precisa ter', 'Must have', 'Debe tener'],
  'coorte.tabela.papeis_dica': [
    'Ctrl ou ⌘ escolhe vários. A quem faltar algum fica de fora.',
    'Ctrl or ⌘ chooses several. Whoever lacks one is left out.',
    'Ctrl o ⌘ elige varios. A quien le falte alguno queda fuera.',
  ],
  'coorte.tabela.formato': ['Formato', 'Format', 'Formato'],
  'coorte.tabela.formato_largo': [
    'Largo: uma coluna por medida',
    'Wide: one column per measure',
    'Ancho: una columna por medida',
  ],
  'coorte.tabela.formato_longo': [
    'Longo: uma linha por medida',
    'Long: one row per measure',
    'Largo: una fila por medida',
  ],
  'coorte.tabela.incluir_excluidos': ['Excluídos', 'Excluded', 'Excluidos'],
  'coorte.tabela.incluir_dica': [
    'Mostrar na tabela, com o motivo',
    'Show in the table, with the reason',
    'Mostrar en la tabla, con el motivo',
  ],
  'coorte.tabela.declaracao_titulo': ['O que a tabela tem', 'What the table holds', 'Qué tiene la tabla'],
  'coorte.tabela.declaracao': [
    'Unidade: {unidade}. {linhas}, de {participantes} e {sessoes}. Consulta {versao}.',
    'Unit: {unidade}. {linhas}, from {participantes} and {sessoes}. Query {versao}.',
    'Unidad: {unidade}. {linhas}, de {participantes} y {sessoes}. Consulta {versao}.',
  ],
  'coorte.tabela.linhas.um': ['{n} linha', '{n} row', '{n} fila'],
  'coorte.tabela.linhas.outros': ['{n} linhas', '{n} rows', '{n} filas'],
  'coorte.tabela.mesma_origem': [
    'Ao lado vai um arquivo que diz de que consulta a tabela saiu e quem ficou de fora.',
    'Beside it goes a file that says which query the table came from and who was left out.',
    'Al lado va un archivo que dice de qué consulta salió la tabla y quién quedó fuera.',
  ],
  'coorte.tabela.truncada': [
    'A tabela mostra as {n} primeiras linhas',
    'The table shows the first {n} rows',
    'La tabla muestra las primeras {n} filas',
  ],
  'coorte.tabela.excluidos_titulo': ['Ficaram de fora', 'Left out', 'Quedaron fuera'],
  'coorte.tabela.usar_no_laboratorio': ['Usar no Laboratório', 'Use in the Lab', 'Usar en el Laboratorio'],
  'coorte.tabela.exportou': ['Tabela exportada', 'Table exported', 'Tabla exportada'],
  'coorte.tabela.exportou_detalhe': ['{arquivo}', '{arquivo}', '{arquivo}'],
  'coorte.acao.exportar': ['Exportar tabela', 'Export table', 'Exportar tabla'],
  'coorte.exportar.filtro': [
    'Tabela separada por tabulações',
    'Tab-separated table',
    'Tabla separada por tabulaciones',
  ],
})
