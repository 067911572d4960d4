import { t } from '../../app'
import { type ComponentHeader, type FrameHeader, parseFrameHeader } from './frame-header'
import type { HuffmanTable } from './huffman'
import type { Segment } from './segments'

export type JpegProcess = 'baseline' | 'extended' | 'lossless'

export interface JpegFrame extends FrameHeader {
  process: JpegProcess
  components: JpegComponent[]
  maxH: number
  maxV: number
  /** Blocks of all components that belong to the same part of the picture are coded together, as one unit. */
  mcusPerLine: number
  mcusPerColumn: number
  /** Of a lossless frame: those of a pixel beside each other. */
  samples?: Uint16Array
}

export interface JpegComponent extends ComponentHeader {
  /** Of a frame in blocks: 64 for each, row by row; the rows of blocks fill whole units. */
  coefficients?: Int16Array | undefined
  quantization?: Uint16Array | undefined
  decoded: boolean
}

/** A component in a scan, with the codes that it uses there. */
export interface ScanComponent {
  /** Its place in the frame. */
  index: number
  component: JpegComponent
  dc: HuffmanTable
  /** Lossless pictures have none. */
  ac: HuffmanTable | undefined
}

export function parseJpegFrame(data: Uint8Array, segment: Segment, process: JpegProcess): JpegFrame {
  const lossless = process === 'lossless'
  const accepts = (bits: number) => (lossless ? bits >= 2 && bits <= 16 : bits === 8 || bits === 12)
  const header = parseFrameHeader(data, segment, 'jpeg', accepts)
  const { width, height } = header
  const components = header.components.map((component) => ({ ...component, decoded: false }))
  const maxH = Math.max(...components.map(({ h }) => h))
  const maxV = Math.max(...components.map(({ v }) => v))
  if (lossless && components.some(({ h, v }) => h !== maxH || v !== maxV)) {
    throw new Error(t('erro.jpeg.amostragem_nao_suportada'))
  }
  const mcusPerLine = Math.ceil(width / (8 * maxH))
  const mcusPerColumn = Math.ceil(height / (8 * maxV))
  return { ...header, process, components, maxH, maxV, mcusPerLine, mcusPerColumn }
}
