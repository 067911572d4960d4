import { relative, sep } from 'node:path'
import { paths } from '../app'
import { getJob } from '../jobs'

/** Where the data in these files come from: what a run has made comes from where that run's inputs do. */
export function origensDe(files: string[]): string[] {
  const origins = new Set<string>()
  const seen = new Set<string>()
  const open = [...files]
  for (let path = open.pop(); path !== undefined; path = open.pop()) {
    if (seen.has(path)) continue
    seen.add(path)
    const [id = ''] = relative(paths.jobsDir(), path).split(sep)
    const job = getJob(id)
    if (job) open.push(...job.inputFiles)
    else origins.add(path)
  }
  return [...origins]
}
