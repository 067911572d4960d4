import type { Triple } from '../../../shared/imaging'
import { deMeioFloat01 } from './half'
import type { Blocks, JanelaNorm, RenderMode, TransferTable } from './types'

/** Texels along a block's side. */
const SIDE = 8

/** The least and greatest value of each block and of the texels around it, which a ray blends with its own. */
export function rangeOfBlocks(
  dados: Uint16Array | Uint8Array,
  texels: Readonly<Triple>,
): Omit<Blocks, 'rotulos'> {
  const grade = texels.map((count) => Math.ceil(count / SIDE)) as Triple
  const [nx, ny, nz] = grade
  // Half floats are compared by their bits, which grow with them.
  const least = new Uint16Array(nx * ny * nz).fill(0xffff)
  const greatest = new Uint16Array(nx * ny * nz)
  const rowLeast = new Uint16Array(nx)
  const rowGreatest = new Uint16Array(nx)
  for (let z = 0, from = 0; z < texels[2]; z++) {
    for (let y = 0; y < texels[1]; y++, from += texels[0]) {
      rangeOfRow(dados, from, texels[0], rowLeast, rowGreatest)
      for (let k = Math.max(0, (z - 1) >> 3); k <= Math.min(nz - 1, (z + 1) >> 3); k++) {
        for (let j = Math.max(0, (y - 1) >> 3); j <= Math.min(ny - 1, (y + 1) >> 3); j++) {
          widen(least, greatest, nx * (j + ny * k), rowLeast, rowGreatest)
        }
      }
    }
  }
  const value = dados instanceof Uint16Array ? deMeioFloat01 : (byte: number) => byte / 255
  return { grade, minimo: new Float32Array(least).map(value), maximo: new Float32Array(greatest).map(value) }
}

function widen(
  least: Uint16Array,
  greatest: Uint16Array,
  block: number,
  rowLeast: Uint16Array,
  rowGreatest: Uint16Array,
) {
  for (let i = 0; i < rowLeast.length; i++, block++) {
    if (rowLeast[i]! < least[block]!) least[block] = rowLeast[i]!
    if (rowGreatest[i]! > greatest[block]!) greatest[block] = rowGreatest[i]!
  }
}

/** Of a block's eight texels in a row at once, and without branches: three times as fast in a scan's noise. */
function rangeOfRow(
  dados: Uint16Array | Uint8Array,
  from: number,
  count: number,
  least: Uint16Array,
  greatest: Uint16Array,
) {
  const end = from + count
  let before = dados[from]!
  for (let block = 0, i = from; i < end; block++, i += SIDE) {
    let low = before
    let high = before
    if (i + SIDE <= end) {
      const a = dados[i]!
      const b = dados[i + 1]!
      const c = dados[i + 2]!
      const d = dados[i + 3]!
      const e = dados[i + 4]!
      const f = dados[i + 5]!
      const g = dados[i + 6]!
      const h = dados[i + 7]!
      const after = i + SIDE < end ? dados[i + SIDE]! : h
      low = lesser(lesser(lesser(a, b), lesser(c, d)), lesser(lesser(e, f), lesser(g, h)))
      low = lesser(low, lesser(before, after))
      high = greater(greater(greater(a, b), greater(c, d)), greater(greater(e, f), greater(g, h)))
      high = greater(high, greater(before, after))
      before = h
    } else {
      for (let rest = i; rest < end; rest++) {
        low = lesser(low, dados[rest]!)
        high = greater(high, dados[rest]!)
      }
    }
    least[block] = low
    greatest[block] = high
  }
}

function lesser(a: number, b: number): number {
  const more = b - a
  return a + (more & (more >> 31))
}

function greater(a: number, b: number): number {
  const more = b - a
  return b - (more & (more >> 31))
}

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
  { baixo, alto }: JanelaNorm,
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
