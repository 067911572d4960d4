import { stat } from 'node:fs/promises'
import { extname, join, normalize } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { EnvironmentSnapshot } from '../../shared/environment'
import type { JobRecord, JobState, Scalar } from '../../shared/jobs'
import { type IpcResult, messageOf } from '../../shared/result'
import type { RerunComparison } from '../../shared/rigor'
import { dataOf, digestOf, envelope, log, Refusal, t } from '../app'
import {
  compararAmbientes,
  getJob,
  getJobTimeoutMs,
  gravarAmbienteDaExecucao,
  JOB_SCRIPT_FILE,
  lerAmbienteDaExecucao,
  readJobResults,
  runJob,
} from '../jobs'
import { sha256DoConteudo } from './content'
import { abreviado, divergencia, exigirExecucao, gravarEntradas, lerEntradas } from './inputs'
import { varrerSaida } from './outputs'
import { caminhoDe } from './values'

const INTERVALO_REEXECUCAO_MS = 500
/** Beyond the time that any job may take. */
const FOLGA_MS = 60_000
const TOLERANCIA_RELATIVA = 1e-6
/** Two drawings of the same numbers may differ in their bytes. */
const EXTENSOES_DE_FIGURA = ['.png', '.jpg', '.jpeg', '.pdf', '.svg', '.tiff']
const FINAIS: JobState[] = ['succeeded', 'failed', 'canceled']

/** Runs an analysis again, as its card stands now, and says what came out differently. */
export function compararReexecucao(id: unknown): Promise<IpcResult<RerunComparison>> {
  return envelope(async () => {
    const first = exigirExecucao(id)
    if (!FINAIS.includes(first.state)) throw new Refusal('em-curso', t('erro.rigor.execucao_em_curso'))
    const before = await retratarExecucao(first)
    const { scriptId, inputFiles, params, label: rotulo } = first
    const label = t('rigor.rerun.rotulo', { rotulo })
    const started = dataOf(
      await runJob({ scriptId, inputFiles: [...inputFiles], params: { ...params }, label }),
    )
    const second = await esperarFim(started.id)
    if (!second) throw new Refusal('sem-fim', t('erro.rigor.reexecucao_sem_fim'))
    await gravarEntradas(second.id)
    if (caminhoDe(second.jobDir)) await gravarAmbienteDaExecucao(second.jobDir)
    return { ...compararRetratos(before, await retratarExecucao(second)), jobIdReexecucao: second.id }
  })
}

/** null when it takes longer than any job may. */
async function esperarFim(id: string): Promise<JobRecord | null> {
  const deadline = Date.now() + getJobTimeoutMs() + FOLGA_MS
  while (Date.now() < deadline) {
    const job = getJob(id)
    if (job && FINAIS.includes(job.state)) return job
    await delay(INTERVALO_REEXECUCAO_MS)
  }
  return null
}

/** What is compared of a run. */
export interface RunSnapshot {
  estado: JobState
  metricas: ReadonlyMap<string, Scalar>
  /** Digests of the outputs' contents. */
  arquivos: ReadonlyMap<string, string>
  /** Those that somebody put there after the run had ended, such as reviews. */
  posteriores: ReadonlySet<string>
  /** Empty when the code is gone. */
  scriptSha: string
  /** null without a record of the inputs. */
  entradas: ReadonlyMap<string, string> | null
  ambiente: EnvironmentSnapshot | null
}

export async function retratarExecucao(job: JobRecord): Promise<RunSnapshot> {
  const { id, state, jobDir, finishedAt, artifacts } = job
  const folder = caminhoDe(jobDir)
  const inputs = await lerEntradas(id)
  const arquivos = new Map<string, string>()
  const posteriores = new Set<string>()
  const ended = Date.parse(finishedAt ?? '')
  // Files that were copied or restored are all younger than the run.
  const own = new Set(artifacts.map(({ path }) => path && normalize(path)))
  for (const { relativo, caminho } of folder ? await varrerSaida(folder) : []) {
    arquivos.set(relativo, await resumoDeDerivado(caminho))
    if (!own.has(caminho) && (await stat(caminho)).mtimeMs > ended) posteriores.add(relativo)
  }
  return {
    estado: state,
    metricas: (await readJobResults(folder))?.metrics ?? new Map(),
    arquivos,
    posteriores,
    scriptSha: (folder && (await digestOf(join(folder, JOB_SCRIPT_FILE)).catch(() => null))?.sha256) || '',
    entradas: inputs && new Map(inputs.arquivos.map(({ arquivo, sha256 }) => [arquivo, sha256])),
    ambiente: await lerAmbienteDaExecucao(folder),
  }
}

/** Of a file's content, or of its bytes when they only look compressed. */
async function resumoDeDerivado(path: string): Promise<string> {
  try {
    return await sha256DoConteudo(path)
  } catch (error) {
    log.warn('[rigor] derivado ilegível como conteúdo, resumindo os bytes:', path, messageOf(error))
    return (await digestOf(path)).sha256
  }
}

export function compararRetratos(a: RunSnapshot, b: RunSnapshot): Omit<RerunComparison, 'jobIdReexecucao'> {
  const grave: string[] = []
  const light: string[] = []
  if (a.estado !== b.estado) {
    const [antes, depois] = [a, b].map(({ estado }) => t(`laboratorio.estado.${estado}`))
    grave.push(t('rigor.rerun.estado', { antes: antes!, depois: depois! }))
  }
  if (a.scriptSha && b.scriptSha && a.scriptSha !== b.scriptSha) {
    grave.push(t('rigor.rerun.codigo', abreviados(a.scriptSha, b.scriptSha)))
  }
  for (const [nome, antes, depois] of differences(a.metricas, b.metricas)) {
    if (antes === undefined) grave.push(t('rigor.rerun.metrica_nova', { nome, valor: String(depois) }))
    else if (depois === undefined) grave.push(t('rigor.rerun.metrica_sumiu', { nome, valor: String(antes) }))
    else {
      const frase = t('rigor.rerun.metrica', { nome, antes: String(antes), depois: String(depois) })
      ;(proximos(antes, depois) ? light : grave).push(frase)
    }
  }
  for (const [nome, antes, depois] of differences(a.arquivos, b.arquivos)) {
    if (antes === undefined) grave.push(t('rigor.rerun.arquivo_novo', { nome }))
    else if (depois === undefined) {
      if (!a.posteriores.has(nome)) grave.push(t('rigor.rerun.arquivo_sumiu', { nome }))
    } else {
      const isFigure = EXTENSOES_DE_FIGURA.includes(extname(nome).toLowerCase())
      const frase = t('rigor.rerun.arquivo', { nome, ...abreviados(antes, depois) })
      ;(isFigure ? light : grave).push(frase)
    }
  }
  if (a.entradas && b.entradas) {
    for (const [arquivo, antes = '', depois = ''] of differences(a.entradas, b.entradas)) {
      grave.push(divergencia(arquivo, antes, depois))
    }
  }
  if (a.ambiente && b.ambiente) {
    light.push(...compararAmbientes(a.ambiente, b.ambiente).map(({ frase }) => frase))
  } else if (a.ambiente || b.ambiente) light.push(t('rigor.ambiente.sem_registro'))
  return {
    veredito: grave.length > 0 ? 'diferente' : light.length > 0 ? 'equivalente' : 'identico',
    diferencas: [...grave, ...light],
    tolerancia: t('rigor.rerun.tolerancia', { tolerancia: '1e-6' }),
  }
}

/** What two maps hold differently, by name. */
function differences<T>(
  a: ReadonlyMap<string, T>,
  b: ReadonlyMap<string, T>,
): [name: string, before: T | undefined, after: T | undefined][] {
  return [...new Set([...a.keys(), ...b.keys()])]
    .sort()
    .filter((name) => a.get(name) !== b.get(name))
    .map((name) => [name, a.get(name), b.get(name)])
}

function abreviados(antes: string, depois: string) {
  return { antes: abreviado(antes), depois: abreviado(depois) }
}

function proximos(before: Scalar, after: Scalar): boolean {
  const [a, b] = [Number(before), Number(after)]
  if (!Number.isFinite(a) || !Number.isFinite(b)) return false
  return a === b || Math.abs(a - b) / Math.max(Math.abs(a), Math.abs(b)) <= TOLERANCIA_RELATIVA
}
