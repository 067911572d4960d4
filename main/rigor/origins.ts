import { relative, sep } from 'node:path'
import { paths } from '../app'
import { convertedFrom } from '../convert'
import { getJob } from '../jobs'

/** The files from which these were made, by runs and conversions; or these themselves. */
export async function originsOf(files: string[]): Promise<string[]> {
  const origins = new Set<string>()
  const seen = new Set<string>()
  const open = [...files]
  for (let path = open.pop(); path !== undefined; path = open.pop()) {
    if (seen.has(path)) continue
    seen.add(path)
    const [id = ''] = relative(paths.jobsDir(), path).split(sep)
    const job = getJob(id)
    const converted = await convertedFrom(path)
    if (job) open.push(...job.inputFiles)
    else if (converted) open.push(converted)
    else origins.add(path)
  }
  return [...origins]
}
