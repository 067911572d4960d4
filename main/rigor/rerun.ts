import { existsSync } from 'node:fs'
import { extname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { EnvironmentSnapshot } from '../../shared/environment'
import type { Artifact, JobRecord, JobState, Scalar } from '../../shared/jobs'
import type { IpcResult } from '../../shared/result'
import type { RerunComparison } from '../../shared/rigor'
import { dataOf, digestOf, envelope, Refusal, t } from '../app'
import {
  compararAmbientes,
  digestOfResult,
  filesLeft,
  getJob,
  getJobTimeoutMs,
  JOB_SCRIPT_FILE,
  jobEnd,
  lerAmbienteDaExecucao,
  runJob,
} from '../jobs'
import { outputCaveats } from './caveats'
import { describeDifference, lerEntradas, requireRun, shortDigest } from './inputs'
import { readModelCards, weightsOf } from './run-models'
import { recordWritten } from './run-record'
import { caminhoDe, MOST_FOLDERS } from './values'

/** Beyond the time that any job may take. */
const GRACE_MS = 60_000
const TOLERANCIA_RELATIVA = 1e-6
/** Two drawings of the same numbers may differ in their bytes. */
const EXTENSOES_DE_FIGURA = ['.png', '.jpg', '.jpeg', '.pdf', '.svg', '.tiff']
const FINAL_STATES: JobState[] = ['succeeded', 'failed', 'canceled']

/** Runs an analysis again, as its card stands now, and says what came out differently. */
export function compararReexecucao(id: unknown): Promise<IpcResult<RerunComparison>> {
  return envelope(async () => {
    const first = requireRun(id)
    if (!FINAL_STATES.includes(first.state)) throw new Refusal('em-curso', t('erro.rigor.execucao_em_curso'))
    const before = await retratarExecucao(first)
    const { scriptId, inputFiles, params, label: rotulo } = first
    const label = t('rigor.rerun.rotulo', { rotulo })
    const started = dataOf(
      await runJob({ scriptId, inputFiles: [...inputFiles], params: { ...params }, label }),
    )
    const timeout = delay(getJobTimeoutMs() + GRACE_MS, undefined, { ref: false })
    await Promise.race([jobEnd(started.id), timeout])
    const second = ended(started.id)
    if (!second) throw new Refusal('sem-fim', t('erro.rigor.reexecucao_sem_fim'))
    return { ...compararRetratos(before, await retratarExecucao(second)), jobIdReexecucao: second.id }
  })
}

/** null when it took longer than any job may. */
function ended(id: string): JobRecord | null {
  const job = getJob(id)
  return job && FINAL_STATES.includes(job.state) ? job : null
}

/** What is compared of a run. */
export interface RunSnapshot {
  estado: JobState
  /** The measures that it shows. */
  metricas: ReadonlyMap<string, Scalar>
  /** The texts that it shows, and the tables that stand in no file. */
  texts: ReadonlyMap<string, string>
  /** Digests of the outputs' contents when the run ended. */
  arquivos: ReadonlyMap<string, string>
  /** Sentences on those that have changed since, or are gone. */
  changedSince: readonly string[]
  /** Empty when the code is gone. */
  scriptSha: string
  /** It ran other code than its card held, which is what runs the second time. */
  codeEdited?: boolean
  /** Digests of what it read, weights too; null without a record of that. */
  entradas: ReadonlyMap<string, string> | null
  /** What changed while it was read. */
  alterados: readonly string[]
  ambiente: EnvironmentSnapshot | null
}

export async function retratarExecucao(job: JobRecord): Promise<RunSnapshot> {
  const { id, state, jobDir, artifacts } = job
  await recordWritten(id)
  const folder = caminhoDe(jobDir)
  const inputs = await lerEntradas(id)
  const weights = folder ? weightsOf(await readModelCards(folder)) : []
  const arquivos = new Map<string, string>()
  // Others came later, such as reviews.
  const own = folder ? (await filesLeft(job, MOST_FOLDERS)).filter(({ state }) => state !== 'later') : []
  for (const { relativo, caminho, state, sha256 } of own) {
    if (sha256 || state !== 'missing')
      arquivos.set(relativo, sha256 || (await digestOfResult(caminho)).sha256)
  }
  return {
    estado: state,
    metricas: new Map(artifacts.flatMap(({ title, value }) => (value === undefined ? [] : [[title, value]]))),
    texts: new Map(artifacts.flatMap((artifact) => textOf(artifact, jobDir))),
    arquivos,
    changedSince: await outputCaveats(own),
    scriptSha: (folder && (await digestOf(join(folder, JOB_SCRIPT_FILE)).catch(() => null))?.sha256) || '',
    codeEdited: job.codeEdited,
    entradas:
      inputs &&
      new Map([
        ...inputs.arquivos.map(({ arquivo, sha256 }) => [arquivo, sha256] as const),
        ...weights.map(({ path, sha256 }) => [path, sha256] as const),
      ]),
    alterados: inputs?.alterados ?? [],
    ambiente: await lerAmbienteDaExecucao(folder),
  }
}

/** What a result says that lies in no file. Each run has a folder of its own, which a text may name. */
function textOf({ title, path, content, table }: Artifact, jobDir: string): [title: string, text: string][] {
  const text = path ? undefined : (content ?? (table && JSON.stringify(table)))
  return text === undefined ? [] : [[title, text.replaceAll(jobDir, '')]]
}

export function compararRetratos(a: RunSnapshot, b: RunSnapshot): Omit<RerunComparison, 'jobIdReexecucao'> {
  const results = compareResults(a, b)
  const grave: string[] = []
  const light = results.light
  if (a.estado !== b.estado) {
    const [antes, depois] = [a, b].map(({ estado }) => t(`laboratorio.estado.${estado}`))
    grave.push(t('rigor.rerun.estado', { antes: antes!, depois: depois! }))
  }
  if (a.scriptSha && b.scriptSha && a.scriptSha !== b.scriptSha) {
    const key = a.codeEdited ? 'rigor.rerun.edited_code' : 'rigor.rerun.codigo'
    grave.push(t(key, shortDigests(a.scriptSha, b.scriptSha)))
  }
  grave.push(...results.grave)
  const changing = new Set([...a.alterados, ...b.alterados])
  for (const arquivo of changing) grave.push(t('rigor.entradas.mudou_durante', { arquivo }))
  if (a.entradas && b.entradas) {
    for (const [arquivo, antes = '', depois = ''] of differences(a.entradas, b.entradas)) {
      if (changing.has(arquivo)) continue
      const isUnread = !depois && existsSync(arquivo)
      grave.push(
        isUnread ? t('rigor.entradas.unread', { arquivo }) : describeDifference(arquivo, antes, depois),
      )
    }
  }
  if (a.ambiente && b.ambiente) {
    light.push(...compararAmbientes(a.ambiente, b.ambiente).map(({ frase }) => frase))
  } else if (a.ambiente || b.ambiente) light.push(t('rigor.ambiente.sem_registro'))
  const verdict = () => {
    if (grave.length > 0) return 'diferente'
    if (!tells(a, b)) return 'incomparavel'
    return light.length > 0 ? 'equivalente' : 'identico'
  }
  return {
    veredito: verdict(),
    sameResults: a.estado === b.estado && results.grave.length === 0 && tells(a, b),
    // What became of the files doesn't tell how the runs came out.
    diferencas: [...grave, ...light, ...a.changedSince],
    tolerancia: t('rigor.rerun.tolerancia', { tolerancia: '1e-6' }),
  }
}

/** How measures, texts and files differ. */
function compareResults(a: RunSnapshot, b: RunSnapshot): { grave: string[]; light: string[] } {
  const grave: string[] = []
  const light: string[] = []
  for (const [nome, antes, depois] of differences(a.metricas, b.metricas)) {
    if (antes === undefined) grave.push(t('rigor.rerun.metrica_nova', { nome, valor: String(depois) }))
    else if (depois === undefined) grave.push(t('rigor.rerun.metrica_sumiu', { nome, valor: String(antes) }))
    else {
      const frase = t('rigor.rerun.metrica', { nome, antes: String(antes), depois: String(depois) })
      ;(proximos(antes, depois) ? light : grave).push(frase)
    }
  }
  for (const [nome, antes, depois] of differences(a.texts, b.texts)) {
    const how = antes === undefined ? 'texto_novo' : depois === undefined ? 'texto_sumiu' : 'texto'
    grave.push(t(`rigor.rerun.${how}`, { nome }))
  }
  for (const [nome, antes, depois] of differences(a.arquivos, b.arquivos)) {
    if (antes === undefined) grave.push(t('rigor.rerun.arquivo_novo', { nome }))
    else if (depois === undefined) grave.push(t('rigor.rerun.arquivo_sumiu', { nome }))
    else {
      const frase = t('rigor.rerun.arquivo', { nome, ...shortDigests(antes, depois) })
      ;(isFigure(nome) ? light : grave).push(frase)
    }
  }
  return { grave, light }
}

/** Whether two runs without a grave difference show anything that is the same; other drawings may show anything. */
function tells(a: RunSnapshot, b: RunSnapshot): boolean {
  return (
    a.metricas.size > 0 ||
    a.texts.size > 0 ||
    [...a.arquivos].some(([name, digest]) => !isFigure(name) || b.arquivos.get(name) === digest)
  )
}

function isFigure(name: string): boolean {
  return EXTENSOES_DE_FIGURA.includes(extname(name).toLowerCase())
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

function shortDigests(antes: string, depois: string) {
  return { antes: shortDigest(antes), depois: shortDigest(depois) }
}

function proximos(before: Scalar, after: Scalar): boolean {
  const [a, b] = [Number(before), Number(after)]
  if (!Number.isFinite(a) || !Number.isFinite(b)) return false
  return a === b || Math.abs(a - b) / Math.max(Math.abs(a), Math.abs(b)) <= TOLERANCIA_RELATIVA
}
