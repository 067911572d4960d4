import { t } from '../../app'
import { type OpenFile, readAt } from './files'

/** The compressed bytes of one frame. */
export interface EncapsulatedFrame {
  bytes: Buffer
  /** Which of the pictures in those bytes it is. */
  innerIndex: number
}

/** Places in the file. */
interface Fragment {
  start: number
  end: number
}

const ITEM = 0xe000fffe
const WINDOW_BYTES = 256 * 1024
/** Far above any real file; only keeps a hostile one from filling the memory. */
const MAX_FRAGMENTS = 200_000

/** `start` is the place of the first item: a table of where the frames begin, which may be empty. */
export async function extractEncapsulatedFrame(
  file: OpenFile,
  start: number,
  frameIndex: number,
  numberOfFrames: number,
): Promise<EncapsulatedFrame> {
  const [table] = await listFragments(file, start, start + 1)
  if (!table) throw new Error(t('erro.dicom.fragmentos_ilegiveis'))
  const { buffer, length } = await readAt(
    file,
    table.start,
    Math.min(table.end - table.start, 4 * MAX_FRAGMENTS),
  )
  const offsets = new Uint32Array(buffer, 0, Math.floor(length / 4))
  // Some writers leave the offsets at 0.
  if (offsets.length > 1 && offsets.every((offset, i) => i === 0 || offset > offsets[i - 1]!)) {
    if (frameIndex >= offsets.length) {
      const values = { indice: frameIndex + 1, total: offsets.length }
      throw new Error(t('erro.dicom.quadro_sem_fragmento', values))
    }
    const from = table.end + offsets[frameIndex]!
    const ofFrame = await listFragments(file, from, table.end + (offsets[frameIndex + 1] ?? Infinity))
    if (ofFrame.length) return { bytes: await readAll(file, ofFrame), innerIndex: 0 }
  }
  const fragments = await listFragments(file, table.end, Infinity)
  if (!fragments.length) throw new Error(t('erro.dicom.fragmentos_ilegiveis'))
  if (numberOfFrames > 1 && fragments.length === numberOfFrames) {
    return { bytes: await read(file, fragments[frameIndex]!), innerIndex: 0 }
  }
  return { bytes: await readAll(file, fragments), innerIndex: frameIndex }
}

/** The items that begin from one place on and before another, up to the first thing that is no item. */
async function listFragments(file: OpenFile, from: number, until: number): Promise<Fragment[]> {
  const fragments: Fragment[] = []
  let window: Buffer = Buffer.alloc(0)
  let windowStart = from
  let start = from
  while (start < until) {
    if (start + 8 > windowStart + window.length) {
      window = await readAt(file, start, WINDOW_BYTES)
      windowStart = start
    }
    const at = start - windowStart
    if (at + 8 > window.length || window.readUInt32LE(at) !== ITEM) break
    const end = Math.min(file.size, start + 8 + window.readUInt32LE(at + 4))
    fragments.push({ start: start + 8, end })
    if (fragments.length > MAX_FRAGMENTS) throw new Error(t('erro.dicom.fragmentos_ilegiveis'))
    start = end
  }
  return fragments
}

async function readAll(file: OpenFile, fragments: Fragment[]): Promise<Buffer> {
  const pieces: Buffer[] = []
  for (const fragment of fragments) pieces.push(await read(file, fragment))
  return pieces.length === 1 ? pieces[0]! : Buffer.concat(pieces)
}

function read(file: OpenFile, { start, end }: Fragment): Promise<Buffer> {
  return readAt(file, start, end - start)
}
