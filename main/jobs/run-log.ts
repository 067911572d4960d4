import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

/** What R and Python tell of themselves while they run, in the job's folder; r-library/lib/run/opened.R writes it. */
export const JOB_LOG_FILE = 'opened.log'

export interface RunLog {
  /** When each file was first opened for reading, in milliseconds since 1970. */
  opened: Map<string, number>
  /** When each AI model was first asked for, by its id. */
  models: Map<string, number>
  /** When its workers first had each R package, by name and version with a tab between. */
  packages: Map<string, number>
}

/** null for a run whose script doesn't use the support library. */
export async function readRunLog(jobDir: string): Promise<RunLog | null> {
  const text = await readFile(join(jobDir, JOB_LOG_FILE), 'utf8').catch(() => null)
  if (text === null) return null
  const log: RunLog = { opened: new Map(), models: new Map(), packages: new Map() }
  // Whatever was killed may have left half a line, which has no end.
  for (const line of text.split('\0').slice(0, -1)) {
    const [kind, atMs, ...rest] = line.split('\t')
    const what = rest.join('\t')
    const told = kind === 'model' ? log.models : kind === 'package' ? log.packages : log.opened
    // Several processes write here.
    told.set(what, Math.min(Number(atMs), told.get(what) ?? Infinity))
  }
  return log
}
