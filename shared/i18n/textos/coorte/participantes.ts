import { textos } from '../../familia'

/** Participants, and the columns and words that other tabs share with them. */
export default textos({
  'coorte.pseudonimo.explicacao': [
    'O pseudônimo esconde o código da pessoa, não a pessoa: idade, sítio e datas juntos ainda podem apontar para ela. Em outra coorte, ele é outro.',
    'The pseudonym hides the person’s code, not the person: age, site and dates together may still point to them. In another cohort it is a different one.',
    'El seudónimo esconde el código de la persona, no a la persona: edad, sitio y fechas juntos aún pueden señalarla. En otra cohorte es otro.',
  ],
  'coorte.filtro.busca': [
    'Código, sessão, arquivo ou sítio',
    'Code, session, file or site',
    'Código, sesión, archivo o sitio',
  ],
  'coorte.filtro.papel': ['Que tenha o arquivo', 'That has the file', 'Que tenga el archivo'],
  'coorte.filtro.papel_todos': ['Todos os arquivos', 'All files', 'Todos los archivos'],
  'coorte.filtro.so_incluidos': ['Só as incluídas', 'Only those included', 'Solo las incluidas'],
  'coorte.filtro.truncado': ['As {n} primeiras linhas', 'The first {n} rows', 'Las primeras {n} filas'],
  'coorte.filtro.nada': [
    'Nenhuma sessão corresponde à busca e aos filtros.',
    'No session matches the search and the filters.',
    'Ninguna sesión corresponde a la búsqueda y a los filtros.',
  ],
  'coorte.col.participante': ['Participante', 'Participant', 'Participante'],
  'coorte.col.pseudonimo': ['Pseudônimo', 'Pseudonym', 'Seudónimo'],
  'coorte.col.sessao': ['Sessão', 'Session', 'Sesión'],
  'coorte.col.data': ['Data', 'Date', 'Fecha'],
  'coorte.col.papeis': ['Arquivos', 'Files', 'Archivos'],
  'coorte.col.estado': ['Situação', 'Status', 'Situación'],
  'coorte.estado.incluido': ['Incluída', 'Included', 'Incluida'],
  'coorte.estado.excluido': ['Excluída', 'Excluded', 'Excluida'],
  'coorte.estado.ativa': ['Vale', 'In force', 'Vale'],
  'coorte.estado.revogada': ['Desfeita', 'Undone', 'Deshecha'],
})
