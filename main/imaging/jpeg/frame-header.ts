/*
 * Reads a frame header into precision, size and components, and throws a translated error, chosen
 * by codec, for what lies outside the limits. Lengths are checked in two steps, first for the six
 * fixed bytes and then for three bytes per component, so that nothing is read past the segment.
 */
import { t } from '../../app'
import { type Codec, readUint16, type Segment } from './segments'

export interface FrameHeader {
  precision: number
  width: number
  height: number
  components: ComponentHeader[]
}

export interface ComponentHeader {
  id: number
  /** Sampling factors. */
  h: number
  v: number
  /** Which quantisation or mapping table it uses. */
  table: number
}

/**
 * Inclusive: 8000 × 8000 passes and 8000 × 8001 is refused.
 */
const MAX_PIXELS = 64_000_000

export function parseFrameHeader(
  data: Uint8Array,
  { start, end }: Segment,
  codec: Codec,
  acceptsPrecision: (bits: number) => boolean,
): FrameHeader {
  const fail = (what: 'segmento_truncado' | 'dimensoes_invalidas' | 'amostragem_nao_suportada'): Error =>
    new Error(t(`erro.${codec}.${what}`))
  if (end > data.length || end < start + 6) throw fail('segmento_truncado')
  const precision = data[start]!
  const height = readUint16(data, start + 1)
  const width = readUint16(data, start + 3)
  if (width === 0 || height === 0 || width * height > MAX_PIXELS) throw fail('dimensoes_invalidas')
  const count = data[start + 5]!
  if (count < 1 || count > 4) {
    throw new Error(t(`erro.${codec}.componentes_nao_suportados`, { componentes: count }))
  }
  if (!acceptsPrecision(precision)) {
    throw new Error(t(`erro.${codec}.precisao_nao_suportada`, { bits: precision }))
  }
  // Three components need 6 + 9 = 15 bytes; a longer segment is accepted.
  if (end < start + 6 + 3 * count) throw fail('segmento_truncado')
  const components = Array.from({ length: count }, (_, i) => {
    // One byte holds both factors: 0x21 means h = 2 and v = 1.
    const [id, sampling, table] = data.subarray(start + 6 + 3 * i)
    return { id: id!, h: sampling! >> 4, v: sampling! & 15, table: table! }
  })
  if (components.some(({ h, v }) => h < 1 || h > 4 || v < 1 || v > 4)) throw fail('amostragem_nao_suportada')
  return { precision, width, height, components }
}
