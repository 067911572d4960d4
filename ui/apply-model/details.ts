import { useEffect, useState } from 'react'
import { TIPOS_DE_SINAL } from '../../shared/files'
import type { ModelCompatibilityInput } from '../../shared/models'
import type { FileEntry } from '../../shared/workspace'
import { api } from '../shell'

/** What a file itself tells of the demands on it. */
export type InputDetail = Pick<
  ModelCompatibilityInput,
  'dims' | 'pixdim' | 'affine' | 'heuristica' | 'canais' | 'taxaHz' | 'duracaoS'
>
export type Details = ReadonlyMap<string, InputDetail>

/** Of so many files at most: each is read to its end. */
const MAX_LEITURAS = 8

/** By path, for as long as the page lives. A file that has changed since is read again. */
const cache = new Map<string, { file: FileEntry; detail: InputDetail }>()

/** What is known of these files; while others are being read, what was known before. */
export function useDetails(entradas: ModelCompatibilityInput[]): { details: Details; reading: boolean } {
  const [known, setKnown] = useState<{ paths?: string; details: Details }>({ details: new Map() })
  const paths = entradas.map(({ path }) => path).join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same files under other names need no reading
  useEffect(() => {
    let wanted = true
    readDetails(entradas, () => wanted).then((details) => wanted && setKnown({ paths, details }))
    return () => {
      wanted = false
    }
  }, [paths])
  return { details: known.details, reading: known.paths !== paths }
}

/** One after the other, as long as somebody waits for them. A file that can't be read is left out. */
export async function readDetails(
  entradas: ModelCompatibilityInput[],
  isWanted: () => boolean = () => true,
): Promise<Details> {
  const details = new Map<string, InputDetail>()
  let readings = 0
  for (const { path, kind } of entradas) {
    if (!isWanted()) break
    if (kind !== 'nifti' && !TIPOS_DE_SINAL.has(kind)) continue
    const file = await api.fs.stat(path).catch(() => null)
    if (!file?.ok) continue
    const before = cache.get(path)
    const isSame = before?.file.size === file.data.size && before.file.modifiedAt === file.data.modifiedAt
    if (!isSame && ++readings > MAX_LEITURAS) continue
    const read = kind === 'nifti' ? readVolume : readRecording
    const detail = isSame ? before.detail : await read(path).catch(() => null)
    if (!detail) continue
    cache.set(path, { file: file.data, detail })
    details.set(path, detail)
  }
  return details
}

async function readVolume(path: string): Promise<InputDetail | null> {
  const answer = await api.img.niftiOutline(path)
  if (!answer.ok) return null
  const { dims, pixDims, affine, ...heuristica } = answer.data
  return {
    dims,
    pixdim: pixDims,
    ...(affine.flat().every(Number.isFinite) && { affine: affine.flat() }),
    heuristica,
  }
}

async function readRecording(path: string): Promise<InputDetail | null> {
  const answer = await api.img.signalOpen(path)
  if (!answer.ok) return null
  const { channels, durationSeconds } = answer.data
  const rates = channels.map(({ samplingRate }) => samplingRate).filter(Number.isFinite)
  return {
    canais: channels.length,
    ...(rates.length > 0 && { taxaHz: Math.max(...rates) }),
    duracaoS: durationSeconds,
  }
}
