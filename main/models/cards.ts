/*
 * Finds which built-in cards use a model by reading the "models" line in the header of each
 * script. The scripts are gathered into one map from model id to card names, which
 * `cartoesDoModelo` looks up. A folder or file that cannot be read is logged and counts as empty.
 */
import { closeSync, openSync, readdirSync, readSync } from 'node:fs'
import { join } from 'node:path'
import { log, paths, perHost } from '../app'
import { MODEL_ID_RE } from '../scripts'

const HEADER_BYTES = 32 * 1024
/**
 * From "#' models: a, b" it captures "a, b". The gaps exclude newlines, so an empty declaration
 * cannot take in the next line.
 */
const MODELS_LINE = /^[^\S\n]*#'[^\S\n]*models[^\S\n]*:[^\S\n]*(\S.*)$/m

/** The ids of the built-in cards that declare a model. */
export function cartoesDoModelo(id: string): string[] {
  // A copy, so callers cannot change the shared set.
  return [...(cardsOfModels().get(id) ?? [])]
}

const cardsOfModels = perHost((): ReadonlyMap<string, ReadonlySet<string>> => {
  const folder = join(paths.rLibraryDir(), 'scripts')
  const cards = new Map<string, Set<string>>()
  for (const name of cardFiles(folder)) {
    for (const model of modelosDeclarados(join(folder, name))) {
      if (!cards.has(model)) cards.set(model, new Set())
      cards.get(model)!.add(name.slice(0, -'.R'.length))
    }
  }
  return cards
})

function cardFiles(folder: string): string[] {
  try {
    return readdirSync(folder)
      .filter((name) => name.endsWith('.R'))
      .sort()
  } catch (error) {
    log.warn('[modelos] não foi possível listar os cartões em', folder, error)
    return []
  }
}

function modelosDeclarados(path: string): string[] {
  try {
    const line = MODELS_LINE.exec(readBeginning(path))
    return (line?.[1] ?? '')
      .split(',')
      .map((id) => id.trim())
      .filter((id) => MODEL_ID_RE.test(id))
  } catch (error) {
    log.warn('[modelos] não foi possível ler o cabeçalho de', path, error)
    return []
  }
}

function readBeginning(path: string): string {
  const file = openSync(path, 'r')
  try {
    const bytes = Buffer.alloc(HEADER_BYTES)
    // Decodes only the bytes read, as a shorter file leaves zeros behind.
    return bytes.toString('utf8', 0, readSync(file, bytes))
  } finally {
    closeSync(file)
  }
}
