import { type DataSet, findElement, readItem, type TagKey } from './data-set'

const SHARED_GROUPS = 'x52009229'
const PER_FRAME_GROUPS = 'x52009230'

/** Each is a sequence of one item: timing, echo, inversion, orientation, pixel spacing, window, and rescale. */
const MACROS: TagKey[] = [
  'x00189112',
  'x00189114',
  'x00189115',
  'x00209116',
  'x00289110',
  'x00289132',
  'x00289145',
]

/**
 * A file as one of its frames sees it. Files of many frames keep what may differ between them in groups: the
 * frame's own holds before the one that all share, and that before the file's top level.
 */
export async function dataSetOfFrame(dataSet: DataSet, frameIndex: number): Promise<DataSet> {
  if (!findElement(dataSet, SHARED_GROUPS) && !findElement(dataSet, PER_FRAME_GROUPS)) return dataSet
  const elements = new Map(dataSet.elements)
  const groups = [
    await readItem(dataSet, SHARED_GROUPS, 0),
    await readItem(dataSet, PER_FRAME_GROUPS, frameIndex),
  ]
  for (const group of groups) {
    for (const macro of group ? MACROS : []) {
      const values = await readItem(group!, macro, 0)
      for (const [tag, element] of values?.elements ?? []) if (element.length > 0) elements.set(tag, element)
    }
  }
  return { ...dataSet, elements }
}
