/** How a figure for print looks, unless its maker says otherwise. */
export const PADRAO = {
  fundo: '#000000',
  /** Of everything written. */
  tinta: '#ffffff',
  /** Around the panels and between them, in pixels. */
  margem: 12,
  barraDeEscala: true,
  mostrarOrientacao: true,
  ampliacao: 1,
}

/** The greatest of 1, 2, 5, 10, 20… that a length reaches: what a scale bar is long. */
export function passoRedondo(mm: number): number {
  if (!(mm > 0 && mm < Infinity)) return 10
  const order = 10 ** Math.floor(Math.log10(mm))
  const normal = mm / order
  return (normal >= 5 ? 5 : normal >= 2 ? 2 : 1) * order
}

export async function blobParaBytes(blob: Blob): Promise<Uint8Array> {
  return new Uint8Array(await blob.arrayBuffer())
}
