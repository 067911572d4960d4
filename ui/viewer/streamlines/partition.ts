import { REINICIO_PRIMITIVA } from './buffers'

export interface IndexPartition {
  /** The strips of the selected streamlines, then those of the others. */
  indices: Uint32Array
  /** How many entries the selected ones take. */
  nSelecionados: number
  nRestantes: number
}

/** Writes into `destino` when it has the right length. A ribbon has two vertices for a point. */
export function particionarIndices(
  offsets: Uint32Array,
  marcados: Uint8Array,
  verticesPorPonto: 1 | 2,
  destino?: Uint32Array | null,
): IndexPartition {
  const lines = Math.max(0, offsets.length - 1)
  const total = (offsets[lines] ?? 0) * verticesPorPonto + lines
  const indices = destino?.length === total ? destino : new Uint32Array(total)
  let nSelecionados = 0
  for (let line = 0; line < lines; line++) {
    if (marcados[line]) nSelecionados += (offsets[line + 1]! - offsets[line]!) * verticesPorPonto + 1
  }
  let selected = 0
  let other = nSelecionados
  for (let line = 0; line < lines; line++) {
    const end = offsets[line + 1]! * verticesPorPonto
    let next = marcados[line] ? selected : other
    for (let vertex = offsets[line]! * verticesPorPonto; vertex < end; vertex++) indices[next++] = vertex
    indices[next++] = REINICIO_PRIMITIVA
    if (marcados[line]) selected = next
    else other = next
  }
  return { indices, nSelecionados, nRestantes: total - nSelecionados }
}
