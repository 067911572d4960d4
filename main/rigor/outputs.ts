import { readdir } from 'node:fs/promises'
import { join, normalize } from 'node:path'
import type { JobRecord } from '../../shared/jobs'
import { JOB_OUT_DIR } from '../jobs'

const PROFUNDIDADE_SAIDA = 8

export interface OutputFile {
  /** From the folder of the outputs, with "/" between the names. */
  relativo: string
  caminho: string
  /** Whether it is among the run's results; others lie beside them, or came later. */
  isListed: boolean
}

/** The files in a run's folder of outputs: its results first, the others by name. Links are passed over. */
export async function varrerSaida({ jobDir, artifacts }: JobRecord): Promise<OutputFile[]> {
  const results = new Map(artifacts.map(({ path }, i) => [path && normalize(path), i]))
  const found: (OutputFile & { rank: number })[] = []
  const walk = async (relativo: string, depth: number) => {
    const folder = join(jobDir, JOB_OUT_DIR, relativo)
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      const inner = relativo ? `${relativo}/${entry.name}` : entry.name
      const caminho = join(folder, entry.name)
      const rank = results.get(caminho) ?? artifacts.length
      if (entry.isFile()) found.push({ relativo: inner, caminho, isListed: results.has(caminho), rank })
      else if (entry.isDirectory() && depth < PROFUNDIDADE_SAIDA) await walk(inner, depth + 1)
    }
  }
  await walk('', 0)
  return found.sort((a, b) => a.rank - b.rank || (a.relativo < b.relativo ? -1 : 1))
}
