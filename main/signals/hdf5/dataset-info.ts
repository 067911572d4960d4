import { oncePerFile } from './context'
import { parseDataspace } from './dataspace'
import { type H5Datatype, parseDatatype } from './datatype'
import { type H5Filter, type H5Layout, parseLayout, parsePipeline } from './layout'
import { MSG, readMessage, readObjectHeader } from './object-header'

/** What the header of a dataset says. */
export interface H5DatasetInfo {
  /** Of one element: an array type's dimensions stand at the end of `dims`. */
  type: H5Datatype
  dims: number[]
  layout: H5Layout
  filters: H5Filter[]
}

/** A run of rows along the first dimension; `shape` has at least one dimension. */
export interface Region {
  path: string
  firstRow: number
  rows: number
  shape: number[]
  rowBytes: number
}

/** Null when the object is no dataset. */
export const describeDataset = oncePerFile(
  async (context, address: number): Promise<H5DatasetInfo | null> => {
    const messages = await readObjectHeader(context, address)
    const layout = await readMessage(context, messages, MSG.DATA_LAYOUT)
    const datatype = await readMessage(context, messages, MSG.DATATYPE)
    const dataspace = await readMessage(context, messages, MSG.DATASPACE)
    if (!layout || !datatype || !dataspace) return null
    const { type, arrayDims } = parseDatatype(context, datatype)
    const { dims } = parseDataspace(context, dataspace)
    const pipeline = await readMessage(context, messages, MSG.FILTER_PIPELINE)
    return {
      type,
      dims: [...dims, ...arrayDims],
      layout: parseLayout(context, layout, dims.length),
      filters: pipeline ? parsePipeline(context, pipeline) : [],
    }
  },
)
