import type { JobRecord } from '../../shared/jobs'
import type { InputsRecord } from '../../shared/rigor'
import { currentDigest, dataOf, t } from '../app'
import { conferirEntradas, describeDifference } from './inputs'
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
