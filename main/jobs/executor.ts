/*
 * Prepares R code as a job and hands it to the queue. A card passes through runCard, which checks
 * request, runtime, code, inputs, secrets and models before it writes anything; free code passes
 * through runFreeCode, which needs only the runtime and a text of fair size. Both then make a
 * record, write the job's folder and call queue, which saves the record, announces it and
 * schedules the command. A step that can't go on throws a Refusal, whose code reaches the caller
 * in the result of envelope.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { JobRecord, JobRequest, StartedJob } from '../../shared/jobs'
import { type IpcResult, messageOf } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import { diskReason, envelope, log, modelsDir, paths, Refusal, t } from '../app'
import { gerarInputR } from '../r'
import { parseScriptHeader } from '../scripts'
import type { JobTask } from './active-job'
import { buildCommand } from './command'
import { emitirEstado } from './events'
import { JOB_INPUT_FILE, JOB_OUT_DIR, JOB_SCRIPT_FILE } from './folders'
import { type ModelResolution, resolverModelos } from './models'
import { neighbours } from './neighbours'
import { LIMITE_CODIGO, limparRotulo, resolverCodigo, validarEntradas, verificarRuntime } from './preparation'
import { agendar } from './queue'
import { newRecord } from './records'
import { separateSecret } from './secret'
import { getJob, removeJob, saveJob } from './store'
import { getJobTimeoutMs, resolverTempoLimite } from './time-limit'

/**
 * Stands in the record where a card's id would, as free code has no card.
 */
const SCRIPT_ID_R_DIRETO = 'r-console'
/** Free code is often an installation or a long look at data. */
const FATOR_TEMPO_LIMITE_BRUTO = 2

/** Runs a card, or code that began as one, on files and with parameters; for a batch, if that is named. */
export function runJob(request: JobRequest, batchId?: string): Promise<IpcResult<JobRecord>> {
  // The second function is for errors that nobody foresaw: they are logged and get a general code,
  // while a Refusal keeps its own.
  return envelope(
    () => runCard(request, batchId),
    (error) => {
      const detalhe = messageOf(error)
      log.error('[R] Falha inesperada ao preparar a execução:', detalhe)
      return new Refusal('FALHA_INESPERADA', t('erro.execucao_r.preparo_inesperado', { detalhe }))
    },
  )
}

/** Runs free R code as a job. Its time limit is twice that of all jobs, unless one is given. */
export function runRawR(code: string, label: string, limitMs?: number): Promise<IpcResult<StartedJob>> {
  return envelope(
    () => runFreeCode(code, label, limitMs),
    (error) => {
      const detalhe = messageOf(error)
      log.error('[R] Falha inesperada na execução direta:', detalhe)
      return new Refusal('FALHA_INESPERADA', t('erro.execucao_r.execucao_inesperada', { detalhe }))
    },
  )
}

async function runCard(request: JobRequest, batchId?: string): Promise<JobRecord> {
  // Other capabilities call this too, past the checks of the page's requests.
  if (!isRecord(request)) throw new Refusal('REQUISICAO_INVALIDA', t('erro.execucao_r.requisicao_invalida'))
  const scriptId = trimmed(request.scriptId)
  if (!scriptId) throw new Refusal('SCRIPT_NAO_INFORMADO', t('erro.execucao_r.script_nao_informado'))
  const rscript = await verificarRuntime()
  const { code, isEdited, card } = await resolverCodigo(scriptId, request.code)
  const inputs = await validarEntradas(request.inputFiles ?? [])
  // The three go different ways: params into the record, given into the input file that the script
  // reads, and secrets to the command, so that neither the record nor that file is handed them.
  const { params, given, secrets } = await separateSecret(request, inputs, { code, card })
  const models = await resolverModelos(code, params, card)
  requireModels(models)
  // Made once now, so that a refusal leaves no folder, and handed on with the task, so that it can
  // be made again after a wait in the queue.
  const check = () => requireFrozenWeights(models, inputs, request.projectId)
  await check()

  // What the code says in its header goes before what the card says, for the parameters as for the
  // time limit, since the code may have been edited.
  const header = parseScriptHeader(code)
  const title = card?.title ?? scriptId
  const record = newRecord({
    scriptId,
    scriptTitle: title,
    label: limparRotulo(request.label) ?? title,
    inputFiles: inputs,
    params,
    ...(request.projectId && { projectId: request.projectId }),
    ...(isEdited && { codeEdited: true }),
    ...(batchId && { batchId }),
  })
  // The paths here must be those that writeFolder creates and buildCommand is given; all of them
  // start from the record's jobDir.
  const input = gerarInputR({
    job_id: record.id,
    script_id: scriptId,
    job_dir: record.jobDir,
    output_dir: join(record.jobDir, JOB_OUT_DIR),
    inputs,
    params: given,
    declared: header.params ?? card?.params ?? [],
    lib_dir: join(paths.rLibraryDir(), 'lib'),
    user_lib: paths.rUserLibDir(),
    models: models.paths,
    models_errors: models.errors,
    models_dir: modelsDir(),
    models_frozen: await neighbours.frozenWeights(inputs, request.projectId),
  })
  // The folder comes before the record: if the disk refuses it, no job has entered the list yet.
  await writeFolder(record.jobDir, { [JOB_SCRIPT_FILE]: code, [JOB_INPUT_FILE]: input })
  const limit = resolverTempoLimite(header.tempoLimiteMin ?? card?.tempoLimiteMin)
  await queue(record, rscript, limit.ms, { modelos: Object.keys(models.paths), check, secrets })
  log.info(`[R] Execução ${record.id}: ${scriptId}, ${inputs.length} arquivo(s) de entrada.`)
  log.info(`[R] Tempo limite: ${Math.round(limit.ms / 60_000)} min (${limit.origem}).`)
  // The queue may have started the job by now, and a stored record is replaced, not changed, so
  // the one made above could still say that it is waiting.
  return getJob(record.id) ?? record
}

/**
 * The default is worked out at each call, also when runRawR passes undefined on: with 30 minutes
 * for all jobs, free code gets 60.
 */
async function runFreeCode(
  code: string,
  label: string,
  limitMs = getJobTimeoutMs() * FATOR_TEMPO_LIMITE_BRUTO,
): Promise<StartedJob> {
  if (typeof code !== 'string' || !code.trim()) {
    throw new Refusal('CODIGO_VAZIO', t('erro.execucao_r.codigo_vazio'))
  }
  if (code.length > LIMITE_CODIGO) throw new Refusal('CODIGO_GRANDE', t('erro.execucao_r.codigo_grande'))
  const rscript = await verificarRuntime()
  const title = limparRotulo(label) ?? t('execucao_r.rotulo_padrao')
  const record = newRecord({ scriptId: SCRIPT_ID_R_DIRETO, scriptTitle: title, label: title })
  // Free code gets no input file, which is also how writeFolder picks its message when writing
  // fails.
  await writeFolder(record.jobDir, { [JOB_SCRIPT_FILE]: code })
  await queue(record, rscript, limitMs)
  log.info(`[R] Execução ${record.id}: ${title}`)
  return { jobId: record.id }
}

async function writeFolder(jobDir: string, files: Record<string, string>): Promise<void> {
  try {
    // Creates the job's own folder on the way, as the output folder lies in it.
    await mkdir(join(jobDir, JOB_OUT_DIR), { recursive: true })
    // R leaves a library folder that doesn't exist out of its search, so it has to be there before
    // the script starts.
    await mkdir(paths.rUserLibDir(), { recursive: true })
  } catch (error) {
    const detalhe = diskReason(error)
    throw new Refusal('PASTA_INDISPONIVEL', t('erro.execucao_r.pasta_falhou', { detalhe }))
  }
  try {
    for (const [name, text] of Object.entries(files)) await writeFile(join(jobDir, name), text)
  } catch (error) {
    const detalhe = diskReason(error)
    const key = JOB_INPUT_FILE in files ? 'escrita_falhou' : 'escrita_codigo_falhou'
    throw new Refusal('ESCRITA_FALHOU', t(`erro.execucao_r.${key}`, { detalhe }))
  }
}

/** Only a card may use models and secrets. */
async function queue(
  registro: JobRecord,
  rscript: string,
  tempoLimiteMs: number,
  card?: Pick<JobTask, 'modelos' | 'check'> & { secrets: Record<string, string> },
): Promise<void> {
  // A failure is returned here, not thrown. The job is then removed again, or the list would keep
  // one that never reaches the queue.
  const failed = saveJob(registro)
  if (failed) {
    await removeJob(registro.id)
    throw new Refusal('ESCRITA_FALHOU', t('erro.execucao_r.escrita_falhou', { detalhe: diskReason(failed) }))
  }
  // Sent before the job is scheduled, so that the interface hears of the waiting job before it
  // hears that it runs.
  emitirEstado(registro)
  // Decides both how the command is built and whether results are expected of the script.
  const isCard = card !== undefined
  const command = await buildCommand(rscript, registro.jobDir, isCard, card?.secrets)
  const { modelos, check } = card ?? {}
  const diretorio = registro.jobDir
  await agendar({ ...command, registro, diretorio, usaResults: isCard, tempoLimiteMs, modelos, check })
}

function requireModels({ faltando, errors }: ModelResolution): void {
  if (faltando.length === 0) return
  // Every missing model is named with its own reason, so that all can be put right at once.
  const detalhe = faltando.map((id) => `${id}: ${errors[id]}`).join(' · ')
  log.warn(`[R] Execução recusada — modelo indisponível (${detalhe}).`)
  const values = { modelos: faltando.join(', '), detalhe }
  throw new Refusal('MODELO_INDISPONIVEL', t('erro.execucao_r.modelo_indisponivel', values))
}

/** A project may have frozen the weights that its analyses use. */
async function requireFrozenWeights(
  { paths: models }: ModelResolution,
  inputs: string[],
  projectId: JobRequest['projectId'],
): Promise<void> {
  for (const id of Object.keys(models)) {
    const check = await neighbours.checkAnalysisWeights(id, inputs, projectId)
    // The outer ok tells that the check could be made, the inner one that the weights agree. Only
    // a difference that was really found refuses the job, and the first one ends the loop.
    if (!check.ok || check.data.ok) continue
    log.warn(`[R] Execução recusada — peso divergente do congelado (${id}).`)
    const { projeto, arquivo, esperado, encontrado } = check.data
    // An empty value means that there was no file to compare, so the message says this in words.
    const found = encontrado || t('erro.execucao_r.peso_ausente')
    const values = { modelo: id, projeto, arquivo, esperado, encontrado: found }
    throw new Refusal('PESO_DIVERGENTE', t('erro.execucao_r.peso_divergente', values))
  }
}
