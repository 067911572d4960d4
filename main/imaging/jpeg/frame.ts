import { t } from '../../app'
import { type Codec, readUint16, type Segment } from './segments'

/** What a picture's header says, and its samples as far as they are decoded. */
export interface Frame {
  precision: number
  width: number
  height: number
  components: Component[]
  /** Those of a pixel beside each other. */
  samples?: Samples
  /** The places of the components that scans have brought. */
  decoded: Set<number>
}

export interface DecodedFrame extends Frame {
  samples: Samples
}

export interface Component {
  id: number
  /** Sampling factors: how many samples it has where others have more or fewer. */
  h: number
  v: number
  /** Which quantisation or mapping table it uses. */
  table: number
}

export type Samples = Uint8Array | Uint16Array

const MAX_PIXELS = 64_000_000

export function parseFrame(
  data: Buffer,
  { start, end }: Segment,
  codec: Codec,
  acceptsPrecision: (bits: number) => boolean,
): Frame {
  if (end > data.length || end < start + 6) throw new Error(t(`erro.${codec}.segmento_truncado`))
  const precision = data[start]!
  const height = readUint16(data, start + 1)
  const width = readUint16(data, start + 3)
  if (width === 0 || height === 0 || width * height > MAX_PIXELS) {
    throw new Error(t(`erro.${codec}.dimensoes_invalidas`))
  }
  const count = data[start + 5]!
  if (count < 1 || count > 4) {
    throw new Error(t(`erro.${codec}.componentes_nao_suportados`, { componentes: count }))
  }
  if (!acceptsPrecision(precision)) {
    throw new Error(t(`erro.${codec}.precisao_nao_suportada`, { bits: precision }))
  }
  if (end < start + 6 + 3 * count) throw new Error(t(`erro.${codec}.segmento_truncado`))
  const components = Array.from({ length: count }, (_, i) => {
    const [id, sampling, table] = data.subarray(start + 6 + 3 * i)
    return { id: id!, h: sampling! >> 4, v: sampling! & 15, table: table! }
  })
  if (components.some(({ h, v }) => h < 1 || h > 4 || v < 1 || v > 4)) {
    throw new Error(t(`erro.${codec}.amostragem_nao_suportada`))
  }
  return { precision, width, height, components, decoded: new Set() }
}

/** Makes room for the samples when the first scan comes, so that a damaged header takes no memory. */
export function samplesOf(frame: Frame): Samples {
  const Type = frame.precision > 8 ? Uint16Array : Uint8Array
  frame.samples ??= new Type(frame.width * frame.height * frame.components.length)
  return frame.samples
}

/** The frame with all its samples, once the picture's bytes are read. */
export function finishFrame(frame: Frame | null, codec: Codec): DecodedFrame {
  if (!frame) throw new Error(t(`erro.${codec}.sem_quadro`))
  const { samples, components, decoded } = frame
  if (!samples || decoded.size < components.length) throw new Error(t(`erro.${codec}.sem_varredura`))
  return { ...frame, samples }
}
