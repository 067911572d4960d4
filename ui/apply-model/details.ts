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

/** Of so many files at most: a whole volume comes here each time. */
const MAX_LEITURAS = 8
/** More than this share of the outermost voxels isn't zero: there is noise around the head. */
const FRACAO_CASCA_RUIDOSA = 0.02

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
async function readDetails(entradas: ModelCompatibilityInput[], isWanted: () => boolean): Promise<Details> {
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
  const answer = await api.img.nifti(path)
  if (!answer.ok) return null
  const { dims, header, data } = answer.data
  return {
    dims,
    pixdim: header.pixDims.slice(0, 3),
    ...(header.affine.flat().every(Number.isFinite) && { affine: header.affine.flat() }),
    heuristica: medirFundo(data, dims),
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

/** How much of a volume isn't zero, and whether that holds for its outermost voxels too. */
export function medirFundo(data: Float32Array, dims: readonly [number, number, number]) {
  const [nx, ny, nz] = dims
  const slice = nx * ny
  const faces = [
    // An edge belongs to two faces, and an axis of one voxel has both faces in one.
    countFace(data, 0, [ny, nx], [nx, 1]),
    countFace(data, (nz - 1) * slice, [ny, nx], [nx, 1]),
    countFace(data, 0, [nz, nx], [slice, 1]),
    countFace(data, (ny - 1) * nx, [nz, nx], [slice, 1]),
    countFace(data, 0, [nz, ny], [slice, nx]),
    countFace(data, nx - 1, [nz, ny], [slice, nx]),
  ]
  const visits = 2 * (nx * ny + nx * nz + ny * nz)
  const filled = faces.reduce((sum, count) => sum + count, 0)
  return {
    fracaoNaoNula: data.length > 0 ? countFilled(data) / data.length : 0,
    fundoRuidoso: visits > 0 && filled / visits > FRACAO_CASCA_RUIDOSA,
  }
}

function countFilled(data: Float32Array): number {
  let count = 0
  for (let i = 0; i < data.length; i++) if (data[i] !== 0) count++
  return count
}

function countFace(
  data: Float32Array,
  start: number,
  [rows, columns]: [number, number],
  [rowStep, columnStep]: [number, number],
): number {
  let count = 0
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++)
      if (data[start + row * rowStep + column * columnStep] !== 0) count++
  return count
}
