import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, sep } from 'node:path'
import { ENDINGS } from '../../shared/files'
import type { JobRecord } from '../../shared/jobs'
import { type IpcResult, messageOf } from '../../shared/result'
import type { InputOrigins, InputsCheckResult, InputsRecord, RecordedFile } from '../../shared/rigor'
import { isRecord, lista, textoDe } from '../../shared/values'
import {
  changedSince,
  currentDigest,
  envelope,
  fileMark,
  type KnownDigest,
  log,
  modelsDir,
  paths,
  pause,
  Refusal,
  readJson,
  t,
} from '../app'
import { getJob, JOB_SCRIPT_FILE, jobTempDir, parseRecordedFiles, placeNow, readRunLog } from '../jobs'
import { gravarJsonAtomico } from './content'
import { readsUnseen } from './unseen-reading'
import { caminhoDe, writeFailed } from './values'

export const ARQUIVO_ENTRADAS = 'entradas.json'

/** Of a run that has left no record of what it read, one is written now. */
export function gravarEntradas(id: unknown): Promise<IpcResult<InputsRecord>> {
  return envelope(async () => {
    const job = requireRun(id)
    if (!caminhoDe(job.jobDir)) {
      throw new Refusal('pasta-ausente', t('erro.rigor.execucao_sem_pasta', { id: job.id }))
    }
    const existing = await lerEntradas(job.id)
    if (existing) return existing
    const registro = await digestInputs(job, await inputMarks(job))
    return gravar(job, { ...registro, tardio: textoDe(job.finishedAt) !== '' })
  })
}

/** For a run that has just ended: the states are those of its start, and `changed` is known to have changed since. */
export async function recordInputs(
  job: JobRecord,
  marcas: ReadonlyMap<string, string>,
  changed: string[],
): Promise<void> {
  const registro = await digestInputs(job, await readByRun(job, marcas))
  registro.alterados.push(...changed)
  if (getJob(job.id)) gravar(job, registro)
}

function gravar(job: JobRecord, registro: InputsRecord): InputsRecord {
  try {
    // Every run writes one, and nothing else in its folder is flushed either.
    gravarJsonAtomico(join(job.jobDir, ARQUIVO_ENTRADAS), registro, { flush: false })
  } catch (error) {
    throw writeFailed(error)
  }
  return registro
}

/** The state of each file that a run reads: its inputs, what lies beside them, and what its parameters name. */
export async function inputMarks({
  inputFiles,
  params,
}: Pick<JobRecord, 'inputFiles' | 'params'>): Promise<Map<string, string>> {
  const inputs = new Set(inputFiles.map(caminhoDe).filter(Boolean))
  const given = Object.values(params).flat().map(caminhoDe).filter(Boolean)
  const named = [...given, ...[...inputs, ...given].flatMap(besideOf)]
  const found = await Promise.all(
    [...new Set([...inputs, ...named])].map(async (path) => [path, await fileMark(path)] as const),
  )
  return new Map(found.filter(([path, marca]) => marca || inputs.has(path)))
}

function besideOf(path: string): string[] {
  const name = path.toLowerCase()
  for (const [ending, others] of Object.entries(ENDINGS.readAlong)) {
    if (name.endsWith(`.${ending}`)) return others.map((other) => path.slice(0, -ending.length) + other)
  }
  return []
}

/** The files that a run opened, with their states before that. `given` are those of what it was asked to read. */
async function readByRun(
  job: JobRecord,
  given: ReadonlyMap<string, string>,
): Promise<ReadonlyMap<string, string>> {
  const told = await readRunLog(job.jobDir)
  if (!told) return given
  const code = await readFile(join(job.jobDir, JOB_SCRIPT_FILE), 'utf8').catch(() => '')
  const mayReadMore = readsUnseen(code)
  const read = new Map(Array.from(given).filter(([path]) => mayReadMore || told.opened.has(path)))
  for (const [path, openedAt] of told.opened) {
    if (read.has(path) || !isPersonsData(path, job)) continue
    const marca = await fileMark(path)
    read.set(path, changedSince(marca, openedAt) ? CHANGED : marca)
    await pause.ifDue()
  }
  return read
}

/** The state of no file. */
export const CHANGED = 'changed'

/** Not what belongs to the application, to the system or to the run itself. Models have records of their own. */
function isPersonsData(path: string, { id, jobDir }: JobRecord): boolean {
  const isIn = (folder: string) => path.startsWith(folder + sep)
  const own = [jobDir, jobTempDir(id), modelsDir(), paths.rLibraryDir(), paths.rUserLibDir()]
  if ([...own, ...SYSTEM_FOLDERS].some(isIn)) return false
  // What the application has converted for a run may lie there too.
  return isIn(paths.userDataDir()) || !SETTINGS_FOLDERS.some((name) => isIn(join(homedir(), name)))
}

const SYSTEM_FOLDERS = ['/dev', '/etc', '/proc', '/sys']
/** Where programs keep what is their own in a person's home. */
const SETTINGS_FOLDERS = ['.cache', '.config', '.mne']

export function requireRun(id: unknown) {
  const job = getJob(textoDe(id))
  if (job) return job
  throw new Refusal('desconhecido', t('erro.rigor.execucao_desconhecida', { id: textoDe(id) }))
}

async function digestInputs(job: JobRecord, marcas: ReadonlyMap<string, string>): Promise<InputsRecord> {
  const arquivos: RecordedFile[] = []
  const ausentes: string[] = []
  const alterados: string[] = []
  for (const [arquivo, marca] of marcas) {
    const found = await digestOrNull(arquivo, 'resumir')
    const now = found ? found.marca : await fileMark(arquivo)
    if (now !== marca) alterados.push(arquivo)
    else if (found) arquivos.push({ arquivo, ...found })
    else ausentes.push(arquivo)
  }
  const gravadoEm = new Date().toISOString()
  return { jobId: job.id, gravadoEm, arquivos, ausentes, alterados, tardio: false, jobDir: job.jobDir }
}

async function digestOrNull(path: string, purpose: 'resumir' | 'conferir'): Promise<KnownDigest | null> {
  if (!(await fileMark(path))) return null
  try {
    return await currentDigest(path, 'conteudo')
  } catch (error) {
    log.warn(`[rigor] entrada ilegível ao ${purpose}:`, path, messageOf(error))
    return null
  }
}

/** null when the run has none that can be read. */
export async function lerEntradas(id: unknown): Promise<InputsRecord | null> {
  const job = getJob(textoDe(id))
  const pasta = caminhoDe(job?.jobDir)
  if (!job || !pasta) return null
  try {
    return normalizarEntradas(await readJson(join(pasta, ARQUIVO_ENTRADAS)), job)
  } catch {
    return null
  }
}

function normalizarEntradas(valor: unknown, { id, jobDir }: JobRecord): InputsRecord | null {
  if (typeof valor !== 'object' || valor === null) return null
  const registro = valor as Partial<Record<keyof InputsRecord, unknown>>
  const place = placeNow(id, textoDe(registro.jobDir))
  const places = (paths: unknown) => lista(paths).map(textoDe).filter(Boolean).map(place)
  return {
    jobId: textoDe(registro.jobId),
    gravadoEm: textoDe(registro.gravadoEm),
    arquivos: parseRecordedFiles(registro.arquivos)
      .filter(({ sha256 }) => sha256)
      .map((file) => ({ ...file, arquivo: place(file.arquivo) })),
    ausentes: places(registro.ausentes),
    alterados: places(registro.alterados),
    tardio: registro.tardio === true,
    ...(isRecord(registro.origins) && { origins: parseOrigins(registro.origins, place) }),
    jobDir,
  }
}

function parseOrigins(
  { files, steps }: Record<string, unknown>,
  place: (path: string) => string,
): InputOrigins {
  const parsed = lista(steps)
    .filter(isRecord)
    .map(({ made, from, run, byHand, unclear, review, deidentified }) => ({
      made: place(textoDe(made)),
      from: lista(from).map(textoDe).filter(Boolean).map(place),
      ...(isRecord(run) && {
        run: {
          id: textoDe(run.id),
          scriptId: textoDe(run.scriptId),
          scriptTitle: textoDe(run.scriptTitle),
        },
      }),
      ...(deidentified === true && { deidentified: true as const }),
      ...(byHand === true && { byHand: true as const }),
      ...(unclear === true && { unclear: true as const }),
      ...(textoDe(review) && { review: place(textoDe(review)) }),
    }))
  const recorded = parseRecordedFiles(files).map((file) => ({ ...file, arquivo: place(file.arquivo) }))
  return { files: recorded, steps: parsed }
}

/** Whether the files that a run read still hold what they held. */
export function conferirEntradas(id: unknown): Promise<IpcResult<InputsCheckResult>> {
  return envelope(async () => {
    const registro = await lerEntradas(requireRun(id).id)
    if (!registro) {
      const frases = [t('rigor.entradas.sem_registro')]
      return { confere: false, temRegistro: false, gravadoEm: '', divergencias: [], frases }
    }
    const divergencias: InputsCheckResult['divergencias'] = []
    for (const { arquivo, sha256: antes, marca } of registro.arquivos) {
      if (marca && marca === (await fileMark(arquivo))) continue
      const depois = (await digestOrNull(arquivo, 'conferir'))?.sha256 ?? ''
      if (depois !== antes)
        divergencias.push({ arquivo, antes, depois, frase: describeDifference(arquivo, antes, depois) })
    }
    return {
      confere: divergencias.length === 0,
      temRegistro: true,
      gravadoEm: registro.gravadoEm,
      divergencias,
      frases: divergencias.map(({ frase }) => frase),
    }
  })
}

/** What is different about an input; a digest is empty where there is no such file. */
export function describeDifference(arquivo: string, antes: string, depois: string): string {
  if (!antes) return t('rigor.entradas.nova', { arquivo })
  if (!depois) return t('rigor.entradas.ausente', { arquivo })
  return t('rigor.entradas.divergente', { arquivo, antes: shortDigest(antes), depois: shortDigest(depois) })
}

/** As much of a digest as people compare. */
export function shortDigest(sha256: string): string {
  return sha256.slice(0, 12)
}
