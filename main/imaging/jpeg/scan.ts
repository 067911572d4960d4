import { t } from '../../app'
import { type DctComponent, decodeDctScan } from './dct-scan'
import type { Frame } from './frame'
import type { HuffmanTable } from './huffman'
import { decodeLosslessScan } from './lossless-scan'
import { DQT, EOI, nextSegment, type Segment } from './segments'
import { readQuantization, type Tables } from './tables'

export type JpegProcess = 'baseline' | 'extended' | 'lossless'

/** What earlier segments have laid down for a scan. */
export interface ScanSetting extends Tables {
  process: JpegProcess
  /** In units of blocks, or pixels; 0 for none. */
  restartInterval: number
}

/** Decodes the scan whose header this is, and whose coded data follows it. */
export async function decodeScan(
  data: Buffer,
  { start, end }: Segment,
  frame: Frame,
  setting: ScanSetting,
): Promise<void> {
  const count = data[start]!
  if (end > data.length || count < 1 || count > 4 || end < start + 4 + 2 * count) {
    throw new Error(t('erro.jpeg.segmento_truncado'))
  }
  const components = Array.from({ length: count }, (_, i) => {
    const place = frame.components.findIndex(({ id }) => id === data[start + 1 + 2 * i])
    if (place < 0) throw new Error(t('erro.jpeg.componente_desconhecido'))
    return { place, slots: data[start + 2 + 2 * i]! }
  })
  if (setting.process === 'lossless') {
    const selector = data[start + 1 + 2 * count]!
    const pointTransform = data[start + 3 + 2 * count]! & 15
    if (selector < 1 || selector > 7 || pointTransform >= frame.precision) {
      throw new Error(t('erro.jpeg.preditor_invalido', { preditor: selector }))
    }
    const coded = components.map(({ place, slots }) => ({ place, dc: tableIn(setting.dc, slots >> 4) }))
    await decodeLosslessScan(data, end, frame, coded, { ...setting, selector, pointTransform })
  } else {
    const coded: DctComponent[] = []
    for (const { place, slots } of components) {
      const { h, v, table } = frame.components[place]!
      // Kept, or a file of many small scans would be searched to its end for each of them.
      setting.quantization[table] ??= await findLaterQuantization(data, end, table)
      const quantization = setting.quantization[table]
      const dc = tableIn(setting.dc, slots >> 4)
      coded.push({ place, h, v, quantization, dc, ac: tableIn(setting.ac, slots & 15) })
    }
    await decodeDctScan(data, end, frame, coded, setting.restartInterval)
  }
  for (const { place } of components) frame.decoded.add(place)
}

function tableIn(tables: HuffmanTable[], slot: number): HuffmanTable {
  const table = tables[slot]
  if (!table) throw new Error(t('erro.jpeg.tabela_huffman_ausente'))
  return table
}

/** Some pictures bring a table only after the scan that needs it. */
async function findLaterQuantization(data: Buffer, from: number, slot: number): Promise<Uint16Array> {
  const tables: Uint16Array[] = []
  let segment = await nextSegment(data, from, 'jpeg')
  while (segment && segment.marker !== EOI) {
    if (segment.marker === DQT) readQuantization(data.subarray(segment.start, segment.end), tables)
    segment = await nextSegment(data, segment.end, 'jpeg')
  }
  const table = tables[slot]
  if (!table) throw new Error(t('erro.jpeg.tabela_quantizacao_ausente'))
  return table
}
