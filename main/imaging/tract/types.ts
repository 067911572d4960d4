import type { TractInfo, Tractogram, Triple } from '../../../shared/imaging'
import type { TrkTransform } from './trk-transform'

export interface TrkHeader {
  little: boolean
  /** Where the streamlines begin. */
  inicio: number
  dims: Triple
  scalarCount: number
  propertyCount: number
  escalares: string[]
  /** 0 or less when the file doesn't say. */
  declaradas: number
  /** None when the header's matrix is unusable: then points stay as they are stored. */
  transformacao: TrkTransform | null
  avisos: string[]
}

export interface TckHeader {
  little: boolean
  /** Where the points begin. */
  inicio: number
  /** Null when the file doesn't say. */
  declaradas: number | null
}

interface SourceFile {
  caminho: string
  tamanho: number
}

/** An opened tractogram: its format is known and its header read. */
export type TrkSource = SourceFile & { formato: 'trk'; cabecalho: TrkHeader }
export type TckSource = SourceFile & { formato: 'tck'; cabecalho: TckHeader }
export type TractSource = TrkSource | TckSource

/** The arrays are good only while the consumer runs. */
export interface WalkStreamline {
  /** x, y, z of each point. */
  pontos: Float32Array
  /** One value a point for each scalar of the file. */
  escalares: Float32Array[]
}

/** Answers whether to go on. */
export type Consumer = (streamline: WalkStreamline) => boolean

export type Walk = Pick<TractInfo, 'formato' | 'dims' | 'escalares' | 'avisos' | 'incompleto'> &
  Pick<Tractogram, 'afim'>
