import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { JobRecord } from '../../shared/jobs'
import { isRecord, lista, textoDe } from '../../shared/values'
import { currentDigest, fileMark, readJson } from '../app'
import { getJob } from '../jobs'
import { definicao, nomeDoArquivo } from '../models'
import { gravarJsonAtomico } from './content'
import { pastaDoModelo } from './frozen'
import { ARQUIVO_FICHA, montarFicha } from './model-card'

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
  const digests = new Map<string, string>()
  for (const [path, marca] of marcas) {
    const found = await currentDigest(path, 'bytes').catch(() => null)
    if (found && found.marca === marca) digests.set(path, found.sha256)
  }
  for (const [i, id] of modelIds.filter(definicao).entries()) {
    const ficha = await montarFicha(id, digests)
    const name = i === 0 ? ARQUIVO_FICHA : ARQUIVO_FICHA.replace('.json', `-${id}.json`)
    if (getJob(jobId)) gravarJsonAtomico(join(jobDir, name), ficha, { flush: false })
  }
  return [...marcas].filter(([path, marca]) => marca && !digests.has(path)).map(([path]) => path)
}

/** The names of a run's cards in its folder. */
export async function listModelCards(jobDir: string): Promise<string[]> {
  const names = await readdir(jobDir).catch(() => [])
  return names.filter((name) => /^ficha-modelo(-.+)?\.json$/.test(name)).sort()
}

export interface RecordedWeight {
  modelId: string
  path: string
  sha256: string
}

/** The weights with which a run worked, as far as it left a record of them. */
export async function readRunWeights(jobDir: string): Promise<RecordedWeight[]> {
  const weights: RecordedWeight[] = []
  for (const name of await listModelCards(jobDir)) {
    const ficha = await readJson(join(jobDir, name)).catch(() => null)
    if (!isRecord(ficha)) continue
    const modelId = textoDe(ficha.modelId)
    for (const { arquivo, sha256Local } of lista(ficha.pesos).filter(isRecord)) {
      const sha256 = textoDe(sha256Local)
      if (sha256) weights.push({ modelId, path: join(pastaDoModelo(modelId), textoDe(arquivo)), sha256 })
    }
  }
  return weights
}
