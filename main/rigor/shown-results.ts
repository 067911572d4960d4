import { isDeepStrictEqual } from 'node:util'
import type { Artifact, JobRecord } from '../../shared/jobs'
import type { readJobResults } from '../jobs'

type ResultsFile = Awaited<ReturnType<typeof readJobResults>>

/**
 * The measures, texts and tables that a run shows, in the form of the file that cards write at their end. null when that
 * file tells them all: a person's own script may write none, or show more than it writes.
 */
export function shownBeyond(written: ResultsFile, job: JobRecord, rVersion?: string) {
  const told = [
    ...(written?.artifacts ?? []),
    ...[...(written?.metrics ?? [])].map(([title, value]): Artifact => ({ type: 'metric', title, value })),
  ]
  if (written && job.artifacts.every((shown) => isInFile(shown) || told.some((one) => tells(one, shown))))
    return null
  const measures = job.artifacts.flatMap(({ title, value }) => (value === undefined ? [] : [[title, value]]))
  return {
    status: job.state,
    job_id: job.id,
    script_id: job.scriptId,
    ...(job.durationMs !== undefined && { duration_sec: job.durationMs / 1000 }),
    ...(rVersion && { r_version: rVersion }),
    ...(job.error && { error: job.error }),
    metrics: Object.fromEntries(measures),
    artifacts: job.artifacts,
  }
}

/** Such as a drawing, which is in the package itself. */
function isInFile({ path, value, content, table }: Artifact): boolean {
  return path !== undefined && value === undefined && content === undefined && table === undefined
}

/** The history may know the first rows of a table only. */
function tells(written: Artifact, shown: Artifact): boolean {
  const about = ({ type, title, value, content }: Artifact) => [type, title, value, content]
  const rows = written.table?.rows.slice(0, shown.table?.rows.length)
  return isDeepStrictEqual([about(written), rows], [about(shown), shown.table?.rows])
}
