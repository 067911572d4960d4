import { stat } from 'node:fs/promises'
import { basename, isAbsolute, join, relative, sep } from 'node:path'
import type { JobRecord } from '../../shared/jobs'
import type { InputOrigins, InputsRecord, OriginStep, RecordedFile } from '../../shared/rigor'
import { currentDigest, paths } from '../app'
import { convertedFrom } from '../convert'
import { filesLeft, getJob, isOwnFile, jobDirFor, type LeftFile, takesIdentitiesOut } from '../jobs'
import { gravarJsonAtomico } from './content'
import { ARQUIVO_ENTRADAS, lerEntradas } from './inputs'
import { reviewOf } from './review'

/** The files from which these were made, by runs and conversions; or these themselves. */
export async function originsOf(files: string[]): Promise<string[]> {
  const origins = new Set<string>()
  const seen = new Set<string>()
  const open = [...files]
  for (let path = open.pop(); path !== undefined; path = open.pop()) {
    if (seen.has(path)) continue
    seen.add(path)
    const job = runThatMade(path)
    const converted = await convertedFrom(path)
    if (job) open.push(...job.inputFiles)
    else if (converted) open.push(...converted.files)
    else origins.add(path)
  }
  return [...origins]
}

/**
 * The same road, with what it passes: each run, each conversion, and what the person's own files held at that time.
 * undefined when the run read nothing but those.
 */
export async function traceOrigins(read: InputsRecord): Promise<InputOrigins | undefined> {
  const files = new Map<string, RecordedFile>()
  const steps = new Map<string, OriginStep>()
  const isResult = resultTest()
  const add = (file: RecordedFile) => files.set(`${file.arquivo} ${file.sha256}`, file)
  const open = filesOf(read)
  const own = new Set(open)
  for (const file of open) {
    const { arquivo } = file
    const folder = runFolderOf(arquivo)
    if (folder === jobDirFor(read.jobId)) continue
    const job = runThatMade(arquivo)
    const byHand = job !== null && !(await isResult(job, file))
    const made = byHand ? arquivo : (folder ?? arquivo)
    if (steps.has(made)) continue
    const source = job ? startOf(job) : await convertedFrom(arquivo)
    if (!source) {
      if (!own.has(file)) add(file)
      continue
    }
    const record = job && (await lerEntradas(job.id))
    const from = record ? filesOf(record) : await filesAt(source)
    const run = job && { id: job.id, scriptId: job.scriptId, scriptTitle: job.scriptTitle }
    const deidentified = job && (await takesIdentitiesOut(job))
    steps.set(made, {
      made,
      from: from.map((each) => each.arquivo),
      ...(run && { run }),
      ...(deidentified && { deidentified }),
      ...(byHand && { byHand, ...(await reviewBehind(file)) }),
      ...(byHand && !job.finishedAt && { unclear: true }),
    })
    // What lies behind that run may be gone by now; it has noted it.
    for (const step of record?.origins?.steps ?? []) steps.set(step.made, step)
    for (const first of record?.origins?.files ?? []) add(first)
    open.push(...from)
  }
  return steps.size > 0 ? { files: [...files.values()], steps: [...steps.values()] } : undefined
}

/** Adds it to the record of a run that has just ended, since all of that may be gone in a year. */
export async function recordOrigins({ id, jobDir }: JobRecord): Promise<void> {
  const record = await lerEntradas(id)
  const origins = record && (await traceOrigins(record))
  if (!origins || !getJob(id)) return
  gravarJsonAtomico(join(jobDir, ARQUIVO_ENTRADAS), { ...record, origins }, { flush: false })
}

function runThatMade(path: string): JobRecord | null {
  const folder = runFolderOf(path)
  return folder ? getJob(basename(folder)) : null
}

/** null for a file that lies elsewhere. */
export function runFolderOf(path: string): string | null {
  const [id = ''] = relative(paths.jobsDir(), path).split(sep)
  return id && id !== '..' && !isAbsolute(id) ? jobDirFor(id) : null
}

/** Tells whether a run itself left in its folder what was read there, or whether somebody made or changed it later. */
function resultTest() {
  const left = new Map<string, Map<string, LeftFile>>()
  return async (job: JobRecord, { arquivo, sha256 }: RecordedFile): Promise<boolean> => {
    if (isOwnFile(relative(job.jobDir, arquivo))) return true
    if (!left.has(job.id)) {
      left.set(job.id, new Map((await filesLeft(job)).map((file) => [file.caminho, file])))
    }
    const result = left.get(job.id)!.get(arquivo)
    return result?.sha256 && sha256 ? result.sha256 === sha256 : result?.state === 'same'
  }
}

/** The record of the review that left this very file. */
async function reviewBehind({ arquivo, sha256 }: RecordedFile): Promise<Pick<OriginStep, 'review'>> {
  const review = await reviewOf(arquivo)
  return review && (!sha256 || review.record.hashRevisada === sha256) ? { review: review.path } : {}
}

function startOf({ inputFiles, startedAt }: JobRecord) {
  return { files: inputFiles, atMs: Date.parse(startedAt) }
}

/** Without a digest what changed under the run, or couldn't be read. */
export function filesOf({ arquivos, ausentes, alterados }: InputsRecord): RecordedFile[] {
  return [...arquivos, ...[...ausentes, ...alterados].map(unknown)]
}

const unknown = (arquivo: string): RecordedFile => ({ arquivo, sha256: '', bytes: 0, marca: '' })

/** What files held at a time, as far as they have lain still since. */
async function filesAt({ files, atMs }: { files: string[]; atMs: number }): Promise<RecordedFile[]> {
  const found: RecordedFile[] = []
  for (const arquivo of files) {
    const now = await stat(arquivo).catch(() => null)
    const isSame = now?.isFile() && Math.max(now.mtimeMs, now.ctimeMs) <= atMs
    const digest = isSame && (await currentDigest(arquivo, 'conteudo').catch(() => null))
    found.push(digest ? { arquivo, ...digest } : unknown(arquivo))
  }
  return found
}
