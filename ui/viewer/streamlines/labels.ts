export interface VolumeLabels {
  rotulos: Uint8Array
  /** From 1 to 255, ascending. */
  encontrados: number[]
}

/** Labels as an editor holds them, from the samples of a label file. What is no label from 1 to 255 becomes 0. */
export function rotulosDeVolume(dados: Float32Array): VolumeLabels {
  const rotulos = new Uint8Array(dados.length)
  const found = new Uint8Array(256)
  for (let i = 0; i < dados.length; i++) {
    const label = Math.floor(dados[i]! + 0.5)
    if (!(label >= 1 && label <= 255)) continue
    rotulos[i] = label
    found[label] = 1
  }
  return { rotulos, encontrados: [...found.keys()].filter((label) => found[label]) }
}
