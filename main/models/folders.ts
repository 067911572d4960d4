import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isPathInside, log, modelsDir, Refusal, t } from '../app'

/** Where a model's weights lie under their local names. */
export function modelDir(id: string): string {
  return join(modelsDir(), id)
}

/** Beside it: what comes there takes the place of an installation only when all of it is good. */
export function besideDir(id: string): string {
  return join(modelsDir(), `.${id}.new`)
}

function formerDir(id: string): string {
  return join(modelsDir(), `.${id}.old`)
}

/** The path itself; a link may have led it out of the models folder, where we write and delete nothing. */
export function insideModels(path: string): string {
  if (isPathInside(path, modelsDir())) return path
  throw new Refusal('destino-invalido', t('erro.modelos.destino_fora_da_pasta'))
}

/** Puts what has come beside the model's folder in its place. */
export async function swapIn(id: string): Promise<void> {
  const folder = modelDir(id)
  const former = formerDir(id)
  await removeFolder(former)
  if (existsSync(folder)) renameSync(folder, former)
  try {
    renameSync(besideDir(id), folder)
  } catch (error) {
    if (existsSync(former)) renameSync(former, folder)
    throw error
  }
  await removeFolder(former).catch((error) => log.warn(`[modelos] restou material de ${id}:`, error))
}

/** Called at start-up: brings back models whose swap the end of the process has cut in two. */
export function finishSwaps(): void {
  try {
    for (const name of existsSync(modelsDir()) ? readdirSync(modelsDir()) : []) {
      const id = /^\.(.+)\.old$/.exec(name)?.[1]
      if (!id) continue
      if (existsSync(modelDir(id))) rmSync(formerDir(id), { recursive: true })
      else renameSync(formerDir(id), modelDir(id))
    }
  } catch (error) {
    log.error('[modelos] uma troca de pesos interrompida não pôde ser desfeita:', error)
  }
}

/** A virus scanner may hold a file for a moment. */
export function removeFolder(folder: string): Promise<void> {
  return rm(insideModels(folder), { recursive: true, force: true, maxRetries: 1, retryDelay: 250 })
}
