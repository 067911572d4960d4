import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { JobRecord } from '../../shared/jobs'
import { MODEL_CARD_FILE } from '../../shared/rigor'
import { isRecord, lista, textoDe } from '../../shared/values'
import { currentDigest, fileMark, readJson } from '../app'
import { getJob } from '../jobs'
import { definicao, nomeDoArquivo } from '../models'
import { gravarJsonAtomico } from './content'
import { pastaDoModelo } from './frozen'
import { montarFicha } from './model-card'

/** The models that a run used, one card for each in the run's folder. */

/** The state of each weight file. */
export async function weightMarks(modelIds: string[]): Promise<Map<string, string>> {
  const files = modelIds.flatMap((id) =>
    (definicao(id)?.arquivos ?? []).map((file) => join(pastaDoModelo(id), nomeDoArquivo(file))),
  )
  return new Map(await Promise.all(files.map(async (path) => [path, await fileMark(path)] as const)))
}

/** Answers the weight files that changed while the run lasted: their cards have no digest of them. */
export async function recordModelCards(
  { id: jobId, jobDir }: JobRecord,
  modelIds: string[],
  marcas: ReadonlyMap<string, string>,
): Promise<string[]> {
  const digests = await weightDigests(marcas)
  for (const [i, id] of modelIds.filter(definicao).entries()) {
    const ficha = await montarFicha(id, digests)
    const name = i === 0 ? MODEL_CARD_FILE : MODEL_CARD_FILE.replace('.json', `-${id}.json`)
    if (getJob(jobId)) gravarJsonAtomico(join(jobDir, name), ficha, { flush: false })
  }
  return [...marcas].filter(([path, marca]) => marca && !digests.has(path)).map(([path]) => path)
}

/** Of the weight files that are still in the states that are given. */
export async function weightDigests(marcas: ReadonlyMap<string, string>): Promise<Map<string, string>> {
  const digests = new Map<string, string>()
  for (const [path, marca] of marcas) {
    const found = await currentDigest(path, 'bytes').catch(() => null)
    if (found && found.marca === marca) digests.set(path, found.sha256)
  }
  return digests
}

export interface RecordedModel {
  /** Of the card in the run's folder. */
  name: string
  modelId: string
  pesos: RecordedWeight[]
}

export interface RecordedWeight {
  modelId: string
  path: string
  sha256: string
}

/** The models that a run used, as far as it left a record of them. */
export async function readModelCards(jobDir: string): Promise<RecordedModel[]> {
  const cards: RecordedModel[] = []
  const names = await readdir(jobDir).catch(() => [])
  for (const name of names.filter((each) => /^ficha-modelo(-.+)?\.json$/.test(each)).sort()) {
    const ficha = await readJson(join(jobDir, name)).catch(() => null)
    const { modelId: id, pesos } = isRecord(ficha) ? ficha : {}
    const modelId = textoDe(id)
    const weights = lista(pesos)
      .filter(isRecord)
      .map(({ arquivo, sha256Local }) => ({
        modelId,
        path: join(pastaDoModelo(modelId), textoDe(arquivo)),
        sha256: textoDe(sha256Local),
      }))
    cards.push({ name, modelId, pesos: weights.filter(({ sha256 }) => sha256) })
  }
  return cards
}

export function weightsOf(cards: RecordedModel[]): RecordedWeight[] {
  return cards.flatMap(({ pesos }) => pesos)
}
