import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { madeUpBytes, type StandIn } from '.'

const REPOSITORY = 'made-up/weights'
const FOLDER = `https://huggingface.co/${REPOSITORY}/resolve/main`

/** Small files in the place of real models' weights, which nobody could run. */
const WEIGHTS: Record<string, Record<string, number>> = {
  synthstroke: { 'model.safetensors': 40_000_000 },
  'sleepfm-stager': { 'model.safetensors': 50_000_000 }, // with terms of its own
  'brainiac-mci': { 'backbone.safetensors': 60_000_000, 'mci.safetensors': 30_000_000 },
}

/** Plays the models' hub. Answers what LUMACREST_MODELS_DATA has to hold, so that the application knows these files. */
export function publishWeights(standIn: StandIn): unknown {
  const models = Object.entries(WEIGHTS).map(([id, files]) => {
    const arquivos = Object.entries(files).map(([name, bytes]) => {
      const path = `${id}/${name}`
      standIn.answer(`${FOLDER}/${path}`, {
        content: bytes,
        headers: { 'X-Repo-Commit': '0123456789abcdef' },
      })
      return { path, bytes, sha256: createHash('sha256').update(madeUpBytes(bytes)).digest('hex') }
    })
    return [id, { repo: REPOSITORY, arquivos }]
  })
  return Object.fromEntries(models)
}

/** Publishes files as a model's weights. Answers its entry in what LUMACREST_MODELS_DATA has to hold. */
export function publishFiles(standIn: StandIn, id: string, paths: string[]) {
  const arquivos = paths.map((path) => {
    const content = readFileSync(path)
    const name = `${id}/${basename(path)}`
    standIn.answer(`${FOLDER}/${name}`, { content })
    return { path: name, bytes: content.length, sha256: createHash('sha256').update(content).digest('hex') }
  })
  return { [id]: { repo: REPOSITORY, arquivos } }
}
