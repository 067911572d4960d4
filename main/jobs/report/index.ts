/*
 * Produces a job's HTML report on disk and answers with its path. exportReport keeps one promise
 * per job id while a report is being made; writeReport finds the record, settles the folder,
 * gathers results, console and code, and streams the pieces from montarRelatorio into a file.
 */
import { createWriteStream } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { type IpcResult, messageOf } from '../../../shared/result'
import { envelope, isPathInside, log, paths, Refusal, safeResolve, t } from '../../app'
import { JOB_CONSOLE_FILE, JOB_REPORT_FILE, JOB_SCRIPT_FILE, jobDirFor } from '../folders'
import { resultsLeft } from '../left'
import { neighbours } from '../neighbours'
import { readJobResults } from '../results'
import { getJob } from '../store'
import { montarRelatorio } from './document'
import { lerTrechoDeArquivo } from './files'

const LIMITE_CONSOLE_RELATORIO = 400_000
const LIMITE_CODIGO_RELATORIO = 160_000

const exporting = new Map<string, Promise<IpcResult<{ path: string }>>>()

/** Writes a job's report into its folder; whoever asks again meanwhile gets the same one. */
export function exportReport(id: string): Promise<IpcResult<{ path: string }>> {
  let report = exporting.get(id)
  if (!report) {
    // The entry goes on failure too, so the next request writes a new report.
    report = envelope(() => writeReport(id)).finally(() => exporting.delete(id))
    exporting.set(id, report)
  }
  return report
}

async function writeReport(id: string): Promise<{ path: string }> {
  const record = getJob(id)
  if (!record) throw new Refusal('JOB_NAO_ENCONTRADO', t('erro.execucao.nao_encontrada'))
  const jobDir = safeResolve(record.jobDir) ?? jobDirFor(id)
  // The folder's path comes from the record, so it is tested before anything is created or written
  // there.
  if (!isPathInside(jobDir, paths.jobsDir())) {
    throw new Refusal('CAMINHO_INVALIDO', t('erro.execucao.pasta_fora_do_diretorio'))
  }
  try {
    await mkdir(jobDir, { recursive: true })
  } catch (error) {
    const detalhe = messageOf(error)
    throw new Refusal('PASTA_INDISPONIVEL', t('erro.execucao.pasta_indisponivel', { detalhe }))
  }

  const path = join(jobDir, JOB_REPORT_FILE)
  // Lies beside the report, so the rename stays within one folder and an earlier report remains
  // until the new one is complete.
  const temporary = `${path}.tmp`
  try {
    const hide = await neighbours.hiderOfSources(record)
    const pieces = montarRelatorio({
      record,
      hide,
      results: (await resultsLeft(record))?.state === 'changed' ? null : await readJobResults(jobDir),
      console: await lerTrechoDeArquivo(join(jobDir, JOB_CONSOLE_FILE), LIMITE_CONSOLE_RELATORIO),
      code: await lerTrechoDeArquivo(join(jobDir, JOB_SCRIPT_FILE), LIMITE_CODIGO_RELATORIO),
      jobDir,
    })
    // The generator does its work only as the stream pulls, so an error in rendering surfaces
    // here, not where montarRelatorio is called.
    await pipeline(Readable.from(pieces), createWriteStream(temporary))
    await rename(temporary, path)
  } catch (error) {
    const detalhe = messageOf(error)
    log.error('[jobs] Falha ao gerar o relatório:', detalhe)
    // A failed clean-up is ignored so that the first error is the one reported.
    await rm(temporary, { force: true }).catch(() => {})
    throw new Refusal('RELATORIO_FALHOU', t('erro.execucao.relatorio_falhou', { detalhe }))
  }
  log.info('[jobs] Relatório gerado:', path)
  return { path }
}
