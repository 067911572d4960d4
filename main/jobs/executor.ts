import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../shared/is-record'
import type { JobRecord, JobRequest, StartedJob } from '../../shared/jobs'
import { failure, type IpcFailure, type IpcResult, success } from '../../shared/result'
import { log, modelsDir, paths, t } from '../app'
import { gerarInputR } from '../r'
import { montarComando } from './command'
import { emitirEstado } from './events'
import { JOB_INPUT_FILE, JOB_OUT_DIR, JOB_SCRIPT_FILE, jobDirFor } from './folders'
import { type ModelResolution, resolverModelos } from './models'
import { neighbours } from './neighbours'
import {
  LIMITE_CODIGO,
  limparRotulo,
  normalizarParametros,
  resolverCodigo,
  validarEntradas,
  verificarRuntime,
} from './preparation'
import { agendar } from './queue'
import { getJob, saveJob } from './store'
import { getJobTimeoutMs, resolverTempoLimite } from './time-limit'

const SCRIPT_ID_R_DIRETO = 'r-console'
/** Free code is often an installation or a long look at data. */
const FATOR_TEMPO_LIMITE_BRUTO = 2

/** Runs a card, or code that began as one, on files and with parameters. */
export async function runJob(request: JobRequest): Promise<IpcResult<JobRecord>> {
  try {
    return await runCard(request)
  } catch (error) {
    const detalhe = (error as Error).message
    log.error('[R] Falha inesperada ao preparar a execução:', detalhe)
    return failure('FALHA_INESPERADA', t('erro.execucao_r.preparo_inesperado', { detalhe }))
  }
}

/** Runs free R code as a job. */
export async function runRawR(code: string, label: string): Promise<IpcResult<StartedJob>> {
  try {
    return await runFreeCode(code, label)
  } catch (error) {
    const detalhe = (error as Error).message
    log.error('[R] Falha inesperada na execução direta:', detalhe)
    return failure('FALHA_INESPERADA', t('erro.execucao_r.execucao_inesperada', { detalhe }))
  }
}

async function runCard(request: JobRequest): Promise<IpcResult<JobRecord>> {
  // Other capabilities call this too, past the checks of the page's requests.
  if (!isRecord(request)) return failure('REQUISICAO_INVALIDA', t('erro.execucao_r.requisicao_invalida'))
  const scriptId = typeof request.scriptId === 'string' ? request.scriptId.trim() : ''
  if (!scriptId) return failure('SCRIPT_NAO_INFORMADO', t('erro.execucao_r.script_nao_informado'))
  const rscript = await verificarRuntime()
  if (!rscript.ok) return rscript
  const script = await resolverCodigo(scriptId, request.code)
  if (!script.ok) return script
  const inputs = await validarEntradas(request.inputFiles ?? [])
  if (!inputs.ok) return inputs
  const models = await resolverModelos(script.data.code, request.params)
  const refusal = missingModels(models) ?? (await changedWeights(request.projectId, models))
  if (refusal) return refusal

  const { code, title = scriptId, tempoLimiteMin } = script.data
  const params = normalizarParametros(request.params)
  const record = newRecord({
    scriptId,
    scriptTitle: title,
    label: limparRotulo(request.label) ?? title,
    inputFiles: inputs.data,
    params,
    ...(request.projectId && { projectId: request.projectId }),
  })
  const input = gerarInputR({
    job_id: record.id,
    script_id: scriptId,
    job_dir: record.jobDir,
    output_dir: join(record.jobDir, JOB_OUT_DIR),
    inputs: inputs.data,
    params,
    lib_dir: join(paths.rLibraryDir(), 'lib'),
    user_lib: paths.rUserLibDir(),
    models: models.paths,
    models_errors: models.errors,
    models_dir: modelsDir(),
  })
  const failed = await writeFolder(record.jobDir, { [JOB_SCRIPT_FILE]: code, [JOB_INPUT_FILE]: input })
  if (failed) return failed
  const limit = resolverTempoLimite(tempoLimiteMin)
  await queue(record, rscript.data, true, limit.ms)
  log.info(`[R] Execução ${record.id}: ${scriptId}, ${inputs.data.length} arquivo(s) de entrada.`)
  log.info(`[R] Tempo limite: ${Math.round(limit.ms / 60_000)} min (${limit.origem}).`)
  return success(getJob(record.id) ?? record)
}

async function runFreeCode(code: string, label: string): Promise<IpcResult<StartedJob>> {
  if (typeof code !== 'string' || !code.trim()) {
    return failure('CODIGO_VAZIO', t('erro.execucao_r.codigo_vazio'))
  }
  if (code.length > LIMITE_CODIGO) return failure('CODIGO_GRANDE', t('erro.execucao_r.codigo_grande'))
  const rscript = await verificarRuntime()
  if (!rscript.ok) return rscript
  const title = limparRotulo(label) ?? t('execucao_r.rotulo_padrao')
  const record = newRecord({ scriptId: SCRIPT_ID_R_DIRETO, scriptTitle: title, label: title })
  const failed = await writeFolder(record.jobDir, { [JOB_SCRIPT_FILE]: code })
  if (failed) return failed
  await queue(record, rscript.data, false, getJobTimeoutMs() * FATOR_TEMPO_LIMITE_BRUTO)
  log.info(`[R] Execução ${record.id}: ${title}`)
  return success({ jobId: record.id })
}

function newRecord(
  fields: Pick<JobRecord, 'scriptId' | 'scriptTitle' | 'label'> & Partial<JobRecord>,
): JobRecord {
  const id = randomUUID()
  return {
    id,
    state: 'pending',
    startedAt: new Date().toISOString(),
    inputFiles: [],
    params: {},
    jobDir: jobDirFor(id),
    artifacts: [],
    progress: 0,
    ...fields,
  }
}

async function writeFolder(jobDir: string, files: Record<string, string>): Promise<IpcFailure | null> {
  try {
    await mkdir(join(jobDir, JOB_OUT_DIR), { recursive: true })
    await mkdir(paths.rUserLibDir(), { recursive: true })
  } catch (error) {
    const detalhe = (error as Error).message
    return failure('PASTA_INDISPONIVEL', t('erro.execucao_r.pasta_falhou', { detalhe }))
  }
  try {
    for (const [name, text] of Object.entries(files)) await writeFile(join(jobDir, name), text)
    return null
  } catch (error) {
    const detalhe = (error as Error).message
    const key = JOB_INPUT_FILE in files ? 'escrita_falhou' : 'escrita_codigo_falhou'
    return failure('ESCRITA_FALHOU', t(`erro.execucao_r.${key}`, { detalhe }))
  }
}

async function queue(
  registro: JobRecord,
  rscript: string,
  isCard: boolean,
  tempoLimiteMs: number,
): Promise<void> {
  saveJob(registro)
  emitirEstado(registro)
  const command = await montarComando(rscript, registro.jobDir, isCard)
  agendar({ ...command, registro, diretorio: registro.jobDir, usaResults: isCard, tempoLimiteMs })
}

function missingModels({ faltando, errors }: ModelResolution): IpcFailure | null {
  if (faltando.length === 0) return null
  const detalhe = faltando.map((id) => `${id}: ${errors[id]}`).join(' · ')
  log.warn(`[R] Execução recusada — modelo indisponível (${detalhe}).`)
  const values = { modelos: faltando.join(', '), detalhe }
  return failure('MODELO_INDISPONIVEL', t('erro.execucao_r.modelo_indisponivel', values))
}

/** A project may have frozen the weights that its analyses use. */
async function changedWeights(
  projectId: unknown,
  { paths: models }: ModelResolution,
): Promise<IpcFailure | null> {
  if (typeof projectId !== 'string' || !projectId) return null
  for (const id of Object.keys(models)) {
    const check = await neighbours.conferirCongelamento(projectId, id)
    if (!check.ok || check.data.ok) continue
    log.warn(`[R] Execução recusada — peso divergente do congelado (${id}).`)
    const { arquivo = '—', esperado = '—', encontrado } = check.data
    const found = encontrado || t('erro.execucao_r.peso_ausente')
    const values = { modelo: id, arquivo, esperado, encontrado: found }
    return failure('PESO_DIVERGENTE', t('erro.execucao_r.peso_divergente', values))
  }
  return null
}
