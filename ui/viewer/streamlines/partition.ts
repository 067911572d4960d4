/** In a list of indices: here one streamline ends and the next begins. */
export const REINICIO_PRIMITIVA = 0xffffffff

/** Which vertices are drawn, in which order: one strip for each streamline. */
export interface IndexPartition {
  /** The strips of the selected streamlines, then those of the others. */
  indices: Uint32Array
  /** How many entries the selected ones take. */
  nSelecionados: number
  nRestantes: number
}

interface PartitionOptions {
  /** Filled again when it has the right length. */
  destino?: Uint32Array | null
  /** Takes every so many streamlines only. */
  passo?: number
}

/** Without marks all are selected. A ribbon has two vertices for a point. */
export function particionarIndices(
  offsets: Uint32Array,
  marcados: Uint8Array | null,
  verticesPorPonto: 1 | 2,
  { destino, passo = 1 }: PartitionOptions = {},
): IndexPartition {
  const lines = Math.max(0, offsets.length - 1)
  let nSelecionados = 0
  let nRestantes = 0
  for (let line = 0; line < lines; line += passo) {
    const size = (offsets[line + 1]! - offsets[line]!) * verticesPorPonto + 1
    if (!marcados || marcados[line]) nSelecionados += size
    else nRestantes += size
  }
  const total = nSelecionados + nRestantes
  const indices = destino?.length === total ? destino : new Uint32Array(total)
  let selected = 0
  let other = nSelecionados
  for (let line = 0; line < lines; line += passo) {
    const isSelected = !marcados || marcados[line]
    const end = offsets[line + 1]! * verticesPorPonto
    let next = isSelected ? selected : other
    for (let vertex = offsets[line]! * verticesPorPonto; vertex < end; vertex++) indices[next++] = vertex
    indices[next++] = REINICIO_PRIMITIVA
    if (isSelected) selected = next
    else other = next
  }
  return { indices, nSelecionados, nRestantes }
}
