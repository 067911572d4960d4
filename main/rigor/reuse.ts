import { currentDigest, dataOf } from '../app'
import { getJob, type VersionOf, wouldLoadTheSame } from '../jobs'
import { checkAnalysisWeights } from './frozen'
import { conferirEntradas, lerEntradas } from './inputs'
import { readModelCards } from './run-models'
import { recordWritten } from './run-record'

/**
 * Whether a run would read today what it read then: the same files and packages, and the same weights, which are those that
 * the projects of `inputFiles` froze. False where nobody can tell.
 */
export async function wouldReadTheSame(
  jobId: string,
  inputFiles: string[],
  versionOf: VersionOf,
): Promise<boolean> {
  await recordWritten(jobId)
  const job = getJob(jobId)
  const read = await lerEntradas(jobId)
  if (!job || !read || read.alterados.length > 0 || read.ausentes.length > 0) return false
  if (!dataOf(await conferirEntradas(jobId)).confere) return false
  if (!(await wouldLoadTheSame(job.jobDir, versionOf))) return false
  for (const { modelId, pesos } of await readModelCards(job.jobDir)) {
    if (pesos.length === 0) return false
    for (const { path, sha256 } of pesos) {
      const now = await currentDigest(path, 'bytes').catch(() => null)
      if (now?.sha256 !== sha256) return false
    }
    const frozen = await checkAnalysisWeights(modelId, inputFiles)
    if (!frozen.ok || !frozen.data.ok) return false
  }
  return true
}
