import type { JobRecord } from '../../shared/jobs'
import type { InputsRecord } from '../../shared/rigor'
import { currentDigest, dataOf, t } from '../app'
import { digestOfResult, type LeftFile } from '../jobs'
import { conferirEntradas, describeDifference, shortDigest } from './inputs'
import type { RecordedWeight } from './run-models'

/** What a package can't vouch for, in sentences: inputs that changed, or that nobody recorded in time. */
export async function inputCaveats(
  { id, inputFiles }: JobRecord,
  { arquivos, ausentes, alterados, gravadoEm, tardio }: InputsRecord,
): Promise<string[]> {
  if (!gravadoEm) return inputFiles.length > 0 ? [t('rigor.entradas.sem_registro')] : []
  return [
    ...(tardio && arquivos.length > 0 ? [t('rigor.entradas.tardio')] : []),
    ...alterados.map((arquivo) => t('rigor.entradas.mudou_durante', { arquivo })),
    ...ausentes.map((arquivo) => t('rigor.entradas.sem_resumo', { arquivo })),
    ...dataOf(await conferirEntradas(id)).frases,
  ]
}

/** The same for weights that are no longer what was recorded of them. */
export async function weightCaveats(weights: RecordedWeight[]): Promise<string[]> {
  const sentences: string[] = []
  for (const { path, sha256 } of weights) {
    const now = (await currentDigest(path, 'bytes').catch(() => null))?.sha256 ?? ''
    if (now !== sha256) sentences.push(describeDifference(path, sha256, now))
  }
  return sentences
}

/** What became of a run's results since it ended. */
export async function outputCaveats(files: LeftFile[]): Promise<string[]> {
  const sentences: string[] = []
  for (const { relativo: arquivo, caminho, state, sha256 } of files) {
    if (state === 'missing') sentences.push(t('rigor.outputs.missing', { arquivo }))
    if (state === 'later') sentences.push(t('rigor.outputs.later', { arquivo }))
    if (state !== 'changed') continue
    const now = await digestOfResult(caminho).catch(() => null)
    const digests = { antes: shortDigest(sha256), depois: shortDigest(now?.sha256 ?? '') }
    sentences.push(t('rigor.outputs.changed', { arquivo, ...digests }))
  }
  return sentences
}
