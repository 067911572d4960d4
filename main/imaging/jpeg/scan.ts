import { t } from '../../app'
import { decodeDctScan } from './dct-scan'
import type { JpegFrame, ScanComponent } from './frame'
import { decodeLosslessScan } from './lossless-scan'
import type { Segment } from './segments'
import type { Tables } from './tables'

/** Decodes the scan whose header this is, and whose coded data follows it. */
export async function decodeScan(
  data: Uint8Array,
  { start, end }: Segment,
  frame: JpegFrame | null,
  tables: Tables,
  restartInterval: number,
): Promise<void> {
  if (!frame) throw new Error(t('erro.jpeg.sem_quadro'))
  const count = data[start]!
  if (end > data.length || count < 1 || count > 4 || end < start + 4 + 2 * count) {
    throw new Error(t('erro.jpeg.segmento_truncado'))
  }
  const components = Array.from({ length: count }, (_, i) =>
    findComponent(frame, data[start + 1 + 2 * i]!, data[start + 2 + 2 * i]!, tables),
  )
  for (const { component } of components) component.quantization ??= tables.quantization[component.table]
  if (frame.process === 'lossless') {
    const selector = data[start + 1 + 2 * count]!
    const pointTransform = data[start + 3 + 2 * count]! & 15
    if (selector < 1 || selector > 7 || pointTransform >= frame.precision) {
      throw new Error(t('erro.jpeg.preditor_invalido', { preditor: selector }))
    }
    const options = { selector, pointTransform, restartInterval }
    await decodeLosslessScan(data, end, frame, components, options)
  } else {
    await decodeDctScan(data, end, frame, components, restartInterval)
  }
  for (const { component } of components) component.decoded = true
}

function findComponent(frame: JpegFrame, id: number, slots: number, tables: Tables): ScanComponent {
  const index = frame.components.findIndex((component) => component.id === id)
  if (index < 0) throw new Error(t('erro.jpeg.componente_desconhecido'))
  const dc = tables.dc[slots >> 4]
  const ac = tables.ac[slots & 15]
  if (!dc || !(ac || frame.process === 'lossless')) throw new Error(t('erro.jpeg.tabela_huffman_ausente'))
  return { index, component: frame.components[index]!, dc, ac }
}
