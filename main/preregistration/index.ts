import { success } from '../../shared/result'
import { textoDe } from '../../shared/values'
import { registrarResult } from '../app'
import { emendar, selar } from './amendments'
import { rotular } from './labels'
import { desconhecido, listarPlanos, obterPlano, removerPlano, salvarRascunho } from './plans'
import { blocoDeRelatorio, registrarExecucao } from './report'
import { conferirPlano, exportarSelado, verificarArquivoSelado } from './sealed-files'
import { passoDeProtocolo } from './universes'

/** No screen asks for these; the page reaches them by name. */
const CANAIS_PRE_REGISTRO = {
  save: 'prereg:save',
  seal: 'prereg:seal',
  amend: 'prereg:amend',
  list: 'prereg:list',
  get: 'prereg:get',
  check: 'prereg:check',
  export: 'prereg:export',
  verifyFile: 'prereg:verify-file',
  step: 'prereg:step',
  run: 'prereg:record-run',
  label: 'prereg:label',
  report: 'prereg:report',
  remove: 'prereg:remove',
} as const

export function registrarPreRegistro(): void {
  const canais = CANAIS_PRE_REGISTRO
  registrarResult(canais.save, ([plano]) => salvarRascunho(plano))
  registrarResult(canais.seal, ([id]) => selar(id))
  registrarResult(canais.amend, ([id, emenda]) => emendar(id, emenda))
  registrarResult(canais.list, ([projeto]) => success(listarPlanos(projeto)))
  registrarResult(canais.get, ([id]) => success(obterPlano(textoDe(id)) ?? desconhecido(id)))
  registrarResult(canais.check, ([id]) => conferirPlano(id))
  registrarResult(canais.export, ([id, destino]) => exportarSelado(id, destino))
  registrarResult(canais.verifyFile, ([caminho]) => verificarArquivoSelado(caminho))
  registrarResult(canais.step, ([id]) => passoDeProtocolo(id))
  registrarResult(canais.run, ([id, execucao]) => registrarExecucao(id, execucao))
  registrarResult(canais.label, ([id, alvo]) => rotular(id, alvo))
  registrarResult(canais.report, ([id, resultados]) => blocoDeRelatorio(id, resultados))
  registrarResult(canais.remove, ([id]) => removerPlano(id))
}
