import { readdir, stat } from 'node:fs/promises'
import { extname, join, normalize, relative } from 'node:path'
import type { Artifact, ArtifactType } from '../../shared/jobs'
import { isPathInside, paths, t } from '../app'
import type { ActiveJob } from './active-job'
import { announce } from './events'
import { JOB_OUT_DIR } from './folders'
import type { ResultsFile } from './results'
import { moveStrays } from './strays'

const MAX_SAIDAS_ADOTADAS = 100
const PLOTS = new Set(['.png', '.jpg', '.jpeg', '.gif', '.webp', '.bmp', '.svg'])
const MODELS = new Set(['.rds', '.rdata'])

/**
 * One list of what a job gave: announced while it ran, written in its results, and left in its output
 * folder without a word. What the interface hasn't heard of yet is announced now.
 */
export async function gatherArtifacts(job: ActiveJob, results: ResultsFile | null): Promise<Artifact[]> {
  const { placeOf, folders } = await moveStrays(job.task.diretorio)
  const artifacts = consolidarArtefatos(job, results, placeOf)
  const adopted = await unrecordedOutputs(job.task.diretorio, artifacts, folders)
  for (const artifact of adopted) announce(job.registro, artifact)
  return [...artifacts, ...adopted]
}

function consolidarArtefatos(
  job: ActiveJob,
  results: ResultsFile | null,
  placeOf: (path: string) => string,
): Artifact[] {
  const merged = new Map<string, Artifact>()
  const keyOf = ({ type, title, path = '' }: Artifact) => `${type}|${title}|${path}`
  const placed = (artifact: Artifact) =>
    artifact.path ? { ...artifact, path: placeOf(artifact.path) } : artifact
  for (const artifact of job.artefatos.map(placed)) merged.set(keyOf(artifact), artifact)
  // The file's version is the complete one.
  for (const artifact of results?.artifacts.map(placed) ?? []) {
    if (!merged.has(keyOf(artifact))) announce(job.registro, artifact)
    merged.set(keyOf(artifact), artifact)
  }
  for (const [title, value] of results?.metrics ?? []) {
    const metric: Artifact = { type: 'metric', title, value }
    if (merged.has(keyOf(metric))) continue
    announce(job.registro, metric)
    merged.set(keyOf(metric), metric)
  }
  return [...merged.values()]
}

/** `folders` are those that a script wrote as its own. What a card keeps in folders of `out` it announces itself. */
async function unrecordedOutputs(jobDir: string, known: Artifact[], folders: string[]): Promise<Artifact[]> {
  const folder = join(jobDir, JOB_OUT_DIR)
  if (!isPathInside(folder, paths.jobsDir())) return []
  const registered = new Set(known.flatMap(({ path }) => (path ? normalize(path) : [])))
  const names = (await readdir(folder).catch(() => [])).sort()
  for (const inner of folders) {
    const below = await readdir(inner, { recursive: true }).catch(() => [])
    names.push(...below.sort().map((name) => relative(folder, join(inner, name))))
  }
  const adopted: Artifact[] = []
  for (const title of names) {
    if (adopted.length === MAX_SAIDAS_ADOTADAS) break
    const path = join(folder, title)
    if (registered.has(path)) continue
    const file = await stat(path).catch(() => null)
    if (!file?.isFile() || file.size === 0) continue
    const extension = extname(title).toLowerCase()
    const description = t('execucao_r.artefato.descricao')
    adopted.push({ type: typeByExtension(extension), title, path, format: extension.slice(1), description })
  }
  return adopted
}

function typeByExtension(extension: string): ArtifactType {
  if (PLOTS.has(extension)) return 'plot'
  return MODELS.has(extension) ? 'model' : 'file'
}
