import { isAbsolute, normalize } from 'node:path'
import { CHANNELS } from '../../bridge/channels'
import { JOB_STATES, type JobQuery, type JobRequest, MAX_ARQUIVOS_ENTRADA } from '../../shared/jobs'
import { success } from '../../shared/result'
import { lista, textoDe } from '../../shared/values'
import {
  exigirId,
  exigirInteiro,
  exigirObjeto,
  exigirTexto,
  listaDeTextos,
  MAX_CAMINHO,
  MAX_CODIGO_R,
  optionalWholeNumber,
  Refusal,
  recusar,
  registerAction,
  registrarResult,
  registrarValor,
  textoOpcional,
  withoutUndefined,
} from '../app'
import {
  belongings,
  cancelJob,
  exportReport,
  findInBatches,
  getJob,
  jobsStorageUsage,
  listJobs,
  removeJob,
  runJob,
  runRawR,
} from '.'

const MAX_PARAMETROS = 200
/** As many runs of batches as are ever kept. */
const MOST_FOUND = 5000
const MAX_PARAMETER_NAME = 120

export function registrarJobs(): void {
  registrarResult(CHANNELS.jobRun, ([pedido]) => runJob(validarPedidoDeJob(pedido)))
  registrarResult(CHANNELS.rRunConsole, ([codigo]) =>
    runRawR(exigirTexto(codigo, 'campo.codigo_r', MAX_CODIGO_R), 'Console R'),
  )
  registerAction(CHANNELS.jobCancel, ([id]) => cancelJob(exigirId(id, 'campo.execucao')))
  registrarValor(CHANNELS.jobStorage, jobsStorageUsage, () => ({
    totalBytes: 0,
    jobCount: 0,
    maxBytes: 0,
    maxJobs: 0,
    pendingMeasurements: 0,
  }))
  registrarValor(
    CHANNELS.jobList,
    ([limite]) => listJobs(optionalWholeNumber(limite, 'campo.limite', 1, 2000)),
    (erro) => {
      // Runs that can't be listed must not look like none.
      if (erro && !(erro instanceof Refusal)) throw erro
      return []
    },
  )
  registrarResult(CHANNELS.jobGet, async ([id]) => {
    const job = getJob(exigirId(id, 'campo.execucao'))
    return success(job ?? recusar('erro.ipc.execucao_nao_encontrada', undefined, 'not-found'))
  })
  registrarResult(CHANNELS.jobFindInBatches, async ([query, limit]) =>
    success(findInBatches(parseQuery(query), exigirInteiro(limit, 'campo.limite', 1, MOST_FOUND))),
  )
  registrarResult(CHANNELS.jobBelongings, async ([id]) =>
    success(await belongings(exigirId(id, 'campo.execucao'))),
  )
  registerAction(CHANNELS.jobDelete, ([id]) => removeJob(exigirId(id, 'campo.execucao')))
  registrarResult(CHANNELS.jobExportReport, ([id]) => exportReport(exigirId(id, 'campo.execucao')))
}

function parseQuery(valor: unknown): JobQuery {
  const { text, state, scriptId, titled } = exigirObjeto(valor, 'campo.parametros_busca')
  return {
    text: textoDe(text).toLowerCase(),
    state: JOB_STATES.find((known) => known === state) ?? '',
    scriptId: textoDe(scriptId),
    titled: lista(titled).map(textoDe).filter(Boolean),
  }
}

function validarPedidoDeJob(valor: unknown): JobRequest {
  const { scriptId, inputFiles, params, code, projectId, label } = exigirObjeto(valor, 'campo.execucao')
  return withoutUndefined({
    scriptId: exigirId(scriptId, 'campo.script'),
    inputFiles: validarEntradas(inputFiles ?? []),
    params: parseParameters(params ?? {}),
    code: parseCode(code),
    projectId: textoOpcional(projectId, 'campo.projeto', 128),
    label: textoOpcional(label, 'campo.rotulo', 200),
  })
}

function validarEntradas(valor: unknown): string[] {
  listaDeTextos(valor, 'campo.arquivos_entrada', MAX_ARQUIVOS_ENTRADA, MAX_CAMINHO)
  // Texts lose the blank in which a file's name may end.
  const caminhos = (valor as string[]).map((caminho) => caminho.trimStart())
  if (!caminhos.every((caminho) => isAbsolute(caminho))) {
    recusar('erro.ipc.entradas_relativas', undefined, 'path-relative')
  }
  return caminhos.map((caminho) => normalize(caminho))
}

function parseParameters(valor: unknown): Record<string, unknown> {
  const parametros = Object.entries(exigirObjeto(valor, 'campo.parametros'))
  if (parametros.length > MAX_PARAMETROS) recusar('erro.ipc.parametros_demais')
  return Object.fromEntries(parametros.filter(([nome]) => nome.length <= MAX_PARAMETER_NAME))
}

function parseCode(valor: unknown): string | undefined {
  if (typeof valor !== 'string') return undefined
  if (valor.length > MAX_CODIGO_R) recusar('erro.ipc.codigo_enviado_longo')
  return valor
}
