import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { basename, isAbsolute, join } from 'node:path'
import type { EnvironmentSnapshot } from '../../shared/environment'
import type { JobRecord } from '../../shared/jobs'
import type { InputsRecord, OmittedFile, ProvenanceManifest } from '../../shared/rigor'
import { currentHost, dataOf, digestOf, paths, Refusal, t, tn } from '../app'
import {
  filesLeft,
  JOB_CONSOLE_FILE,
  JOB_INPUT_FILE,
  JOB_RESULTS_FILE,
  JOB_SCRIPT_FILE,
  lerAmbienteDaExecucao,
  readJobResults,
} from '../jobs'
import { definicao, definicoes, nomeDaLicenca } from '../models'
import { inputCaveats, outputCaveats, weightCaveats } from './caveats'
import { jsonBytes, tamanhoDe } from './content'
import { listarCongelados, pastaDoModelo } from './frozen'
import { gravarEntradas, requireRun } from './inputs'
import { ARQUIVO_FICHA, montarFicha } from './model-card'
import { isReview } from './review'
import { listModelCards, type RecordedWeight, readRunWeights } from './run-models'
import { recordWritten } from './run-record'
import { listarValidacoes } from './validations'
import { caminhoDe, MOST_FOLDERS } from './values'

/** Larger files are named with their digest, and stay where they are. */
const LIMITE_MEMBRO_BYTES = 512 * 1024 * 1024
const MAX_TEXT_BYTES = 1_000_000
/** Results come first; what lies beside them may be thousands of files. */
const LIMITE_ARQUIVOS_SAIDA = 2000
/** What the Lab wrote down before the run. */
const DECISION_FILE = 'decisao-pre-execucao.json'

/** A file of the package: what it holds, or the file on the disk that it is a copy of. */
export type Member = { nome: string } & ({ bytes: Uint8Array } | { path: string })

export interface PackageContent {
  members: Member[]
  omitidos: OmittedFile[]
  modelos: ProvenanceManifest['modelos']
  motores: ProvenanceManifest['motores']
  ambiente: EnvironmentSnapshot | null
  /** What it can't vouch for, or lacks. */
  ressalvas: string[]
  /** null for a project. */
  execucao: JobRecord | null
}

export async function reunirDaExecucao(id: string): Promise<PackageContent> {
  const job = requireRun(id)
  const pasta = caminhoDe(job.jobDir)
  if (!pasta || !existsSync(pasta)) {
    throw new Refusal('pasta-ausente', t('erro.rigor.execucao_sem_pasta', { id }))
  }

  await recordWritten(id)
  const ambiente = await lerAmbienteDaExecucao(pasta)
  const entradas = await inputsOf(job)
  const pesos = await readRunWeights(pasta)
  const omitidos: OmittedFile[] = []
  const saida: Member[] = []
  const reviews: Member[] = []
  const left = await filesLeft(job, MOST_FOLDERS)
  const found = left.filter(({ state }) => state !== 'missing')
  for (const { relativo, caminho } of found.slice(0, LIMITE_ARQUIVOS_SAIDA)) {
    if ((await tamanhoDe(caminho)) > LIMITE_MEMBRO_BYTES) {
      omitidos.push({ arquivo: relativo, caminho, ...(await digestOf(caminho)) })
    } else if (isReview(relativo)) reviews.push({ nome: relativo, path: caminho })
    else saida.push({ nome: `saida/${relativo}`, path: caminho })
  }
  const cited = await citedModels(job, pasta)
  const { members, modelos } = await reunirModelos(cited, pesos)
  const missing = found.length - LIMITE_ARQUIVOS_SAIDA
  const modelCards = await listModelCards(pasta)
  return {
    members: [
      ...(await existing(pasta, [
        [JOB_SCRIPT_FILE, 'script.R'],
        [JOB_INPUT_FILE, 'input.R'],
        [JOB_CONSOLE_FILE, 'console.txt'],
        [JOB_RESULTS_FILE, 'resultados/results.json'],
        ...modelCards.map((name): [string, string] => [name, name]),
        [DECISION_FILE, DECISION_FILE],
      ])),
      json('parametros.json', { scriptId: job.scriptId, params: job.params }),
      json('execucao.json', retratoDoRegistro(job)),
      json('entradas.json', entradas),
      ...(ambiente ? [json('ambiente.json', ambiente)] : []),
      ...saida,
      ...nameReviews(reviews),
      ...members,
      json('validacao-local.json', { registros: await validationsOf(cited) }),
    ],
    omitidos,
    modelos,
    motores: motoresDe((await readJobResults(pasta))?.rVersion),
    ambiente,
    ressalvas: [
      ...(await inputCaveats(job, entradas)),
      ...(await outputCaveats(left.filter(({ relativo }) => !isReview(relativo)))),
      ...(await weightCaveats(pesos)),
      ...(missing > 0 ? [tn('rigor.doc.faltam', missing)] : []),
    ],
    execucao: job,
  }
}

export async function reunirDoProjeto(projectId: string): Promise<PackageContent> {
  const pesos = dataOf(await listarCongelados(projectId))
  const ids = [...new Set(pesos.map(({ modelId }) => modelId))]
  const frozen = pesos.map(({ modelId, arquivo, sha256 }) => {
    return { modelId, path: join(pastaDoModelo(modelId), arquivo), sha256 }
  })
  const { members, modelos } = await reunirModelos(ids, frozen)
  const registros = ids.length > 0 ? await validationsOf(ids) : dataOf(await listarValidacoes(null))
  return {
    members: [
      json('pesos-congelados.json', { projectId, pesos }),
      ...members,
      json('validacao-local.json', { registros }),
    ],
    omitidos: [],
    modelos,
    motores: motoresDe(),
    ambiente: null,
    ressalvas: await weightCaveats(frozen),
    execucao: null,
  }
}

export function json(nome: string, value: unknown): Member {
  return { nome, bytes: jsonBytes(value) }
}

/** Those of a folder's files that are there, under their names in the package. */
async function existing(pasta: string, files: [file: string, nome: string][]): Promise<Member[]> {
  const found: Member[] = []
  for (const [file, nome] of files) {
    const path = join(pasta, file)
    if ((await tamanhoDe(path)) >= 0) found.push({ nome, path })
  }
  return found
}

function retratoDoRegistro(job: JobRecord) {
  const { id, scriptId, scriptTitle, label, state, startedAt, finishedAt, durationMs, exitCode, error } = job
  return { id, scriptId, scriptTitle, label, state, startedAt, finishedAt, durationMs, exitCode, error }
}

/** The package doesn't fail for want of a record of the inputs: it says that there is none. */
async function inputsOf({ id: jobId, jobDir }: JobRecord): Promise<InputsRecord> {
  const answer = await gravarEntradas(jobId)
  return answer.ok
    ? answer.data
    : { jobId, gravadoEm: '', arquivos: [], ausentes: [], alterados: [], tardio: true, jobDir }
}

/** One lies on top. Of several, two from different folders may have one name, which the first keeps. */
function nameReviews(reviews: Member[]): Member[] {
  if (reviews.length === 1) return [{ ...reviews[0]!, nome: 'revisao.json' }]
  const names = reviews.map(({ nome }) => basename(nome))
  return reviews.map((review, i) => ({
    ...review,
    nome: `revisoes/${names.indexOf(names[i]!) === i ? names[i] : review.nome}`,
  }))
}

/** The models whose ids stand in the code, the generated input or the parameters. */
async function citedModels({ params, inputFiles }: JobRecord, pasta: string): Promise<string[]> {
  const texts = [JSON.stringify(params)]
  for (const file of [JOB_SCRIPT_FILE, JOB_INPUT_FILE]) {
    const path = join(pasta, file)
    const bytes = await tamanhoDe(path)
    if (bytes >= 0 && bytes <= MAX_TEXT_BYTES) texts.push(await readFile(path, 'utf8'))
  }
  // Somebody's folder may have a model's name, and so may the person whose home holds them all.
  const given = Object.values(params)
    .flat()
    .filter((value) => typeof value === 'string' && isAbsolute(value))
  const application = [paths.userDataDir(), paths.rLibraryDir()]
  const places = [pasta, ...application, ...inputFiles, ...(given as string[])].flatMap((path) => [
    path,
    JSON.stringify(path).slice(1, -1),
  ])
  const own = places
    .sort((a, b) => b.length - a.length)
    .reduce((text, path) => text.replaceAll(path, ''), texts.join('\n'))
  return definicoes()
    .map(({ id }) => id)
    .filter((id) => new RegExp(`(?<![\\w-])${id}(?![\\w-])`).test(own))
}

/** The weights are those recorded when they were used or frozen; without a record, those of today are named. */
async function reunirModelos(
  ids: string[],
  recorded: RecordedWeight[],
): Promise<Pick<PackageContent, 'members' | 'modelos'>> {
  const members: Member[] = []
  const modelos: PackageContent['modelos'] = []
  for (const definition of ids.flatMap((id) => definicao(id) ?? [])) {
    const { id, licencaUrl } = definition
    const place = (file: string): [string, string] => [file, `modelos/${id}/${file}`]
    const ficha = await montarFicha(id)
    const own = recorded.find(({ modelId }) => modelId === id)
    const sha256 = own?.sha256 ?? ficha.pesos.find((peso) => peso.sha256Local)?.sha256Local
    members.push(
      ...(await existing(pastaDoModelo(id), [place('LICENCA.txt'), place('procedencia.json')])),
      json(place(ARQUIVO_FICHA)[1], ficha),
    )
    modelos.push({
      id,
      licenca: nomeDaLicenca(definition),
      ...(licencaUrl && { licencaUrl }),
      ...(sha256 && { sha256 }),
    })
  }
  return { members, modelos }
}

async function validationsOf(ids: string[]) {
  const answers = await Promise.all(ids.map(listarValidacoes))
  return answers.flatMap((answer) => (answer.ok ? answer.data : []))
}

function motoresDe(rVersion = ''): PackageContent['motores'] {
  const { appVersion, runtimeVersion, webEngineVersion } = currentHost().facts()
  const versions = { app: appVersion, node: runtimeVersion, chromium: webEngineVersion, r: rVersion.trim() }
  return Object.fromEntries(Object.entries(versions).filter(([, version]) => version))
}
