import type { TextKey } from '../../shared/i18n'

/** A file that a package may hold, as it is announced before anything is written. */
export interface PackageMemberNote {
  /** "<id>" stands for that of a model. */
  nome: string
  descricao: TextKey
  /** Whether every package has it. */
  sempre: boolean
}

type Row = [nome: string, descricao: TextKey, sempre?: 'sempre']

const MODEL_ROWS: Row[] = [
  ['modelos/<id>/ficha-modelo.json', 'pacote.membro.ficha'],
  ['modelos/<id>/LICENCA.txt', 'pacote.membro.licenca'],
  ['modelos/<id>/procedencia.json', 'pacote.membro.procedencia'],
]

const MEMBROS_DE_EXECUCAO: Row[] = [
  ['script.R', 'pacote.membro.script', 'sempre'],
  ['input.R', 'pacote.membro.input', 'sempre'],
  ['parametros.json', 'pacote.membro.parametros', 'sempre'],
  ['entradas.json', 'pacote.membro.entradas', 'sempre'],
  ['execucao.json', 'pacote.membro.execucao', 'sempre'],
  ['resultados/results.json', 'pacote.membro.resultados', 'sempre'],
  ['console.txt', 'pacote.membro.console', 'sempre'],
  ['ambiente.json', 'pacote.membro.ambiente'],
  ['saida/', 'pacote.membro.saida'],
  ['revisao.json', 'pacote.membro.revisao'],
  ['revisoes/', 'pacote.membro.revisoes'],
  ['ficha-modelo.json', 'pacote.membro.ficha_execucao'],
  ['decisao-pre-execucao.json', 'pacote.membro.decisao'],
  ...MODEL_ROWS,
  ['validacao-local.json', 'pacote.membro.validacao', 'sempre'],
  ['omitidos.json', 'pacote.membro.omitidos'],
  ['PROVENIENCIA.md', 'pacote.membro.documento', 'sempre'],
  ['manifesto.json', 'pacote.membro.manifesto', 'sempre'],
]

const MEMBROS_DE_PROJETO: Row[] = [
  ['pesos-congelados.json', 'pacote.membro.congelados', 'sempre'],
  ...MODEL_ROWS,
  ['validacao-local.json', 'pacote.membro.validacao', 'sempre'],
  ['PROVENIENCIA.md', 'pacote.membro.documento', 'sempre'],
  ['manifesto.json', 'pacote.membro.manifesto', 'sempre'],
]

export function membrosDoEscopo(escopo: 'job' | 'projeto'): PackageMemberNote[] {
  const rows = escopo === 'job' ? MEMBROS_DE_EXECUCAO : MEMBROS_DE_PROJETO
  return rows.map(([nome, descricao, sempre]) => ({ nome, descricao, sempre: sempre !== undefined }))
}
