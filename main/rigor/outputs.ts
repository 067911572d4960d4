import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { JOB_OUT_DIR } from '../jobs'

const LIMITE_ARQUIVOS_SAIDA = 2000
const PROFUNDIDADE_SAIDA = 8

export interface OutputFile {
  /** From the folder of the outputs, with "/" between the names. */
  relativo: string
  caminho: string
}

/** The files that a run left, as far as anybody could look through them. Links are passed over. */
export async function varrerSaida(jobDir: string): Promise<OutputFile[]> {
  const found: OutputFile[] = []
  const walk = async (relativo: string, depth: number) => {
    const folder = join(jobDir, JOB_OUT_DIR, relativo)
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (found.length === LIMITE_ARQUIVOS_SAIDA) return
      const inner = relativo ? `${relativo}/${entry.name}` : entry.name
      if (entry.isFile()) found.push({ relativo: inner, caminho: join(folder, entry.name) })
      else if (entry.isDirectory() && depth < PROFUNDIDADE_SAIDA) await walk(inner, depth + 1)
    }
  }
  await walk('', 0)
  return found
}
