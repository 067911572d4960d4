/*
 * Wraps the description of a dataset in an object that reads its values on demand. A read clamps
 * the asked rows to the dataset, refuses an unsupported type or too large an amount, and only then
 * calls decodeElements, whose memory readRegion fills. Since the type is checked at reading time,
 * a dataset of an unsupported type can still be created and show its path and dimensions.
 */
import { MAX_BYTES_PER_READ } from './chunked-region'
import type { H5Context } from './context'
import type { H5DatasetInfo } from './dataset-info'
import { readRegion } from './region'
import type { H5DatasetImpl, H5Values } from './types'
import { decodeElements, isText } from './values'

/** Of one read. */
const NUMBER_LIMITS = { elements: 300_000_000, bytes: MAX_BYTES_PER_READ }
/** A damaged file may announce any number of texts, and each takes time and memory even when it is empty. */
const TEXT_LIMITS = { elements: 1_000_000, bytes: 64 * 1024 * 1024 }

export function createDataset(context: H5Context, path: string, info: H5DatasetInfo): H5DatasetImpl {
  const { type, dims } = info
  // A scalar is read as one row, though its public `dims` stay empty.
  const shape = dims.length ? dims : [1]

  async function readRows(start: number, count: number): Promise<H5Values> {
    context.reader.checkOpen()
    if (type.kind === 'nao-suportado') {
      throw new Error(
        `O conjunto "${path}" usa um tipo ${type.unsupported}, que este leitor HDF5 não interpreta.`,
      )
    }
    const firstRow = clamp(start, 0, shape[0]!)
    // Of 100 rows, a start of 90 and a count of 20 leave 10; a start past the end leaves none.
    const rows = clamp(firstRow + Math.max(0, count), firstRow, shape[0]!) - firstRow
    const perRow = shape.slice(1).reduce((product, size) => product * size, 1)
    // Huge dimensions can take perRow to Infinity, and 0 * Infinity would be NaN, so zero rows
    // stop here.
    const elements = rows && rows * perRow
    const limits = isText(type) ? TEXT_LIMITS : NUMBER_LIMITS
    // Negated so that NaN, which fails every comparison, is refused too.
    if (!(elements <= limits.elements)) {
      throw new Error(`Leitura de ${grouped(elements)} elementos em "${path}" excede o limite deste leitor.`)
    }
    const bytes = elements * type.size
    if (bytes > limits.bytes) {
      throw new Error(`Leitura de ${grouped(bytes)} bytes em "${path}" excede o limite deste leitor.`)
    }
    const region = { path, firstRow, rows, shape, rowBytes: perRow * type.size }
    return decodeElements(context, type, elements, async (memory) => {
      if (elements > 0) await readRegion(context, info, region, memory)
    })
  }

  return {
    path,
    dtype: type.dtype,
    dims: [...dims],
    read: () => readRows(0, shape[0]!),
    readRows,
  }
}

/**
 * Rounds down first and counts NaN as 0.
 */
function clamp(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, Math.floor(value) || 0))
}

/** With a full stop between groups of three digits. */
function grouped(value: number): string {
  return value.toLocaleString('pt-BR')
}
