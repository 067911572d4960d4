/*
 * Gathers what goes into a provenance package, either for one run or for the frozen weights of a
 * project, and hands it over as a list of members with the facts for its manifest. Small texts are
 * built in memory, while outputs, scripts and model papers are named by their path on the disk and
 * not read into memory here. Both ways share the step that collects each model's card, licence and
 * digest. Whatever can't be vouched for is gathered as caveats beside the members, so a gap is
 * told and doesn't stop the package.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { EnvironmentSnapshot } from '../../shared/environment'
import type { JobRecord } from '../../shared/jobs'
import {
  DECISION_FILE,
  type InputsRecord,
  MODEL_CARD_FILE,
  type OmittedFile,
  type ProvenanceManifest,
} from '../../shared/rigor'
import { textoDe } from '../../shared/values'
import { currentHost, dataOf, digestOf, Refusal, t, tn } from '../app'
import {
  filesLeft,
  JOB_CONSOLE_FILE,
  JOB_INPUT_FILE,
  JOB_RESULTS_FILE,
  JOB_SCRIPT_FILE,
  lerAmbienteDaExecucao,
  readJobResults,
  resultsLeft,
} from '../jobs'
import { definicao, definicoes, nomeDaLicenca } from '../models'
import { inputCaveats, outputCaveats, weightCaveats } from './caveats'
import { jsonBytes, tamanhoDe } from './content'
import { listarCongelados, pastaDoModelo } from './frozen'
import { requireRun } from './inputs'
import { montarFicha } from './model-card'
import { isReview } from './review'
import { type RecordedWeight, readModelCards, weightDigests, weightMarks, weightsOf } from './run-models'
import { inputsOf } from './run-record'
import { shownBeyond } from './shown-results'
import { SourceNames } from './source-names'
import { listarValidacoes } from './validations'
import { caminhoDe, MOST_FOLDERS } from './values'

/** Larger files are named with their digest, and stay where they are. */
const LIMITE_MEMBRO_BYTES = 512 * 1024 * 1024
/** Results come first; what lies beside them may be thousands of files. */
const LIMITE_ARQUIVOS_SAIDA = 2000
/** What the Lab wrote down before the run. */
const RESULTS = 'resultados/results.json'
/** What cards that measure a model's results call it among their parameters. */
const MEASURED = ['modelo', 'modelo_id']

/** A file of the package: what it holds, or the file on the disk that it is a copy of. */
export type Member = { nome: string } & ({ bytes: Uint8Array } | { path: string })

/**
 * Both gatherers fill the same shape; a project has no run, inputs or environment, and so null in
 * those fields.
 */
export interface PackageContent {
  members: Member[]
  /**
   * Files above the size limit, with digest and path, so that a reader can still check a copy
   * obtained elsewhere.
   */
  omitidos: OmittedFile[]
  modelos: ProvenanceManifest['modelos']
  motores: ProvenanceManifest['motores']
  ambiente: EnvironmentSnapshot | null
  entradas: InputsRecord | null
  /** What it can't vouch for, or lacks. */
  ressalvas: string[]
  /** null for a project. */
  execucao: JobRecord | null
  /** What none of the package's texts may hold; null when they may hold anything. */
  names: SourceNames | null
}

export async function reunirDaExecucao(id: string): Promise<PackageContent> {
  const job = requireRun(id)
  // The record of a run can outlast its folder. Without the folder there is nothing to pack, so it
  // ends here.
  const pasta = caminhoDe(job.jobDir)
  if (!pasta || !existsSync(pasta)) {
    throw new Refusal('pasta-ausente', t('erro.rigor.execucao_sem_pasta', { id }))
  }

  const entradas = await inputsOf(job)
  const ambiente = await lerAmbienteDaExecucao(pasta)
  const left = await filesLeft(job, MOST_FOLDERS)
  // Made before any member is named, since the names of outputs pass through it below.
  const names = await SourceNames.of(job, entradas, left)
  const omitidos: OmittedFile[] = []
  const saida: Member[] = []
  const reviews: Member[] = []
  // Files that are gone can't be copied, but they stay in the longer list, from which the caveats
  // about outputs are drawn.
  const found = left.filter(({ state }) => state !== 'missing')
  for (const { relativo: name, caminho } of found.slice(0, LIMITE_ARQUIVOS_SAIDA)) {
    const relativo = names?.hideInName(name) ?? name
    // The limit itself still fits: 536870912 bytes are packed, one byte more is left out and named
    // by its digest.
    if ((await tamanhoDe(caminho)) > LIMITE_MEMBRO_BYTES) {
      omitidos.push({ arquivo: relativo, caminho, ...(await digestOf(caminho)) })
    } else if (isReview(relativo)) reviews.push({ nome: relativo, path: caminho })
    else saida.push({ nome: `saida/${relativo}`, path: caminho })
  }
  const modelCards = await readModelCards(pasta)
  const pesos = weightsOf(modelCards)
  // Found from the cards, the input script and the parameters together, because a run need not
  // leave a card for each model it was given.
  const used = await usedModels(
    job,
    pasta,
    modelCards.map(({ modelId }) => modelId),
  )
  const { members, modelos, ressalvas } = await reunirModelos(used, pesos)
  // Counted from the files that exist: 2002 of them give 2, while a short list gives a negative
  // number, which adds no caveat.
  const missing = found.length - LIMITE_ARQUIVOS_SAIDA
  const results = await resultsLeft(job)
  // Once somebody has changed the file, only the record tells what the run gave.
  const written = results?.state === 'changed' ? null : await readJobResults(pasta)
  // The results file comes before the environment's record, and is skipped when it was changed
  // after the run.
  const rVersion = written?.rVersion ?? ambiente?.r.versao
  // When this gives something, it takes the place of the results file in the package; otherwise
  // the file is copied as it stands.
  const shown = shownBeyond(written, job, rVersion)
  return {
    members: [
      ...(await existing(pasta, [
        [JOB_SCRIPT_FILE, 'script.R'],
        [JOB_INPUT_FILE, 'input.R'],
        [JOB_CONSOLE_FILE, 'console.txt'],
      ])),
      shown ? json(RESULTS, shown) : { nome: RESULTS, path: join(pasta, JOB_RESULTS_FILE) },
      ...(await existing(pasta, [
        ...modelCards.map(({ name }): [string, string] => [name, name]),
        [DECISION_FILE, DECISION_FILE],
      ])),
      json('parametros.json', { scriptId: job.scriptId, params: job.params }),
      json('execucao.json', retratoDoRegistro(job)),
      json('entradas.json', entradas),
      ...(ambiente ? [json('ambiente.json', ambiente)] : []),
      ...saida,
      ...nameReviews(reviews),
      ...members,
      json('validacao-local.json', { registros: await validationsOf(used) }),
    ],
    omitidos,
    modelos,
    motores: motoresDe(rVersion),
    ambiente,
    entradas,
    ressalvas: [
      ...(names ? [t('rigor.doc.sem_nomes')] : []),
      ...(await inputCaveats(job, entradas)),
      ...(await outputCaveats([
        ...(results ? [results] : []),
        ...left.filter(({ relativo }) => !isReview(relativo)),
      ])),
      ...(await weightCaveats(pesos)),
      ...ressalvas,
      ...(missing > 0 ? [tn('rigor.doc.faltam', missing)] : []),
    ],
    execucao: job,
    names,
  }
}

/**
 * A model frozen with several files appears several times in the list, hence the Set of ids below.
 */
export async function reunirDoProjeto(projectId: string): Promise<PackageContent> {
  const pesos = dataOf(await listarCongelados(projectId))
  const ids = [...new Set(pesos.map(({ modelId }) => modelId))]
  // Brought into the shape of the weights that a run records, so that models and caveats are
  // worked out in the same way for both.
  const frozen = pesos.map(({ modelId, arquivo, sha256 }) => {
    return { modelId, path: join(pastaDoModelo(modelId), arquivo), sha256 }
  })
  // The caveats of this call are left aside: each id comes from a frozen weight, so the one about
  // today's weights can't arise.
  const { members, modelos } = await reunirModelos(ids, frozen)
  // With nothing frozen there are no models to ask about, and the validations are listed without a
  // model.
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
    entradas: null,
    ressalvas: await weightCaveats(frozen),
    execucao: null,
    names: null,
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
    // A file that isn't there has a size below 0; an empty one has 0 and is still packed.
    if ((await tamanhoDe(path)) >= 0) found.push({ nome, path })
  }
  return found
}

/**
 * Fields are picked by name, so one added to the record later doesn't slip into the package. The
 * parameters have a member of their own.
 */
function retratoDoRegistro(job: JobRecord) {
  const { id, scriptId, scriptTitle, codeEdited, label, state, startedAt, finishedAt, durationMs } = job
  const { exitCode, error } = job
  return {
    id,
    scriptId,
    scriptTitle,
    codeEdited,
    label,
    state,
    startedAt,
    finishedAt,
    durationMs,
    exitCode,
    error,
  }
}

/** One lies on top. Of several, those that share a name keep their folders, for systems too to which A is a. */
function nameReviews(reviews: Member[]): Member[] {
  if (reviews.length === 1) return [{ ...reviews[0]!, nome: 'revisao.json' }]
  // Compared in lower case, because X.json and x.json would overwrite each other where the file
  // system ignores case.
  const names = reviews.map(({ nome }) => basename(nome).toLowerCase())
  return reviews.map((review, i) => {
    // First and last place agree only for a name that occurs once. Of b/x, c/y and x, the y loses
    // its folder, while both x keep their paths.
    const isAlone = names.indexOf(names[i]!) === names.lastIndexOf(names[i]!)
    return { ...review, nome: `revisoes/${isAlone ? basename(review.nome) : review.nome}` }
  })
}

/** The models that the run was given, or of which it has left a card, and the one whose results it measures. */
async function usedModels({ params }: JobRecord, pasta: string, cards: string[]): Promise<string[]> {
  // A run without this file counts as given no models, and the cards and parameters decide.
  const input = await readFile(join(pasta, JOB_INPUT_FILE), 'utf8').catch(() => '')
  // Takes the one line, indented by two spaces, that lists the models for the script. A model
  // mentioned elsewhere in the file doesn't count.
  const given = /^ {2}models = (.*)$/m.exec(input)?.[1] ?? ''
  const measured = MEASURED.map((name) => textoDe(params[name]))
  // Starting from the known definitions keeps out parameters that name no model, and gives the
  // definitions' order. In the given line an id must follow a bracket or a space and stand before
  // an equals sign and a quote, with or without backticks, so the tail of a longer name doesn't
  // match.
  return definicoes()
    .map(({ id }) => id)
    .filter(
      (id) => cards.includes(id) || measured.includes(id) || new RegExp(`[(\\s]\`?${id}\`? = "`).test(given),
    )
}

/** The weights are those recorded when they were used or frozen; without a record, those of today are named. */
async function reunirModelos(
  ids: string[],
  recorded: RecordedWeight[],
): Promise<Pick<PackageContent, 'members' | 'modelos' | 'ressalvas'>> {
  const members: Member[] = []
  const modelos: PackageContent['modelos'] = []
  const ressalvas: string[] = []
  // An id without a definition falls out here, so a weight recorded for a model no longer known
  // brings no member.
  for (const definition of ids.flatMap((id) => definicao(id) ?? [])) {
    const { id, licencaUrl } = definition
    const place = (file: string): [string, string] => [file, `modelos/${id}/${file}`]
    // The first recorded file stands for the model in the manifest, even if it has several.
    const own = recorded.find(({ modelId }) => modelId === id)
    // Today's weights are hashed only when none were recorded, which spares reading large files
    // for nothing.
    const ficha = await montarFicha(id, own ? undefined : await weightDigests(await weightMarks([id])))
    const sha256 = own?.sha256 ?? ficha.pesos.find((peso) => peso.sha256Local)?.sha256Local
    // The digest is then that of the weights as they lie there now, which need not be those the
    // model worked with.
    if (sha256 && !own) ressalvas.push(t('rigor.doc.pesos_de_hoje', { modelo: id }))
    members.push(
      ...(await existing(pastaDoModelo(id), [place('LICENCA.txt'), place('procedencia.json')])),
      json(place(MODEL_CARD_FILE)[1], ficha),
    )
    // The spreads leave a key out altogether when its value is empty.
    modelos.push({
      id,
      licenca: nomeDaLicenca(definition),
      ...(licencaUrl && { licencaUrl }),
      ...(sha256 && { sha256 }),
    })
  }
  return { members, modelos, ressalvas }
}

async function validationsOf(ids: string[]) {
  const answers = await Promise.all(ids.map(listarValidacoes))
  // A model whose validations can't be listed adds none, and the others still go in.
  return answers.flatMap((answer) => (answer.ok ? answer.data : []))
}

function motoresDe(rVersion = ''): PackageContent['motores'] {
  const { appVersion, runtimeVersion, webEngineVersion } = currentHost().facts()
  const versions = { app: appVersion, node: runtimeVersion, chromium: webEngineVersion, r: rVersion.trim() }
  // Drops engines without a version. A project passes none for R, so r is absent there.
  return Object.fromEntries(Object.entries(versions).filter(([, version]) => version))
}
