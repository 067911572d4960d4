import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

/** What R and Python tell of themselves while they run, in the job's folder; r-library/lib/run/opened.R writes it. */
export const JOB_LOG_FILE = 'opened.log'

export interface RunLog {
  /** When each file was first opened for reading, in milliseconds since 1970. */
  opened: Map<string, number>
  /** What R had loaded when it ended, with versions. Empty when it was killed. */
  packages: Record<string, string>
}

/** null for a run whose script doesn't use the support library. */
export async function readRunLog(jobDir: string): Promise<RunLog | null> {
  const text = await readFile(join(jobDir, JOB_LOG_FILE), 'utf8').catch(() => null)
  if (text === null) return null
  const opened = new Map<string, number>()
  const packages: Record<string, string> = {}
  // Whatever was killed may have left half a line, which has no end.
  for (const line of text.split('\0').slice(0, -1)) {
    const [kind, first = '', ...rest] = line.split('\t')
    const second = rest.join('\t')
    if (kind === 'package') packages[first] = second
    // Several processes write here.
    else if (kind === 'opened') opened.set(second, Math.min(Number(first), opened.get(second) ?? Infinity))
  }
  return { opened, packages }
}
