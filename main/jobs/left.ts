import { existsSync, statSync } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { join, normalize, relative, sep } from 'node:path'
import type { JobRecord } from '../../shared/jobs'
import { messageOf } from '../../shared/result'
import type { RecordedFile } from '../../shared/rigor'
import { isRecord, lista, textoDe } from '../../shared/values'
import {
  currentDigest,
  digestOf,
  fileMark,
  type KnownDigest,
  log,
  markOf,
  pause,
  readJson,
  writeFileAtomic,
} from '../app'
import { JOB_OUT_DIR, JOB_RESULTS_FILE } from './folders'

/** What a run left in its folder of outputs, and what became of it since. */

const LEFT_FILE = 'outputs.json'

export interface LeftFile {
  /** From the folder of the outputs, with "/" between the names. */
  relativo: string
  caminho: string
  /** Since the run ended: "later" wasn't there then, or nobody can tell that it was. */
  state: 'same' | 'changed' | 'missing' | 'later'
  /** Of what it held when the run ended, uncompressed. Empty when nobody recorded that. */
  sha256: string
}

interface LeftRecord {
  files: RecordedFile[]
  /** Digest of the file in which the run wrote down its measures, texts and tables. Empty when it wrote none. */
  results: string
}

type Run = Pick<JobRecord, 'id' | 'jobDir' | 'artifacts' | 'finishedAt'>

/**
 * Every file that lies there now or did when the run ended: its results first, the others by name. Those in more than so
 * many folders within each other are left out.
 */
export async function filesLeft(job: Run, mostFolders = Number.POSITIVE_INFINITY): Promise<LeftFile[]> {
  const results = new Map(job.artifacts.map(({ path }, i) => [path && normalize(path), i]))
  const record = await readLeft(job)
  const missing = new Map(record?.files.map((file) => [file.arquivo, file]))
  const files: LeftFile[] = []
  const marks = record?.files.map(({ marca }) => marca)
  for (const caminho of await filesNow(job)) {
    const relativo = nameOf(job, caminho)
    const before = missing.get(relativo)
    missing.delete(relativo)
    const state = await (record ? stateOf(caminho, before) : guessedState(job, caminho, results.has(caminho)))
    files.push({ relativo, caminho, state, sha256: before?.sha256 ?? '' })
    await pause.ifDue()
  }
  if (record?.files.some(({ marca }, i) => marca !== marks![i])) writeLeft(job, record)
  for (const { arquivo: relativo, sha256 } of missing.values()) {
    const caminho = join(job.jobDir, JOB_OUT_DIR, relativo)
    files.push({ relativo, caminho, state: 'missing', sha256 })
  }
  const rank = ({ caminho }: LeftFile) => results.get(caminho) ?? job.artifacts.length
  const near = files.filter(({ relativo }) => relativo.split('/').length <= mostFolders + 1)
  return near.sort((a, b) => rank(a) - rank(b) || (a.relativo < b.relativo ? -1 : 1))
}

async function stateOf(path: string, before: RecordedFile | undefined): Promise<LeftFile['state']> {
  if (!before) return 'later'
  if (before.marca === (await fileMark(path))) return 'same'
  // One that nobody may read any more isn't what the run left either.
  const now = before.sha256 ? await digestOfResult(path).catch(() => null) : null
  if (!now || now.sha256 !== before.sha256) return 'changed'
  // Copied and restored folders hold the same in files with other times, and needn't be read each time.
  before.marca = now.marca
  return 'same'
}

/**
 * Of earlier runs, which left no record. What was copied or restored is younger than the run: results are its own all the
 * same. When the end is unknown, all else counts as somebody's work.
 */
async function guessedState(
  { finishedAt = '' }: Run,
  path: string,
  isListed: boolean,
): Promise<LeftFile['state']> {
  const ended = Date.parse(finishedAt)
  return isListed || ((await stat(path).catch(() => null))?.mtimeMs ?? 0) <= ended ? 'same' : 'later'
}

/**
 * What became of the file in which the run wrote down its measures, texts and tables; null when nobody can tell, or when it
 * wrote none.
 */
export async function resultsLeft(job: Run): Promise<LeftFile | null> {
  const sha256 = (await readLeft(job))?.results
  if (!sha256) return null
  const caminho = join(job.jobDir, JOB_RESULTS_FILE)
  const now = await digestOfResults(job)
  const state = now === sha256 ? 'same' : now ? 'changed' : 'missing'
  return { relativo: JOB_RESULTS_FILE, caminho, state, sha256 }
}

async function digestOfResults({ jobDir }: Run): Promise<string> {
  return (await digestOf(join(jobDir, JOB_RESULTS_FILE)).catch(() => null))?.sha256 ?? ''
}

/** Of what it holds, or of its bytes when they only look compressed. */
export async function digestOfResult(path: string): Promise<KnownDigest> {
  try {
    return await currentDigest(path, 'conteudo')
  } catch (error) {
    log.warn('[rigor] derivado ilegível como conteúdo, resumindo os bytes:', path, messageOf(error))
    return currentDigest(path, 'bytes')
  }
}

/**
 * Notes size and times of every file, before anybody hears that the run has ended. Digests may take a while: they
 * follow.
 */
export async function recordLeft(job: Run): Promise<void> {
  const files: RecordedFile[] = []
  for (const path of await filesNow(job)) {
    const marca = await fileMark(path)
    if (marca)
      files.push({ arquivo: nameOf(job, path), sha256: '', bytes: Number.parseInt(marca, 10), marca })
    await pause.ifDue()
  }
  writeLeft(job, { files, results: await digestOfResults(job) })
}

/**
 * For a run that the application's end has interrupted: its results, unless they have changed since it was last heard of.
 * Whose the other files are nobody can tell.
 */
export function recordInterrupted(job: Run, lastHeardMs: number): void {
  const out = join(job.jobDir, JOB_OUT_DIR) + sep
  const results = job.artifacts.flatMap(({ path }) => (path?.startsWith(out) ? path : []))
  if (results.length === 0 || existsSync(join(job.jobDir, LEFT_FILE))) return
  const files = results.flatMap((path): RecordedFile[] => {
    const file = statSync(path, { throwIfNoEntry: false })
    if (!file?.isFile() || file.ctimeMs > lastHeardMs) return []
    return [{ arquivo: nameOf(job, path), sha256: '', bytes: file.size, marca: markOf(file) }]
  })
  writeLeft(job, { files, results: '' })
}

/** Adds the digests that the record lacks. A file that has changed since gets none. */
export async function digestLeft(job: Run): Promise<void> {
  const record = await readLeft(job)
  const without = record?.files.filter(({ sha256 }) => !sha256) ?? []
  if (!record || without.length === 0) return
  for (const file of without) {
    const found = await digestOfResult(join(job.jobDir, JOB_OUT_DIR, file.arquivo)).catch(() => null)
    if (found && found.marca === file.marca) file.sha256 = found.sha256
  }
  writeLeft(job, record)
}

function writeLeft({ id: jobId, jobDir }: Run, record: LeftRecord): void {
  try {
    // Not flushed, like all that the run itself writes.
    writeFileAtomic(join(jobDir, LEFT_FILE), JSON.stringify({ jobId, ...record }), { flush: false })
  } catch (error) {
    log.warn(`[jobs] Sem registro do que a execução ${jobId} deixou:`, messageOf(error))
  }
}

/** null when there is none that can be read. */
async function readLeft({ jobDir }: Run): Promise<LeftRecord | null> {
  const record: unknown = await readJson(join(jobDir, LEFT_FILE)).catch(() => null)
  if (!isRecord(record) || !Array.isArray(record.files)) return null
  return { files: parseRecordedFiles(record.files), results: textoDe(record.results) }
}

/** Those with a name; what else a file lacks is empty. */
export function parseRecordedFiles(value: unknown): RecordedFile[] {
  const text = (field: unknown) => (typeof field === 'string' ? field : '')
  return lista(value)
    .filter(isRecord)
    .map(({ arquivo, sha256, bytes, marca }) => ({
      arquivo: text(arquivo),
      sha256: text(sha256),
      bytes: Number.isSafeInteger(bytes) ? (bytes as number) : 0,
      marca: text(marca),
    }))
    .filter(({ arquivo }) => arquivo)
}

/** Regular files, at any depth; links are passed over. */
async function filesNow({ jobDir }: Run): Promise<string[]> {
  const options = { recursive: true, withFileTypes: true } as const
  const entries = await readdir(join(jobDir, JOB_OUT_DIR), options).catch(() => [])
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name))
}

function nameOf({ jobDir }: Run, path: string): string {
  return relative(join(jobDir, JOB_OUT_DIR), path).split(sep).join('/')
}
