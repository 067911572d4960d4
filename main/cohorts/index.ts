/** Who is in a study, who is out and why, and the table that an analysis reads. */
export {
  aplicarRecodificacao,
  inverterMapa,
  previaRecodificacao,
  reverterRecodificacao,
} from '../../shared/cohort-recodings'
export { fichaDaConsulta, serializarTabela } from '../../shared/cohort-tables'
export { tabelaAnalitica } from './analytic-table'
export { build } from './build'
export { descreverVariavel } from './dictionary'
export { salvar } from './edits'
export { obterComTabelas } from './pack'
export { listar, obter, remover, resumo } from './records'
export { papeisDaSessao, papelDeArquivo } from './roles'
export { execucoesDe, registrarExecucao, sujeitoDaExecucao } from './runs'
