import type { Triple } from '../../../../shared/imaging'
import { aroundSegment, forEachRow } from './around'
import { FLOODED, flood, OPEN } from './flood'
import { totalVoxels } from './labels'
import { margem } from './margins'
import { montarVizinhanca } from './neighbours'
import { FAIXA_VAZIA, faixaRobusta, type RobustRange } from './range'
import { suavizar } from './smoothing'

export interface ContourOptions {
  /** How many times their spread the intensities may differ from those under the scribble. */
  tolerancia: number
  /** How far from the scribble the contour may reach, before the margin. */
  vizinhancaMm: number
  /** Widens the contour in the end, or narrows it. */
  margemMm: number
  /** The radius of the smoothing. */
  suavizarVoxels: number
  /** 6 or 26. */
  conectividade: number
  /** Takes the proposal, when it is as long as the grid. It must not be on display. */
  saida?: Uint8Array
}

export interface ContourProposal {
  /** 1 inside. */
  previa?: Uint8Array
  voxels: number
  faixa: RobustRange
}

/** Proposes the structure of which a scribble marks a part. The scribble is 0 where nothing was drawn. */
export function contornoSugerido(
  volume: Float32Array,
  dims: Triple,
  pixDims: Triple,
  tracoMascara: Uint8Array,
  opcoes: ContourOptions,
): ContourProposal {
  const { vizinhancaMm, margemMm, suavizarVoxels, saida } = opcoes
  const n = totalVoxels(dims)
  const nothing = { voxels: 0, faixa: { ...FAIXA_VAZIA } }
  if (volume.length < n || tracoMascara.length < n) return nothing
  const previa = saida?.length === n ? saida : new Uint8Array(n)
  for (let i = 0; i < n; i++) previa[i] = tracoMascara[i] ? 1 : 0

  const reachMm = Math.max(0, vizinhancaMm) + Math.max(0, margemMm)
  const radius = Math.max(0, Math.round(suavizarVoxels))
  // With some background on each side, nothing differs from the same on the whole grid.
  const around = pixDims.map((size) => Math.ceil(reachMm / size) + radius + 2) as Triple
  const found = aroundSegment(previa, dims, 1, undefined, around, (region, size, _, from) => {
    const intensities = new Float32Array(region.length)
    forEachRow(dims, from, size, (row, at) => intensities.set(volume.subarray(row, row + size[0]), at))
    const faixa = growAlike(region, intensities, size, pixDims, opcoes)
    if (!Number.isFinite(faixa.inf)) return { voxels: 0, faixa }
    suavizar(region, size, pixDims, 1, 'mediana', radius)
    margem(region, size, pixDims, 1, margemMm)
    return { previa, voxels: region.reduce((sum, inside) => sum + inside, 0), faixa }
  })
  return found ?? nothing
}

/** Adds to a scribble what is connected with it, near it and of its intensities. Answers their range. */
function growAlike(
  region: Uint8Array,
  intensities: Float32Array,
  size: Triple,
  pixDims: Triple,
  { tolerancia, vizinhancaMm, conectividade }: ContourOptions,
): RobustRange {
  const drawn = region.slice()
  const samples = intensities.filter((intensity, i) => drawn[i] && Number.isFinite(intensity))
  const faixa = faixaRobusta(samples, samples.length, tolerancia)
  if (vizinhancaMm > 0) margem(region, size, pixDims, 1, vizinhancaMm)
  const seeds: number[] = []
  for (let i = 0; i < region.length; i++) {
    const isAlike = intensities[i]! >= faixa.inf && intensities[i]! <= faixa.sup
    if (drawn[i]) seeds.push(i)
    else region[i] = region[i] && isAlike ? OPEN : 0
  }
  flood(region, size, montarVizinhanca(conectividade, size), seeds)
  for (let i = 0; i < region.length; i++) region[i] = region[i] === FLOODED ? 1 : 0
  return faixa
}
