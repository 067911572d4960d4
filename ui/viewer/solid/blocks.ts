import type { Triple } from '../../../shared/imaging'
import { deMeioFloat01 } from './half'
import type { Blocks, NormalizedWindow, RenderMode, TransferTable } from './types'

/** Texels along a block's side. */
const SIDE = 8

/** The least and greatest value of each block and of the texels around it, which a ray blends with its own. */
export function rangeOfBlocks(
  dados: Uint16Array | Uint8Array,
  texels: Readonly<Triple>,
): Omit<Blocks, 'rotulos'> {
  const [width, height, depth] = texels
  const grade = texels.map((count) => Math.ceil(count / SIDE)) as Triple
  const [nx, ny, nz] = grade
  // Half floats are compared by their bits, which grow with them.
  const least = new Uint16Array(nx * ny * nz).fill(0x7fff)
  const greatest = new Uint16Array(nx * ny * nz)
  // Two half floats at a time, where each row begins with a whole word.
  const paired = dados instanceof Uint16Array && width % 2 === 0
  const words = paired ? new Int32Array(dados.buffer, dados.byteOffset, dados.length / 2) : dados
  const across = paired ? width / 2 : width
  const wordLeast = new Int32Array(across)
  const wordGreatest = new Int32Array(across)
  const columnLeast = paired ? new Uint16Array(wordLeast.buffer) : wordLeast
  const columnGreatest = paired ? new Uint16Array(wordGreatest.buffer) : wordGreatest
  const rows = new Int32Array(SIDE + 2)
  const rowLeast = new Uint16Array(nx)
  const rowGreatest = new Uint16Array(nx)
  for (let z = 0; z < depth; z++) {
    for (let j = 0; j < ny; j++) {
      for (let i = 0; i < rows.length; i++) {
        const y = Math.max(0, Math.min(height - 1, SIDE * j - 1 + i))
        rows[i] = across * (y + height * z)
      }
      rangeOfColumns(words, rows, wordLeast, wordGreatest)
      rangeOfRow(columnLeast, columnGreatest, rowLeast, rowGreatest)
      for (let k = Math.max(0, (z - 1) >> 3); k <= Math.min(nz - 1, (z + 1) >> 3); k++) {
        widen(least, greatest, nx * (j + ny * k), rowLeast, rowGreatest)
      }
    }
  }
  const value = dados instanceof Uint16Array ? deMeioFloat01 : (byte: number) => byte / 255
  return { grade, minimo: new Float32Array(least).map(value), maximo: new Float32Array(greatest).map(value) }
}

/** Of a block's rows at once. */
function rangeOfColumns(
  words: Int32Array | Uint16Array | Uint8Array,
  rows: Int32Array,
  least: Int32Array,
  greatest: Int32Array,
) {
  const r0 = rows[0]!
  const r1 = rows[1]!
  const r2 = rows[2]!
  const r3 = rows[3]!
  const r4 = rows[4]!
  const r5 = rows[5]!
  const r6 = rows[6]!
  const r7 = rows[7]!
  const r8 = rows[8]!
  const r9 = rows[9]!
  for (let x = 0; x < least.length; x++) {
    const a = words[r0 + x]!
    const b = words[r1 + x]!
    const c = words[r2 + x]!
    const d = words[r3 + x]!
    const e = words[r4 + x]!
    const f = words[r5 + x]!
    const g = words[r6 + x]!
    const h = words[r7 + x]!
    const i = words[r8 + x]!
    const j = words[r9 + x]!
    const low = lesser(lesser(lesser(a, b), lesser(c, d)), lesser(lesser(e, f), lesser(g, h)))
    const high = greater(greater(greater(a, b), greater(c, d)), greater(greater(e, f), greater(g, h)))
    least[x] = lesser(low, lesser(i, j))
    greatest[x] = greater(high, greater(i, j))
  }
}

function rangeOfRow(
  columnLeast: Uint16Array | Int32Array,
  columnGreatest: Uint16Array | Int32Array,
  least: Uint16Array,
  greatest: Uint16Array,
) {
  for (let block = 0; block < least.length; block++) {
    const end = Math.min(columnLeast.length, SIDE * block + SIDE + 1)
    let low = 0x7fff
    let high = 0
    for (let x = Math.max(0, SIDE * block - 1); x < end; x++) {
      low = lesser(low, columnLeast[x]!)
      high = greater(high, columnGreatest[x]!)
    }
    least[block] = low
    greatest[block] = high
  }
}

function widen(
  least: Uint16Array,
  greatest: Uint16Array,
  block: number,
  rowLeast: Uint16Array,
  rowGreatest: Uint16Array,
) {
  for (let i = 0; i < rowLeast.length; i++, block++) {
    least[block] = lesser(least[block]!, rowLeast[i]!)
    greatest[block] = greater(greatest[block]!, rowGreatest[i]!)
  }
}

/**
 * Of two numbers of 15 bits, and at the same time of two more in the words' upper halves. There is no branch for a
 * scan's noise to mislead.
 */
function lesser(a: number, b: number): number {
  const more = ((b | TOP_BITS) - a) | 0
  const isMore = more & TOP_BITS
  return (b - (more & (isMore - (isMore >>> 15)))) | 0
}

function greater(a: number, b: number): number {
  const more = ((b | TOP_BITS) - a) | 0
  const isMore = more & TOP_BITS
  return (a + (more & (isMore - (isMore >>> 15)))) | 0
}

const TOP_BITS = 0x80008000 | 0

/** Eight words for each block, with a bit for each label in it. Labels aren't blended: those around don't count. */
export function labelsInBlocks(rotulos: Uint8Array, texels: Readonly<Triple>): Uint32Array {
  const [nx, ny, nz] = texels.map((count) => Math.ceil(count / SIDE)) as Triple
  const found = new Uint32Array(8 * nx * ny * nz)
  for (let z = 0, at = 0; z < texels[2]; z++) {
    for (let y = 0; y < texels[1]; y++) {
      const row = nx * ((y >> 3) + ny * (z >> 3))
      for (let x = 0; x < texels[0]; x++, at++) {
        const label = rotulos[at]!
        if (label !== 0) found[8 * (row + (x >> 3)) + (label >> 5)]! |= 1 << (label & 31)
      }
    }
  }
  return found
}

/**
 * What a ray may find in each block. Compositing: 0 for nothing at all, else 255. For the greatest value along the
 * ray: the block's greatest; for the least: 255 less its least. Both within the window, and rounded up.
 */
export function visibleBlocks(
  blocks: Blocks,
  mode: RenderMode,
  { baixo, alto }: NormalizedWindow,
  transferTable: TransferTable,
  labelColours: TransferTable | null,
  into = new Uint8Array(blocks.minimo.length),
): Uint8Array {
  const { minimo, maximo, rotulos } = blocks
  const windowed = (value: number) => Math.max(0, Math.min(1, (value - baixo) / (alto - baixo)))
  if (mode === 'mip') {
    for (let i = 0; i < into.length; i++) into[i] = Math.ceil(windowed(maximo[i]!) * 255)
    return into
  }
  if (mode === 'minip') {
    for (let i = 0; i < into.length; i++) into[i] = Math.ceil((1 - windowed(minimo[i]!)) * 255)
    return into
  }

  const nextOpaque = nextOpaqueEntries(transferTable)
  const shown = labelColours && rotulos && shownLabels(labelColours)
  for (let i = 0; i < into.length; i++) {
    // The table's entries are blended too, and lie in the middle of their texels.
    const first = Math.max(0, Math.floor(windowed(minimo[i]!) * 256 - 0.5))
    const last = Math.min(255, Math.floor(windowed(maximo[i]!) * 256 + 0.5))
    const seen = nextOpaque[first]! <= last || (shown && holdsAny(rotulos!, 8 * i, shown))
    into[i] = seen ? 255 : 0
  }
  return into
}

/** For each entry of a table, the first one from there on that isn't transparent; 256 where none follows. */
function nextOpaqueEntries(table: TransferTable): Uint16Array {
  const next = new Uint16Array(256)
  for (let i = 255, found = 256; i >= 0; i--) {
    if (table[4 * i + 3] !== 0) found = i
    next[i] = found
  }
  return next
}

function shownLabels(colours: TransferTable): Uint32Array {
  const shown = new Uint32Array(8)
  for (let label = 1; label < 256; label++) {
    if (colours[4 * label + 3] !== 0) shown[label >> 5]! |= 1 << (label & 31)
  }
  return shown
}

function holdsAny(found: Uint32Array, from: number, labels: Uint32Array): boolean {
  for (let word = 0; word < 8; word++) if (found[from + word]! & labels[word]!) return true
  return false
}
