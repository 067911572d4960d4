import { pause } from '../../app'
import { readBTree2 } from './btree2'
import type { H5Context } from './context'
import { Cursor, UNDEFINED_ADDRESS } from './fields'
import { openFractalHeap } from './fractal-heap'

/** How links and attributes differ there. */
export interface DenseUse {
  /** The message that tells where they are. */
  message: string
  creationIndexBytes: number
  /** The tree of their names. */
  type: number
  name: string
  heapIdOf(record: Buffer): Buffer
}

/** Links or attributes that are too many for their object's header: answers what reads each. */
export async function* readDenseStorage(
  context: H5Context,
  info: Buffer,
  use: DenseUse,
): AsyncGenerator<() => Promise<Buffer>> {
  const cursor = new Cursor(info, context)
  const version = cursor.u8()
  if (version !== 0) {
    throw new Error(`Mensagem ${use.message} versão ${version} não é suportada (apenas a versão 0).`)
  }
  const hasCreationIndex = cursor.u8() & 1
  if (hasCreationIndex) cursor.skip(use.creationIndexBytes)
  const heapAddress = cursor.offset()
  const treeAddress = cursor.offset()
  if (heapAddress === UNDEFINED_ADDRESS || treeAddress === UNDEFINED_ADDRESS) return
  const heap = await openFractalHeap(context, heapAddress)
  for await (const record of readBTree2(context, treeAddress, use)) {
    await pause.ifDue()
    yield () => heap.read(use.heapIdOf(record))
  }
}
