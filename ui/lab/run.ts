import type { JobRecord } from '../../shared/jobs'
import { DECISION_FILE } from '../../shared/rigor'
import type { RScriptMeta } from '../../shared/scripts'
import { choiceOf, lerDecisaoGuardada, type PreRunDecision } from '../models'
import { caminhoNaPasta, isInProgress, reloadJobs, useJobs } from '../runs'
import {
  api,
  rotuloDoParam,
  type Translate,
  type TranslatePlural,
  t,
  tellFailure,
  tn,
  unwrap,
  useStore,
} from '../shell'
import { filledOf } from './drafts'
import { mostInputs, textOfTooMany } from './inputs'
import { converterParams, estaVazio, textoDaFaixa, validarParams } from './params'
import { type LabState, useLab } from './state'

/** A run may wait long for its models. Who chooses another card meanwhile is not called back to it. */
let newestStart = 0

export async function executar() {
  if (reasonNow() !== null) return
  const { meta, codigo, codigoOriginal, entradas, valores } = useLab.getState()
  if (!meta) return
  const mine = ++newestStart
  useLab.setState({ iniciando: true })
  try {
    const job = unwrap(
      await api.jobs.run({
        scriptId: meta.id,
        ...(codigo !== codigoOriginal && { code: codigo }),
        inputFiles: entradas,
        params: converterParams(meta, valores),
      }),
    )
    if (mine === newestStart) {
      useLab.setState({ jobLocal: job })
      followJob(job.id)
      useJobs.setState({ activeJobId: job.id })
    }
    const decision = lerDecisaoGuardada()
    if (decision && belongs(decision, meta, entradas, valores)) writeDecision(decision, job)
  } catch (error) {
    tellFailure('laboratorio.toast.execucao_erro', error)
  } finally {
    if (mine === newestStart) useLab.setState({ iniciando: false })
  }
}

export async function cancelar() {
  const { jobId, cancelando } = useLab.getState()
  if (!jobId || cancelando) return
  useLab.setState({ cancelando: true })
  try {
    await api.jobs.cancel(jobId)
  } catch (error) {
    tellFailure('laboratorio.toast.cancelar_erro', error)
  } finally {
    useLab.setState({ cancelando: false })
  }
}

/** Shows a run that has just been started, from its first line on. */
export function followJob(jobId: string) {
  useLab.setState({ jobId, abaDireita: 'console', isTabChosen: false, seguirConsole: true })
  reloadJobs()
}

/** Makes room for another run. This one goes on, and stays in the results. */
export function releaseJob() {
  newestStart++
  useLab.setState({ iniciando: false, jobId: null, jobLocal: null, enlarged: null })
}

// A followed run that ends well shows what it found.
useJobs.subscribe(({ jobs }, before) => {
  const { jobId, isTabChosen } = useLab.getState()
  if (!jobId || isTabChosen || jobs === before.jobs) return
  const job = jobs.find(({ id }) => id === jobId)
  const was = before.jobs.find(({ id }) => id === jobId)
  if (job?.state === 'succeeded' && was?.state !== 'succeeded' && job.artifacts.length > 0)
    useLab.setState({ abaDireita: 'resultados' })
})

export async function procurarR() {
  useLab.setState({ isDetectingR: true })
  await useStore.getState().refreshR(true)
  useLab.setState({ isDetectingR: false })
}

export function useFollowedJob(): JobRecord | null {
  const jobId = useLab((state) => state.jobId)
  const local = useLab((state) => state.jobLocal)
  return useJobs(({ jobs }) => followedJob(jobs, jobId, local))
}

function followedJob(jobs: JobRecord[], jobId: string | null, local: JobRecord | null): JobRecord | null {
  if (!jobId) return null
  return jobs.find(({ id }) => id === jobId) ?? (local?.id === jobId ? local : null)
}

/** Why the card can't run as things stand; null when it can. Views pass their own translation. */
export function useBlockingReason(t: Translate, tn: TranslatePlural): string | null {
  const rDisponivel = useStore(({ rInfo }) => rInfo?.available === true)
  const job = useFollowedJob()
  return useLab((state) => motivoBloqueio(t, tn, state, rDisponivel, job))
}

/** Asked at the moment of the click: what is drawn may be older than a second press. */
function reasonNow(): string | null {
  const { rInfo } = useStore.getState()
  const state = useLab.getState()
  const job = followedJob(useJobs.getState().jobs, state.jobId, state.jobLocal)
  return motivoBloqueio(t, tn, state, rInfo?.available === true, job)
}

function motivoBloqueio(
  t: Translate,
  tn: TranslatePlural,
  { meta, iniciando, entradas, valores, runCode }: LabState,
  rDisponivel: boolean,
  job: Pick<JobRecord, 'state'> | null,
): string | null {
  if (!meta) return t('laboratorio.bloqueio.sem_script')
  if (!rDisponivel) return t('laboratorio.bloqueio.sem_r')
  if (iniciando || (job && isInProgress(job))) return t('laboratorio.bloqueio.em_andamento')
  if (!quantidadeOk(meta, entradas.length)) {
    const faixa = textoDaFaixa(t, tn, meta.inputs.min, meta.inputs.max)
    return textOfTooMany(tn, entradas.length) ?? t('laboratorio.bloqueio.entradas', { faixa })
  }
  if (runCode !== null) return t('laboratorio.bloqueio.codigo')
  const missing = missingFields(meta, valores).map((param) => rotuloDoParam(t, meta.id, param))
  if (missing.length) return t('laboratorio.bloqueio.preencha', { campos: missing.join(', ') })
  if (Object.keys(validarParams(t, meta, valores, filledOf(meta.id))).length)
    return t('laboratorio.bloqueio.parametros')
  return null
}

export function quantidadeOk({ inputs }: RScriptMeta, count: number): boolean {
  return count >= inputs.min && count <= mostInputs(inputs)
}

export function missingFields({ params }: RScriptMeta, valores: LabState['valores']) {
  return params.filter((param) => param.required && estaVazio(param, valores[param.name]))
}

/** What was affirmed holds for those files only, and for the model that it was affirmed of. */
export function belongs(
  { cardId, modelId, entradas }: Pick<PreRunDecision, 'cardId' | 'modelId' | 'entradas'>,
  { id, tags, params }: Pick<RScriptMeta, 'id' | 'tags' | 'params'>,
  inputs: string[],
  valores: LabState['valores'],
): boolean {
  const isCard = cardId ? cardId === id : tags.some((tag) => tag.trim().toLowerCase() === modelId)
  const choice = choiceOf({ tags, params }, modelId)
  if (choice && valores[choice.name] !== choice.value) return false
  return isCard && inputs.join('\n') === entradas.join('\n')
}

/** Whoever confirmed the model's demands was told that this stays with the run. */
function writeDecision(decision: PreRunDecision, { jobDir }: JobRecord) {
  api.fs.writeFile(caminhoNaPasta(jobDir, DECISION_FILE), `${JSON.stringify(decision, null, 2)}\n`)
  if (decision.fichaPendente) api.models.ficha(decision.modelId, jobDir)
}
