import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { paths } from '../app'

const VALIDADE_GRAFICOS_MS = 24 * 3_600_000

/** Each session draws into a folder of its own, which outlives it for a day. */
export function plotsFolder(sessionId: string): string {
  return join(allPlots(), sessionId)
}

export async function clearOldPlots(sessionInUse: string): Promise<void> {
  const oldest = Date.now() - VALIDADE_GRAFICOS_MS
  const names = await readdir(allPlots()).catch(() => [])
  for (const name of names) {
    if (name === sessionInUse) continue
    const folder = join(allPlots(), name)
    try {
      const found = await stat(folder)
      if (found.isDirectory() && found.mtimeMs <= oldest) await rm(folder, { recursive: true })
    } catch {
      // The next start tries again.
    }
  }
}

function allPlots(): string {
  return join(paths.cacheDir(), 'sessao-r')
}
