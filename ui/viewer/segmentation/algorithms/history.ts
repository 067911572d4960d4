import { wordsOf } from './words'

/** The labels before and after a step: all of them when much changed, else only those that did. */
export type UndoEntry = { descricao: string; bytes: number } & (
  | { tipo: 'completo'; anterior: Uint8Array; novo: Uint8Array }
  | { tipo: 'diferenca'; indices: Int32Array; anteriores: Uint8Array; novos: Uint8Array }
)

/** Where a step changed something, and what the labels were there before. */
export interface LabelChange {
  places: Int32Array
  before: Uint8Array
}

const MIB = 1024 ** 2

/**
 * The steps that changed one label array, as far back as a ceiling of memory allows. `iniciar` comes before the labels
 * change, `confirmar` after it. Whoever turns to another array calls `limpar` first.
 */
export class PilhaDesfazer {
  private readonly tetoBytes: number
  private passado: UndoEntry[] = []
  /** The next one to redo is the last. */
  private futuro: UndoEntry[] = []
  /** The labels as they were when the open step began. */
  private referencia: Uint8Array | null = null
  private bytes = 0

  constructor(ceilingBytes = 128 * MIB) {
    this.tetoBytes = Math.max(MIB, ceilingBytes)
  }

  get podeDesfazer(): boolean {
    return this.passado.length > 0
  }

  get podeRefazer(): boolean {
    return this.futuro.length > 0
  }

  get bytesUsados(): number {
    return this.bytes
  }

  get passos(): number {
    return this.passado.length
  }

  /** What the steps are called, oldest first. */
  get historico(): string[] {
    return this.passado.map((entry) => entry.descricao)
  }

  iniciar(rotulos: Uint8Array) {
    if (this.referencia?.length === rotulos.length) this.referencia.set(rotulos)
    else this.referencia = rotulos.slice()
  }

  /** Answers whether there was a step: when nothing changed, none is recorded. */
  confirmar(rotulos: Uint8Array, descricao = ''): boolean {
    const reference = this.referencia
    if (reference?.length !== rotulos.length) return false
    // What can run out of memory comes first: then nothing is lost.
    const entry = entryOf(reference, rotulos, descricao)
    if (!entry) return false
    this.futuro = []
    this.passado.push(entry)
    this.bytes = this.passado.reduce((sum, { bytes }) => sum + bytes, 0)
    while (this.passado.length > 1 && this.bytes > this.tetoBytes) this.bytes -= this.passado.shift()!.bytes
    write(reference, entry, 'after')
    return true
  }

  /** Puts the labels back as they were when the open step began, for an action that failed half-way. */
  revert(rotulos: Uint8Array) {
    if (this.referencia?.length === rotulos.length) rotulos.set(this.referencia)
  }

  desfazer(rotulos: Uint8Array): boolean {
    return this.move(this.passado, this.futuro, rotulos, 'before')
  }

  refazer(rotulos: Uint8Array): boolean {
    return this.move(this.futuro, this.passado, rotulos, 'after')
  }

  /** Of the step that stands there in `historico`. */
  changeOf(step: number): LabelChange {
    const entry = this.passado[step]!
    if (entry.tipo === 'diferenca') return { places: entry.indices, before: entry.anteriores }
    const places = placesOf(entry.anterior, entry.novo)
    return { places, before: pick(entry.anterior, places) }
  }

  limpar() {
    this.passado = []
    this.futuro = []
    this.referencia = null
    this.bytes = 0
  }

  private move(from: UndoEntry[], to: UndoEntry[], rotulos: Uint8Array, side: 'before' | 'after'): boolean {
    const entry = from.pop()
    if (!entry) return false
    write(rotulos, entry, side)
    to.push(entry)
    if (this.referencia) this.iniciar(rotulos)
    return true
  }
}

function write(labels: Uint8Array, entry: UndoEntry, side: 'before' | 'after') {
  if (entry.tipo === 'completo') return labels.set(side === 'before' ? entry.anterior : entry.novo)
  const values = side === 'before' ? entry.anteriores : entry.novos
  for (let i = 0; i < values.length; i++) labels[entry.indices[i]!] = values[i]!
}

/** In whichever form is smaller; null when nothing changed. */
function entryOf(before: Uint8Array, after: Uint8Array, descricao: string): UndoEntry | null {
  const most = after.length / 3
  const count = findChanges(before, after, most)
  if (count > most) {
    const bytes = 2 * after.length
    return { tipo: 'completo', descricao, bytes, anterior: before.slice(), novo: after.slice() }
  }
  if (count === 0) return null
  const indices = placesOf(before, after, count)
  const [anteriores, novos] = [pick(before, indices), pick(after, indices)]
  return { tipo: 'diferenca', descricao, bytes: 6 * count, indices, anteriores, novos }
}

/**
 * Counts where two label arrays differ, and writes the places down in ascending order when there is room for them.
 * Beyond `most` it needn't know more.
 */
function findChanges(before: Uint8Array, after: Uint8Array, most: number, places?: Int32Array): number {
  const wordsBefore = wordsOf(before)
  const wordsAfter = wordsOf(after)
  let count = 0
  for (let word = 0; 4 * word < after.length && count <= most; word++) {
    while (word < wordsAfter.length && wordsBefore[word] === wordsAfter[word]) word++
    const end = Math.min(4 * word + 4, after.length)
    for (let i = 4 * word; i < end; i++) {
      if (before[i] === after[i]) continue
      if (places) places[count] = i
      count++
    }
  }
  return count
}

function placesOf(before: Uint8Array, after: Uint8Array, count = findChanges(before, after, Infinity)) {
  const places = new Int32Array(count)
  findChanges(before, after, count, places)
  return places
}

function pick(labels: Uint8Array, indices: Int32Array): Uint8Array {
  const picked = new Uint8Array(indices.length)
  for (let i = 0; i < picked.length; i++) picked[i] = labels[indices[i]!]!
  return picked
}
