/** Marks what lies between two limits, both included, with 1. Answers how many voxels that are. */
export function limiar(
  volume: ArrayLike<number>,
  inferior: number,
  superior: number,
  saida: Uint8Array,
): number {
  let voxels = 0
  for (let i = 0; i < saida.length; i++) {
    const intensity = volume[i]!
    // Infinity lies within no limits, not even within infinite ones.
    const isInside = intensity >= inferior && intensity <= superior && Math.abs(intensity) < Infinity ? 1 : 0
    saida[i] = isInside
    voxels += isInside
  }
  return voxels
}
