import type { TractInfo, Tractogram } from '../../../shared/imaging'
import { api, number, t, unwrap } from '../../shell'

/** Points that are drawn unless the person wants others. */
export const TETO_PONTOS_PADRAO = 1_500_000
/** Thinning out for a few points more isn't worth it. */
const TOLERANCE = 1.05

/** A tractogram, or an even sample of one that has more points than were wanted. */
export interface LoadedTract {
  /** Of the whole file. */
  info: TractInfo
  tracto: Tractogram
}

/** `onInfo` is told as soon as the file's size is known. Throws what the reader says. */
export async function loadTract(
  path: string,
  tetoPontos = TETO_PONTOS_PADRAO,
  onInfo?: (info: TractInfo) => void,
): Promise<LoadedTract> {
  const info = unwrap(await api.tract.info(path))
  onInfo?.(info)
  const step = planejarAmostragem(info.n, info.totalPontos, tetoPontos)
  return { info, tracto: unwrap(await api.tract.load(path, step > 1 ? step : undefined)) }
}

/** What to say of a file that ends too early; null for a whole one. */
export function missingText({ n, incompleto }: TractInfo): string | null {
  if (!incompleto) return null
  const lidos = number(n)
  const { declaradas } = incompleto
  return declaradas === null
    ? t('tratos.incompleto.sem_fim', { lidos })
    : t('tratos.incompleto.contagem', { lidos, declarados: number(declaradas) })
}

/** Every how many streamlines one is taken, so that about as many points remain as are wanted. */
export function planejarAmostragem(
  totalFeixes: number,
  totalPontos: number,
  tetoPontos = TETO_PONTOS_PADRAO,
): number {
  if (!(totalFeixes > 0 && totalPontos > 0 && tetoPontos > 0)) return 1
  if (totalPontos <= TOLERANCE * tetoPontos) return 1
  const wanted = Math.max(1, Math.floor((tetoPontos * totalFeixes) / totalPontos))
  return Math.ceil(totalFeixes / wanted)
}
