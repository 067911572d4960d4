import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { JobRecord } from '../../shared/jobs'
import type { IpcResult } from '../../shared/result'
import type { ScriptParam } from '../../shared/scripts'
import { isRecord } from '../../shared/values'
import { envelope, recusar, t } from '../app'
import { obterLote } from '../batches'
import { getJob, JOB_SCRIPT_FILE } from '../jobs'
import { parseScriptHeader, readScript } from '../scripts'
import { dataValida } from './dates'
import { labellerOf, type ResultLabel } from './labels'
import { conteudoVigente, gravar, requirePlan } from './plans'
import type { PlanRun, PreRegistrationPlan, Scalar, SealCheckResult } from './records'
import { conferirDocumento, curto, documentoDe } from './seals'
import { escalar, escalares, identificador, lista } from './values'

export interface ReportLine {
  desfecho: string
  especificacao: Record<string, Scalar> | null
  executadaEm: string | null
  rotulo: ResultLabel
}

export interface PreRegReport {
  planoId: string
  titulo: string
  selo: SealCheckResult
  linhas: ReportLine[]
  confirmatorios: number
  exploratorios: number
  paragrafos: string[]
}

/**
 * Notes on the plan that a batch was run for it. Of a batch that is known here, its own record tells when it ran and with which
 * parameters.
 */
export function registrarExecucao(id: unknown, valor: unknown): Promise<IpcResult<PreRegistrationPlan>> {
  return envelope(async () => {
    const plano = requirePlan(id)
    const given = isRecord(valor) ? valor : {}
    const batchId = identificador(given.batchId)
    const scriptId = identificador(given.scriptId)
    if (!batchId || !scriptId) recusar('erro.prereg.execucao_invalida', undefined, 'EXECUCAO_INVALIDA')
    const now = new Date().toISOString()
    const run: PlanRun = {
      batchId,
      scriptId,
      iniciadaEm: dataValida(given.iniciadaEm) ?? now,
      especificacao: orNull(escalares(given.especificacao)),
      ...(await recordedBatch(batchId)),
      desfecho: identificador(given.desfecho) || null,
    }
    const others = plano.execucoes.filter((one) => one.batchId !== batchId)
    return gravar({ ...plano, atualizadoEm: now, execucoes: [...others, run] })
  })
}

async function recordedBatch(batchId: string): Promise<Partial<PlanRun>> {
  const batch = obterLote(batchId)
  if (!batch) return {}
  const { scriptId, criadoEm, params } = batch
  const jobs = batch.itens.flatMap(({ jobId }) => getJob(jobId ?? '') ?? [])
  // Results that it found ready were there before it. All are ISO texts in UTC.
  const [iniciadaEm] = [criadoEm, ...jobs.map(({ startedAt }) => startedAt)].sort()
  // What a batch leaves out has the card's default.
  const defaults = (await cardParameters(scriptId, jobs[0])).map((param) => [param.name, param.default])
  const choices = escalares({ ...Object.fromEntries(defaults), ...params })
  return { scriptId, iniciadaEm, especificacao: orNull(choices) }
}

/** As the card stood when this job ran, or else as it stands now. */
async function cardParameters(scriptId: string, job: JobRecord | undefined): Promise<ScriptParam[]> {
  const ran = job && (await readFile(join(job.jobDir, JOB_SCRIPT_FILE), 'utf8').catch(() => null))
  if (ran) return parseScriptHeader(ran).params ?? []
  const card = await readScript(scriptId)
  return card.ok ? card.data.meta.params : []
}

/** Labels the given results, or else the runs recorded on the plan. */
export function blocoDeRelatorio(id: unknown, resultados: unknown): Promise<IpcResult<PreRegReport>> {
  return envelope(() => {
    const plano = requirePlan(id)
    const selo = conferirDocumento(documentoDe(plano) ?? { planoId: plano.id })
    const rotular = labellerOf(plano)
    const targets = Array.isArray(resultados)
      ? lista(resultados).filter(isRecord).map(targetOf)
      : plano.execucoes.map((run) => ({ ...run, hipotese: '', executadaEm: run.iniciadaEm }))
    const linhas = targets.map((target) => {
      const rotulo = rotular(target)
      const { desfecho, especificacao } = target
      return { desfecho: desfecho ?? '', especificacao, executadaEm: rotulo.executadaEm, rotulo }
    })
    const confirmatorios = linhas.filter(({ rotulo }) => rotulo.rotulo === 'confirmatorio').length
    const exploratorios = linhas.length - confirmatorios
    return {
      planoId: plano.id,
      titulo: conteudoVigente(plano).titulo,
      selo,
      linhas,
      confirmatorios,
      exploratorios,
      paragrafos: paragraphsOf(plano, selo, confirmatorios, exploratorios),
    }
  })
}

function targetOf(given: Record<string, unknown>) {
  const members = Object.entries(isRecord(given.especificacao) ? given.especificacao : {})
  const scalars = members.flatMap(([key, value]) => {
    const scalar = escalar(value)
    return scalar === undefined ? [] : [[key, scalar] as const]
  })
  return {
    hipotese: identificador(given.hipotese),
    desfecho: identificador(given.desfecho),
    scriptId: identificador(given.scriptId),
    especificacao: orNull(Object.fromEntries(scalars)),
    executadaEm: given.executadaEm,
  }
}

function orNull<T extends object>(members: T): T | null {
  return Object.keys(members).length > 0 ? members : null
}

function paragraphsOf(
  { emendas }: PreRegistrationPlan,
  selo: SealCheckResult,
  confirmatorios: number,
  exploratorios: number,
): string[] {
  const seal = { hash: curto(selo.hash), quando: selo.seladoEm, emendas: String(selo.emendas) }
  const counts = { confirmatorios: String(confirmatorios), exploratorios: String(exploratorios) }
  return [
    selo.ok
      ? t('prereg.relatorio.selo', seal)
      : t('prereg.relatorio.selo_quebrado', { detalhe: selo.mensagem }),
    t('prereg.relatorio.contagem', counts),
    ...(exploratorios > 0 ? [t('prereg.relatorio.aviso_exploratorio')] : []),
    ...emendas.map(({ indice, selo, justificativa }) =>
      t('prereg.relatorio.emenda', { indice: String(indice), quando: selo.seladoEm, justificativa }),
    ),
  ]
}
