import type { NiftiVolume } from '../../../shared/imaging'
import { AXES, lengthScale, planesByName } from '../kit'
import type { IslandMode } from './algorithms/components'
import type { LogicOperation } from './algorithms/logic'
import type { PropagationOptions } from './algorithms/propagation'
import type { SmoothingMode } from './algorithms/smoothing'

/** What the tools' forms are set to. It lives as long as the viewer, whatever tool is chosen meanwhile. */
export interface ToolParameters {
  raioMm: number
  /** Else the brush paints only in the plane that is drawn on. */
  esfera3D: boolean

  raioClique: number
  toleranciaClique: number
  conectClique: Connectivity
  cliqueSoCorte: boolean

  raioTraco: number
  vizinhancaContorno: number
  toleranciaContorno: number
  suavizarContorno: number
  margemContorno: number

  /** Never above the other; either may lie outside the volume's range. */
  limInf: number
  limSup: number

  modoIlhas: IslandMode
  minVoxels: number
  conectividade: 6 | 26

  eixoFatias: Axis

  eixoPropagar: Axis
  /** Null: the slice that holds most of the segment. */
  fatiaPropagar: number | null
  sentidoPropagar: NonNullable<PropagationOptions['sentido']>
  variacaoPropagar: number
  toleranciaPropagar: number
  maxFatiasPropagar: number

  conectComponentes: Connectivity
  minVoxelsComponentes: number

  conectSementes: 6 | 26
  limitarContraste: boolean
  custoMaximo: number

  margemMm: number

  modoSuavizar: SmoothingMode
  raioSuavizar: number

  /** An id as it was chosen; see `otherSegment`. */
  outroSegmento: number | null
  opLogica: LogicOperation
}

export type Connectivity = 6 | 18 | 26
/** Of the voxels' order in the file: x, y or z. */
export type Axis = 0 | 1 | 2

export function initialParameters({ stats: { min, max }, header }: NiftiVolume): ToolParameters {
  // Across the slices that people call axial, however the file is stored.
  const axial = AXES[planesByName(header.orientation)[0]!].slice
  const scale = lengthScale(header.pixDims)
  return {
    raioMm: 3 * scale,
    esfera3D: false,
    raioClique: 8 * scale,
    toleranciaClique: 2.5,
    conectClique: 6,
    cliqueSoCorte: false,
    raioTraco: 2 * scale,
    vizinhancaContorno: 8 * scale,
    toleranciaContorno: 3,
    suavizarContorno: 1,
    margemContorno: 0,
    limInf: min,
    limSup: max,
    modoIlhas: 'remover_menores',
    minVoxels: 10,
    conectividade: 26,
    eixoFatias: axial,
    eixoPropagar: axial,
    fatiaPropagar: null,
    sentidoPropagar: 0,
    variacaoPropagar: 0.3,
    toleranciaPropagar: 2.5,
    maxFatiasPropagar: 60,
    conectComponentes: 26,
    minVoxelsComponentes: 0,
    conectSementes: 6,
    limitarContraste: false,
    custoMaximo: Math.max(1, 0.1 * (max - min)),
    margemMm: 2 * scale,
    modoSuavizar: 'mediana',
    raioSuavizar: 2,
    outroSegmento: null,
    opLogica: 'subtracao',
  }
}
